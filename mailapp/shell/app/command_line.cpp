/*
 * Sorts the program's arguments into a user with data paths or a command for later. The arguments
 * are joined with blanks, and the line is tried as a mailto or news command before it is split at
 * commas. What fits neither form is passed on whole as the command.
 */
#include "mailapp/shell/app/command_line.h"

#include <vector>

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "platform/window/window.h"

namespace mailapp {
namespace {

enum Field { kUser, kUnused, kAdminPath, kMailPath, kNewsPath, kFields };

// Takes the word, and the colon or blank behind it, off the text.
bool TakeVerb(std::string_view& text, std::string_view verb) {
  if (!core::StartsWithNoCase(text, verb)) return false;
  const std::string_view rest = text.substr(verb.size());
  // The verb must end here: "mailtox:ann" begins with "mailto" but is not one.
  if (!rest.empty() && rest[0] != ':' && !core::IsBlank(rest[0])) return false;
  text = core::Trim(rest.substr(rest.empty() ? 0 : 1));
  return true;
}

}  // namespace

CommandLine ParseCommandLine(std::span<const std::string> arguments) {
  std::string line;
  for (const std::string& argument : arguments) line += (line.empty() ? "" : " ") + argument;
  if (ParseOutsideCommand(line)) return {.command = line};  // it may hold commas, too
  std::vector<std::string> fields;
  for (std::string rest = line; !rest.empty();) fields.emplace_back(core::Trim(core::CutToken(rest, ',')));
  // All five fields must be there, if only as commas: "ann,,/srv" has three and stays a command.
  if (fields.size() < kFields || fields[kUser].empty()) return {.command = line};
  // An empty path stays empty, as a slash added to it would name the root folder.
  const auto folder = [&](Field field) { return fields[field].empty() ? "" : core::AddTrailingSlash(fields[field]); };
  return {.user = fields[kUser], .paths = {folder(kAdminPath), folder(kMailPath), folder(kNewsPath)}};
}

std::optional<OutsideCommand> ParseOutsideCommand(std::string_view text) {
  text = core::Trim(text);
  if (TakeVerb(text, "news")) return OutsideCommand{OutsideCommand::Verb::kNews, std::string(text)};
  if (!TakeVerb(text, "mailto")) return std::nullopt;
  if (core::StartsWithNoCase(text, "mailto:")) TakeVerb(text, "mailto");
  return OutsideCommand{OutsideCommand::Verb::kMailTo, text == "%1" ? std::string() : std::string(text)};
}

UINT FocusMessage() { return RegisterWindowMessage("LarkmoorLarkmoorFocus"); }

}  // namespace mailapp
