// The record of decode runs, "decode.log" beside the decoded files: a start line, a line for each event, and the
// counts. Every run adds to the same file.
#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>

#include "core/base/format.h"
#include "core/file/xfile.h"
#include "message/decode/strings.h"
#include "message/namespace.h"

namespace message {

class DecodeLog {
 public:
  explicit DecodeLog(std::string_view folder);

  // The parts of a file count from 1.
  void ArticleRead() { Count(articles_read_); }
  void SubjectPart(std::string_view subject, int part) {
    Record(&articles_with_parts_, text::kDecodeLogSubjectPart, subject, part);
  }
  void ArticleDecoded(std::uint32_t article) {  // once for each file in it
    std::lock_guard guard(mutex_);
    articles_decoded_.insert(article);
  }
  void FileDecoded(std::string_view name) { Record(&files_decoded_, text::kDecodeLogFileDecoded, name); }
  void PartsMissing(std::string_view name) { Record(&files_partial_, text::kDecodeLogPartsMissing, name); }
  void PartsMissingSubject(std::string_view first_subject) {
    Record(&files_partial_, text::kDecodeLogSubjectPartsMissing, first_subject);
  }
  void Suspect(std::string_view name) { Record(&files_suspect_, text::kDecodeLogSuspect, name); }
  void DuplicatePart(std::string_view name, int part) { Record(nullptr, text::kDecodeLogDuplicatePart, part, name); }
  void Cancelled(std::string_view name) {
    Record(nullptr, text::kDecodeLogFileCancelled, name);
  }  // a file that the user didn't want
  void PartChecksumError(std::string_view name, int part) { Record(nullptr, text::kDecodeLogPartChecksum, part, name); }
  void PartSizeError(std::string_view name, int part) { Record(nullptr, text::kDecodeLogPartSize, part, name); }
  void FileChecksumError(std::string_view name) { Record(nullptr, text::kDecodeLogFileChecksum, name); }
  void FileSizeError(std::string_view name) { Record(nullptr, text::kDecodeLogFileSize, name); }
  void SetCancelled() { Count(was_cancelled_); }  // the whole run

  // Writes the counts and shows them to the user.
  void Finish();

 private:
  void Count(std::size_t& counter) {
    std::lock_guard guard(mutex_);
    ++counter;
  }
  template <class... T>
  void Record(std::size_t* counter, unsigned text, const T&... inserts) {
    std::lock_guard guard(mutex_);
    if (counter) ++*counter;
    WriteLine(FormatRes(text, inserts...));
  }
  void WriteLine(const std::string& line);

  std::mutex mutex_;
  XFile file_;
  bool ok_;
  std::size_t was_cancelled_ = 0;
  std::size_t articles_read_ = 0;
  std::size_t articles_with_parts_ = 0;
  std::set<std::uint32_t> articles_decoded_;
  std::size_t files_decoded_ = 0;
  std::size_t files_partial_ = 0;
  std::size_t files_suspect_ = 0;
};

}  // namespace message
