/*
 * Opens mail and newsgroup URLs through the host, and shows a prompt when a group can't be opened.
 */
#include "mailapp/display/links/open_url.h"

#include "core/base/prompts.h"
#include "mailapp/display/links/strings.h"
#include "message/html/url.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

void Warn(std::vector<std::string> lines) {
  core::GetPrompts().Show({.title = LoadString(text::kNewsUrl), .lines = std::move(lines)});
}

}  // namespace

void OpenMailtoUrl(PartHost& host, std::string_view text) { host.OpenNewMail(ParseMailto(text)); }

bool OpenNewsUrl(PartHost& host, std::string_view url) {
  std::string path = message::ParseUrl(url).path;
  if (path.find('@') != path.npos) return false;
  if (path.starts_with('/')) path.erase(0, 1);  // behind the name of a server
  // Anything behind the group is dropped: "//server/alt.test/5" gives the path "/alt.test/5" and
  // then "alt.test".
  const std::string group = path.substr(0, path.find('/'));
  if (group.find('*') != group.npos)
    Warn({LoadString(text::kSeveralNewsgroups)});
  else if (!message::IsValidNewsgroupName(group))
    Warn({std::string(url), LoadString(text::kNoNewsgroupName)});
  else if (host.OpenGroup(group) == PartHost::GroupResult::kNoStand)
    Warn({LoadString(text::kNoStandForGroup)});
  // A warning counts as handled too, so that the caller doesn't pass the URL on to a browser.
  return true;
}

}  // namespace mailapp
