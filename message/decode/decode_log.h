// The record of decode runs, "decode.log" beside the decoded files: a start line, a line for each event, and the
// counts. Every run adds to the same file.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "core/base/format.h"
#include "core/file/xfile.h"
#include "message/names.h"

namespace message {

class DecodeLog {
 public:
  explicit DecodeLog(std::string_view folder);

  // The parts of a file count from 1.
  void ArticleRead();
  void SubjectPart(std::string_view subject, int part);
  void AddDecodedArticles(std::size_t count);
  void FileDecoded(std::string_view name);
  void PartsMissing(std::string_view name);
  void PartsMissingSubject(std::string_view first_subject);
  void Suspect(std::string_view name);
  void DuplicatePart(std::string_view name, int part);
  void Cancelled(std::string_view name);  // a file that the user didn't want
  void PartChecksumError(std::string_view name, int part);
  void PartSizeError(std::string_view name, int part);
  void FileChecksumError(std::string_view name);
  void FileSizeError(std::string_view name);
  void SetCancelled();  // the whole run

  // Writes the counts and shows them to the user.
  void Finish();

 private:
  template <class... T>
  void Write(unsigned text, const T&... inserts) {
    WriteLine(FormatRes(text, inserts...));
  }
  void WriteLine(const std::string& line);

  std::mutex mutex_;
  XFile file_;
  bool ok_;
  bool cancelled_ = false;
  std::size_t articles_read_ = 0;
  std::size_t articles_with_parts_ = 0;
  std::size_t articles_decoded_ = 0;
  std::size_t files_decoded_ = 0;
  std::size_t files_partial_ = 0;
  std::size_t files_suspect_ = 0;
};

}  // namespace message
