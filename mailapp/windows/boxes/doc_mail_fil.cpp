/*
 * Keeps what defines a list, its values and title, in the list's own section of the settings, and
 * lets the user shut the list. DocMailMsg and DocMailTag read these in one constructor and write
 * them in the other. CanShut rules both the command and whether it is enabled.
 */
#include "mailapp/windows/boxes/doc_mail_fil.h"

#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/strings.h"

namespace mailapp {
namespace {

constexpr char kValueKey[] = "Value", kTitleKey[] = "Title";

}  // namespace

const MessageMap& DocMailFil::Messages() {
  static const MessageMap map{DocTray::Messages(),
                              {
                                  OnCommand(command::kShut, &DocMailFil::OnShut),
                                  OnUpdate(command::kShut, &DocMailFil::OnUpdateShut),
                              }};
  return map;
}

void DocMailFil::OnShut() {
  if (!CanShut()) return;
  // From here on no member may be touched; the loop goes through GetApp() alone.
  Shut();  // deletes this
  for (DocMailLst* other : GetApp().Documents<DocMailLst>()) other->UpdateStatus();
}

std::vector<std::uint32_t> DocMailFil::ReadValues() const {
  std::vector<std::uint32_t> values;
  // Lines that yield 0 are dropped: "12", "0" and "7" give 12 and 7.
  for (const std::string& line : GetApp().settings().GetValues(section(), name(), kValueKey))
    if (const std::uint32_t value = core::ParseNumber(line, 0)) values.push_back(value);
  return values;
}

void DocMailFil::WriteValues(const std::vector<std::uint32_t>& values) const {
  // The new lines are added one by one, so the old ones must go first.
  GetApp().settings().DeleteKey(section(), name(), kValueKey);
  for (const std::uint32_t value : values) GetApp().settings().AddNumber(section(), name(), kValueKey, value);
}

std::string DocMailFil::ReadTitle() const { return GetApp().settings().GetString(section(), name(), kTitleKey); }

void DocMailFil::WriteTitle(const std::string& title) {
  SetTitle(title);
  GetApp().settings().SetString(section(), name(), kTitleKey, GetTitle());
}

DocMailLst::DocMailLst(const std::string& name) : DocMailFil(kMailListSection, name, TrayKind::kAll) {
  SetTitle(LoadString(text::kMailroomViewTitle));
}

// The count takes in this list: at 1 it is the last and stays, at 2 either may go.
bool DocMailLst::CanShut() const { return GetApp().Documents<DocMailLst>().size() > 1; }

unsigned DocMailLst::OwnEmptyTextId(const CView&) const { return text::kNoFiledMail; }

}  // namespace mailapp
