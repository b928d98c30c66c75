/*
 * Cleans a sender's file name with MakeSafeFileName, improves an invented one with the caller's
 * base name, strips leading dots, and shows the result to the user if any of this was needed.
 */
#include "message/decode/decoded_file_name.h"

#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "message/decode/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::size_t kMostShown = 200;  // characters of a sender's name

}  // namespace

DecodedFileName AskDecodedFileName(std::string_view name, std::string_view base_name, std::string_view extension,
                                   const std::string& title, Alert::Buttons buttons) {
  SafeFileName safe = MakeSafeFileName(name, Folders::kCutOff, extension);
  // An equality, not a bit test: true only when the forced extension is the one change.
  const bool wrong_type_only = safe.changes == SafeFileName::kExtensionForced;
  // The invented name gives only what follows from its first dot: base name "cat" and an invented
  // "x.jpg" make "cat.jpg". `changes` keeps the flags of the first call, so the user is still
  // asked.
  if (safe.changes & SafeFileName::kInvented && !base_name.empty()) {
    const auto dot = safe.name.find('.');
    std::string better(base_name);
    if (dot != safe.name.npos) better += safe.name.substr(dot);
    safe.name = MakeSafeFileName(better, Folders::kCutOff, extension).name;
  }
  // Many programs run hidden files when they start, so the user has to know of one. It is the cleaned name that counts.
  const bool is_hidden = safe.name.starts_with('.');
  if (is_hidden) safe.name.erase(0, safe.name.find_first_not_of('.'));
  if (safe.changes == 0 && !is_hidden) return {safe.name, kYes};

  const unsigned question = wrong_type_only && !is_hidden ? text::kWrongFileType : text::kInvalidFilename;
  const Alert alert{.icon = Alert::Icon::kQuestion,
                    .title = title,
                    .lines = {LoadString(question), '"' + std::string(name.substr(0, kMostShown)) + '"', "",
                              LoadString(text::kUseThisFilename), '"' + safe.name + '"'},
                    .buttons = buttons,
                    .help = question};
  return {safe.name, GetPrompts().Show(alert)};
}

}  // namespace message
