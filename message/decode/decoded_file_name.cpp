#include "message/decode/decoded_file_name.h"

#include "core/file/path_names.h"
#include "message/decode/strings.h"
#include "platform/base/resources.h"

namespace message {

DecodedFileName AskDecodedFileName(std::string_view name, std::string_view base_name, std::string_view extension,
                                   const std::string& title) {
  SafeFileName safe = MakeSafeFileName(name, Folders::kCutOff, extension);
  if (safe.changes == 0) return {safe.name, true};

  const bool wrong_type_only = safe.changes == SafeFileName::kExtensionForced;
  if (safe.changes & SafeFileName::kInvented && !base_name.empty()) {
    const auto dot = safe.name.find('.');
    std::string better(base_name);
    if (dot != safe.name.npos) better += safe.name.substr(dot);
    safe.name = MakeSafeFileName(better, Folders::kCutOff, extension).name;
  }
  const unsigned question = wrong_type_only ? text::kWrongFileType : text::kInvalidFilename;
  const Alert alert{.icon = Alert::Icon::kQuestion,
                    .title = title,
                    .lines = {LoadString(question), '"' + std::string(name) + '"', "",
                              LoadString(text::kUseThisFilename), '"' + safe.name + '"'},
                    .buttons = Alert::Buttons::kYesNo,
                    .help = question};
  return {safe.name, GetPrompts().Show(alert) == kYes};
}

}  // namespace message
