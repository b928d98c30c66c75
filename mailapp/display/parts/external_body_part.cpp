/*
 * Shows a section in place of content that lies elsewhere, and offers ways to get it. MakeUrl
 * derives a URL from the part's parameters, and the buttons, the details and the extract command
 * all rely on its result, where an empty string means that there is none. Access through a mail
 * server takes another path: Fetch hands the host a message to send. Everything is worked out anew
 * from info_ at each call.
 */
#include "mailapp/display/parts/external_body_part.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "mailapp/display/links/save_url_dialog.h"
#include "mailapp/display/links/url_text.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using Info = message::ExternalBodyInfo;

constexpr unsigned kExternalIcons = 1830;

void InsertDetail(TextModel& text, unsigned heading, const std::vector<std::string>& lines) {
  text.InsertLine(LoadString(heading));
  for (const std::string& line : lines) text.InsertLine("   " + line);
  text.InsertLine({});
}

}  // namespace

// The base class is initialised first, so info.level is read before info is moved from.
ExternalBodyPart::ExternalBodyPart(Info info)
    : SectionPart(ObjectType::kExternalBody, info.level), info_(std::move(info)) {}

std::string ExternalBodyPart::GetParameter(std::string_view name) const {
  const std::string* const found = message::FindParameter(info_.parameters, name);
  std::string value = found ? *found : "";
  // A line end or tab in a value would otherwise get into a URL or a subject; "a\tb" becomes "a
  // b".
  std::ranges::replace_if(value, IsControlCharacter, ' ');
  return value;
}

std::string ExternalBodyPart::MakeUrl() const {
  if (info_.access == Info::kFtp || info_.access == Info::kAnonymousFtp) {
    const std::string site = GetParameter("site"), directory = GetParameter("directory"), name = GetParameter("name");
    if (site.empty() || name.empty()) return {};
    return "ftp://" + site + (directory.empty() ? "" : "/" + directory) + "/" + name;
  }
  if (info_.access == Info::kMailServer && !GetParameter("server").empty()) {
    // "?" and "=" divide the fields of the URL built here, so they are escaped within the values:
    // the line "a=b?" becomes "a%3db%3f".
    constexpr std::string_view kSeparators = "?=";
    std::string url = "mailto:" + EscapeUrl(GetParameter("server"), kSeparators);
    if (const std::string subject = GetParameter("subject"); !subject.empty())
      url += "?subject=" + EscapeUrl(subject, kSeparators);
    for (const std::string& line : info_.body_lines) url += "?body=" + EscapeUrl(line, kSeparators);
    return url;
  }
  std::string url = info_.access == Info::kUrl ? GetParameter("url") : "";
  // GetParameter has turned line ends and tabs into blanks, so removing blanks joins up a URL that
  // was broken over several lines.
  core::CollapseBlanks(url, core::Blanks::kRemove);
  return url;
}

LinePart::Label ExternalBodyPart::GetLabel() const {
  return {IconOf(kExternalIcons),
          {LoadString(text::kExternalBody) + (info_.description.empty() ? "" : ": " + info_.description)}};
}

unsigned ExternalBodyPart::GetEndIcon() const { return EndIconOf(kExternalIcons); }

std::vector<ButtonInfo> ExternalBodyPart::GetButtons() const {
  std::vector<ButtonInfo> buttons;
  // The fetch button appears even if no server is named, as Fetch deals with that case. Other
  // kinds of access get a button only if a URL can be made.
  if (info_.access == Info::kMailServer)
    buttons.emplace_back(text::kFetchExternalButton, part_command::kFetch);
  else if (!MakeUrl().empty())
    buttons.emplace_back(text::kExtractUrlButton, part_command::kExtractUrl);
  buttons.push_back(IsExpanded() ? ButtonInfo(text::kExternalHideButton, part_command::kHide)
                                 : ButtonInfo(text::kExternalDetailsButton, part_command::kShow));
  // This covers the button for showing and hiding the details too.
  for (ButtonInfo& button : buttons) button.enabled = !info_.is_disabled;
  return buttons;
}

// A missing description or id leaves out its heading as well, while parameters and header lines
// are shown in any case. For a mail server the body lines are the request that Fetch would send.
bool ExternalBodyPart::Fill(TextModel& text) const {
  if (!info_.description.empty()) InsertDetail(text, text::kExternalDescription, {info_.description});
  if (!info_.content_id.empty()) InsertDetail(text, text::kExternalId, {info_.content_id});
  std::vector<std::string> parameters;
  for (const message::Parameter& parameter : info_.parameters)
    parameters.push_back(parameter.name + " = " + parameter.value);
  InsertDetail(text, text::kExternalParameters, parameters);
  InsertDetail(text, text::kExternalHeader, info_.header_lines);
  if (info_.access == Info::kMailServer || info_.access == Info::kOther)
    InsertDetail(text, text::kExternalBodyLines, info_.body_lines);
  if (const std::string url = MakeUrl(); !url.empty()) InsertDetail(text, text::kExternalUrl, {url});
  return true;
}

// The two commands handled here return false whatever came of them; for others the answer of
// SectionPart is passed on.
bool ExternalBodyPart::RunCommand(unsigned command, const PartContext& context) {
  if (command == part_command::kFetch)
    Fetch(context);
  else if (command == part_command::kExtractUrl)
    ShowSaveUrlDialog(context.owner(), context.host, UrlCount::kOne, {MakeUrl()});
  else
    return SectionPart::RunCommand(command, context);
  return false;
}

void ExternalBodyPart::Fetch(const PartContext& context) const {
  const NewMail request{.to = GetParameter("server"), .subject = GetParameter("subject"), .body = info_.body_lines};
  // The notice doesn't end the method: the writer still opens, with the recipient left empty and
  // the subject and body filled in.
  if (request.to.empty())
    core::GetPrompts().Show({.icon = core::Alert::Icon::kInformation,
                             .title = LoadString(text::kExternalBody),
                             .lines = {LoadString(text::kMailServerMissing)}});
  context.host.OpenServerMessage(request);
}

std::unique_ptr<InlineObject> ExternalBodyPart::Clone(TextModel& target, bool keep_identity) const {
  // A text with writer_text set gets no copy, so callers must be ready for null.
  if (target.settings().writer_text) return nullptr;
  auto copy = std::make_unique<ExternalBodyPart>(info_);
  copy->CopySection(*this, target, keep_identity);
  return copy;
}

void ExternalBodyPart::ExportText(TextModel& target) const {
  target.InsertLine({});
  target.InsertLine(GetText().text);
}

InlineObject::Text ExternalBodyPart::GetText() const {
  // GetLabel puts exactly one line in the label, the heading with any description, so front() is
  // valid.
  return {core::FormatRes(text::kExternalBodyWasHere, GetLabel().lines.front()), true};
}

}  // namespace mailapp
