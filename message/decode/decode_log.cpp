/*
 * Writes the log file and sums up the run for the user. The recording methods in the header lock
 * the mutex and pass their lines to WriteLine, which relies on that lock. After the first failed
 * write, lines are dropped but the counts go on, so the summary stays complete. Finish closes the
 * file, so it must be the last call.
 */
#include "message/decode/decode_log.h"

#include "core/base/prompts.h"
#include "core/base/time_value.h"
#include "core/file/path_names.h"
#include "message/decode/strings.h"
#include "platform/base/resources.h"

namespace message {

DecodeLog::DecodeLog(std::string_view folder) {
  const std::string path = AddTrailingSlash(std::string(folder)) + "decode.log";
  // OPEN_ALWAYS keeps the contents of an existing file, and writing would begin at its start;
  // hence the move to the end.
  ok_ = file_.Open(path, GENERIC_READ | GENERIC_WRITE, 0, OPEN_ALWAYS);
  if (ok_) file_.SetPosition(XFile::kEnd);
  WriteLine(FormatRes(text::kDecodeLogStart, CurrentTime().FormatLong()));
}

void DecodeLog::WriteLine(const std::string& line) { ok_ = ok_ && file_.WriteString(line + "\r\n"); }

void DecodeLog::Finish() {
  Alert summary{.title = LoadString(text::kDecodingTitle), .help = text::kDecodingTitle};
  {
    // The lock ends with this block, so it isn't held while the alert waits for the user.
    std::lock_guard guard(mutex_);
    WriteLine(
        FormatRes(was_cancelled_ ? text::kDecodeLogCancelled : text::kDecodeLogCompleted, CurrentTime().FormatLong()));
    WriteLine(FormatRes(text::kDecodeLogRead, articles_read_));
    WriteLine(FormatRes(text::kDecodeLogWithParts, articles_with_parts_));
    WriteLine(FormatRes(text::kDecodeLogWithDecodedParts, articles_decoded_.size()));
    if (files_partial_ > 0) WriteLine(FormatRes(text::kDecodeLogPartialFiles, files_partial_));
    if (files_suspect_ > 0) WriteLine(FormatRes(text::kDecodeLogSuspectFiles, files_suspect_));
    WriteLine(FormatRes(text::kDecodeLogDecodedFiles, files_decoded_));
    // WriteLine adds a line end too, so two empty lines separate this run from the next.
    WriteLine("\r\n");
    if (ok_)
      ok_ = file_.Close();
    else
      file_.Abort();

    const auto add = [&](std::size_t count, unsigned text) {
      summary.lines.push_back(FormatRes(count == 1 ? text::kOneFileWas : text::kFilesWere, count, LoadString(text)));
    };
    summary.lines.push_back(LoadString(was_cancelled_ ? text::kDecodingCancelled : text::kDecodingCompleted));
    add(files_decoded_, text::kSuccessfullyDecoded);
    if (files_suspect_ > 0) add(files_suspect_, text::kDecodedWithBadChecksum);
    if (files_partial_ > 0) add(files_partial_, text::kPartiallyDecoded);
    summary.lines.push_back(LoadString(text::kSeeDecodeLog));
    summary.lines.push_back(file_.GetFilePath());
  }
  GetPrompts().Show(summary);
}

}  // namespace message
