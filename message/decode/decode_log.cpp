#include "message/decode/decode_log.h"

#include "core/base/prompts.h"
#include "core/base/time_value.h"
#include "core/file/path_names.h"
#include "platform/base/resources.h"

namespace message {

DecodeLog::DecodeLog(std::string_view folder) {
  const std::string path = AddTrailingSlash(std::string(folder)) + "decode.log";
  ok_ = file_.Open(path, GENERIC_READ | GENERIC_WRITE, 0, OPEN_ALWAYS);
  if (ok_) file_.SetPosition(XFile::kEnd);
  Write(24001, CurrentTime().FormatLong());
}

void DecodeLog::WriteLine(const std::string& line) { ok_ = ok_ && file_.WriteString(line + "\r\n"); }

void DecodeLog::ArticleRead() {
  std::lock_guard guard(mutex_);
  ++articles_read_;
}

void DecodeLog::SubjectPart(std::string_view subject, int part) {
  std::lock_guard guard(mutex_);
  Write(24023, subject, part);
  ++articles_with_parts_;
}

void DecodeLog::AddDecodedArticles(std::size_t count) {
  std::lock_guard guard(mutex_);
  articles_decoded_ += count;
}

void DecodeLog::FileDecoded(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24018, name);
  ++files_decoded_;
}

void DecodeLog::PartsMissing(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24019, name);
  ++files_partial_;
}

void DecodeLog::PartsMissingSubject(std::string_view first_subject) {
  std::lock_guard guard(mutex_);
  Write(24020, first_subject);
  ++files_partial_;
}

void DecodeLog::Suspect(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24021, name);
  ++files_suspect_;
}

void DecodeLog::DuplicatePart(std::string_view name, int part) {
  std::lock_guard guard(mutex_);
  Write(24022, part, name);
}

void DecodeLog::Cancelled(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24024, name);
}

void DecodeLog::PartChecksumError(std::string_view name, int part) {
  std::lock_guard guard(mutex_);
  Write(24025, part, name);
}

void DecodeLog::PartSizeError(std::string_view name, int part) {
  std::lock_guard guard(mutex_);
  Write(24026, part, name);
}

void DecodeLog::FileChecksumError(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24027, name);
}

void DecodeLog::FileSizeError(std::string_view name) {
  std::lock_guard guard(mutex_);
  Write(24028, name);
}

void DecodeLog::SetCancelled() {
  std::lock_guard guard(mutex_);
  cancelled_ = true;
}

void DecodeLog::Finish() {
  Alert summary{.title = LoadString(24029), .help = 24029};
  {
    std::lock_guard guard(mutex_);
    Write(cancelled_ ? 24002 : 24003, CurrentTime().FormatLong());
    Write(24004, articles_read_);
    Write(24005, articles_with_parts_);
    Write(24006, articles_decoded_);
    if (files_partial_ > 0) Write(24007, files_partial_);
    if (files_suspect_ > 0) Write(24008, files_suspect_);
    Write(24009, files_decoded_);
    WriteLine("\r\n");
    if (ok_)
      ok_ = file_.Close();
    else
      file_.Abort();

    const auto add = [&](std::size_t count, unsigned text) {
      summary.lines.push_back(FormatRes(count == 1 ? 24016 : 24017, count, LoadString(text)));
    };
    summary.lines.push_back(LoadString(cancelled_ ? 24010 : 24011));
    add(files_decoded_, 24012);
    if (files_suspect_ > 0) add(files_suspect_, 24013);
    if (files_partial_ > 0) add(files_partial_, 24014);
    summary.lines.push_back(LoadString(24015));
    summary.lines.push_back('"' + file_.GetFilePath() + '"');
  }
  GetPrompts().Show(summary);
}

}  // namespace message
