/*
 * Settles a file's name with the user and writes the parts one after the other. The start of the
 * data suggests an extension, AskDecodedFileName gives the name, and the loop then opens, asks and
 * tries again until the file is written or given up. A new file is created under its own name; one
 * that replaces another goes to a temporary name first. `written_name` changes only on success.
 */
#include "message/decode/save_decoded_file.h"

#include <algorithm>
#include <optional>

#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "core/file/xfile.h"
#include "message/body/content_sniffer.h"
#include "message/decode/decoded_file_name.h"
#include "message/decode/strings.h"
#include "message/header/encoded_words.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::size_t kHeadSize = 512;

bool WriteParts(XFile& file, std::span<const std::shared_ptr<PartData>> parts) {
  // Stops at the first part that is not ok or can't be saved. The caller then removes the
  // unfinished file.
  return std::ranges::all_of(parts, [&](const auto& part) { return part->ok() && part->Save(file); });
}

std::optional<std::string> AskFileName(const std::string& folder, const std::string& name) {
  return GetPrompts().ChooseFile(
      {.title = LoadString(text::kDecodeFileSelection), .folder = folder, .name = name, .saving = true});
}

// One message can hold thousands of files, so each question can end the run.
constexpr Alert::Buttons kQuestionButtons = Alert::Buttons::kYesNoCancel;

Answer AskOverwrite(const std::string& path) {
  return GetPrompts().Show(
      {.icon = Alert::Icon::kQuestion,
       .title = LoadString(text::kDecodingTitle),
       .lines = {LoadString(text::kDecodedFileExists), path, LoadString(text::kOverwriteDecodedFile)},
       .buttons = kQuestionButtons});
}

}  // namespace

SaveResult SaveDecodedFile(std::span<const std::shared_ptr<PartData>> parts, const std::string& folder,
                           std::string& written_name, std::string_view base_name) {
  const std::string name = ConvertRawUtf8(written_name);
  std::string head;
  for (const auto& part : parts) {
    part->Seek(0);
    // Short parts fill the head together: after one of 200 bytes, the next gives up to 312.
    head += part->NextSegment().substr(0, kHeadSize - head.size());
    if (head.size() == kHeadSize) break;
  }
  const std::string extension = ContentSniffer(head, name).extension();
  const DecodedFileName chosen =
      AskDecodedFileName(name, base_name, extension, LoadString(text::kDecodingTitle), kQuestionButtons);
  if (chosen.answer == kCancel) return SaveResult::kCancelled;
  std::string path = AddTrailingSlash(folder) + chosen.name;
  bool replace = false;
  const auto ask = [&] {
    const auto answer = AskFileName(folder, path);
    if (answer) path = *answer;
    replace = true;  // the dialog has asked
    return answer.has_value();
  };
  if (chosen.answer == kNo && !ask()) return SaveResult::kSkipped;

  for (;;) {
    XFile file;
    DWORD error = 0;
    // Consent to replace matters only if something is there. Otherwise CREATE_NEW is used, which
    // fails rather than overwrite a file that has turned up in the meantime.
    const bool replaces = replace && PathExists(path, true);
    const std::string target = replaces ? GetTempFileName(SplitPath(path).folder, "UU") : path;
    if (file.Open(target, GENERIC_WRITE, 0, replaces ? CREATE_ALWAYS : CREATE_NEW, FILE_ATTRIBUTE_NORMAL, &error)) {
      if (WriteParts(file, parts) &&
          (replaces ? file.PutInPlaceOf(path) : file.FlushEngine() && file.Commit() && file.Close())) {
        const std::string start = AddTrailingSlash(folder);
        written_name = path.starts_with(start) ? path.substr(start.size()) : path;
        return SaveResult::kSaved;
      }
      (void)file.Remove();
      // Unlike a failed open, a failed write isn't tried again under another name.
      return SaveResult::kFailed;
    }
    // Comes from CREATE_NEW. With kYes the next round replaces the file; with kNo the user picks a
    // path, and that choice counts as consent to overwrite.
    if (error == ERROR_FILE_EXISTS) {
      const Answer answer = AskOverwrite(path);
      if (answer == kCancel) return SaveResult::kCancelled;
      if (answer == kYes)
        replace = true;
      else if (!ask())
        return SaveResult::kSkipped;
    } else {
      file.ReportSystemError(error);
      if (!ask()) return SaveResult::kSkipped;
    }
  }
}

}  // namespace message
