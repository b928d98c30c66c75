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
  WriteLine(FormatRes(24001, CurrentTime().FormatLong()));
}

void DecodeLog::WriteLine(const std::string& line) { ok_ = ok_ && file_.WriteString(line + "\r\n"); }

void DecodeLog::Finish() {
  Alert summary{.title = LoadString(24029), .help = 24029};
  {
    std::lock_guard guard(mutex_);
    WriteLine(FormatRes(was_cancelled_ ? 24002 : 24003, CurrentTime().FormatLong()));
    WriteLine(FormatRes(24004, articles_read_));
    WriteLine(FormatRes(24005, articles_with_parts_));
    WriteLine(FormatRes(24006, articles_decoded_));
    if (files_partial_ > 0) WriteLine(FormatRes(24007, files_partial_));
    if (files_suspect_ > 0) WriteLine(FormatRes(24008, files_suspect_));
    WriteLine(FormatRes(24009, files_decoded_));
    WriteLine("\r\n");
    if (ok_)
      ok_ = file_.Close();
    else
      file_.Abort();

    const auto add = [&](std::size_t count, unsigned text) {
      summary.lines.push_back(FormatRes(count == 1 ? 24016 : 24017, count, LoadString(text)));
    };
    summary.lines.push_back(LoadString(was_cancelled_ ? 24010 : 24011));
    add(files_decoded_, 24012);
    if (files_suspect_ > 0) add(files_suspect_, 24013);
    if (files_partial_ > 0) add(files_partial_, 24014);
    summary.lines.push_back(LoadString(24015));
    summary.lines.push_back('"' + file_.GetFilePath() + '"');
  }
  GetPrompts().Show(summary);
}

}  // namespace message
