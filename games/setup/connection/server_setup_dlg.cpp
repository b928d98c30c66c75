/*
 * Keeps the list of names, the edit boxes and the settings' current connection in step. An index
 * means the same place in settings().connections and in the list, because ListServers adds the
 * rows in that order, and shown_ is the index whose values the boxes hold. SaveProtocol writes the
 * boxes to that entry and LoadProtocol fills them from another, so a change of entry has to save
 * first and load second. LoadProtocol ends with EnableButtons, so the buttons follow the new
 * state.
 */
#include "games/setup/connection/server_setup_dlg.h"

#include "outside/languages/english/setup.h"
#include "platform/base/letters.h"

namespace games {

const MessageMap& CServerSetupDlg::Messages() {
  using Self = CServerSetupDlg;
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kConnectionList, skin::kChanged, &Self::OnClickServerServerlist),
                                  OnControl(kNameBox, skin::kChanged, &Self::OnChangedServerName),
                                  OnCommand(kAddButton, &Self::OnClickServerAdd),
                                  OnCommand(kRemoveButton, &Self::OnClickServerRemove),
                              }};
  return map;
}

skin::Form CServerSetupDlg::Layout() {
  using namespace skin;
  constexpr int kListWidth = 112;
  // The fourth prompt has no command, so it is paired with an empty label to give its row two
  // columns like the others.
  const auto script_line = [](Item prompt, Item command) {
    return Row({Column({std::move(prompt)}).Grow(), Column({std::move(command)}).Grow()}).Gap(kMargin);
  };
  const Items list{Above(text::kServerList, Put(list_, kConnectionList)),
                   Row({Put(add_, kAddButton), Label(text::kServerAdd)}),
                   Row({Put(remove_, kRemoveButton), Label(text::kServerRemove)})};
  const Items service{Label(text::kServerService),
                      Field(text::kServerName, Put(name_, kNameBox)),
                      Field(text::kServerDialler, Put(dialler_, kDiallerBox)),
                      Field(text::kServerHost, Put(host_, kHostBox)),
                      Field(text::kServerPort, Put(port_, kPortBox)),
                      Field(text::kServerNoticeBoard, Put(notice_board_, kNoticeBoardBox)),
                      Field(text::kServerProxyVersion, Put(proxy_version_, kProxyVersionBox))};
  const Items script{Label(text::kServerScript),
                     script_line(Field(text::kServerPrompt1, Put(prompts_[0], kPrompt1Box)),
                                 Field(text::kServerCommand1, Put(commands_[0], kCommand1Box))),
                     script_line(Field(text::kServerPrompt2, Put(prompts_[1], kPrompt2Box)),
                                 Field(text::kServerCommand2, Put(commands_[1], kCommand2Box))),
                     script_line(Field(text::kServerPrompt3, Put(prompts_[2], kPrompt3Box)),
                                 Field(text::kServerCommand3, Put(commands_[2], kCommand3Box))),
                     script_line(Field(text::kServerPrompt4, Put(prompts_[3], kPrompt4Box)), Label(""))};
  return SetupPage(Title(text::kSetupServer),
                   {Row({Column(list).Gap(kGrid).Width(kListWidth), Column(service)}).Gap(kMargin),
                    Group({Column(script).Gap(kGrid)})});
}

bool CServerSetupDlg::OnInitDialog() {
  InitDialog();
  ListServers();
  // The rows must be there before one is selected. A current name that matches no entry gives
  // kNone, which leaves the boxes and the settings as they are.
  LoadProtocol(IndexOf(settings().GetConnectionName()));
  return true;
}

// One table serves both loading and saving, so a new box needs a pair only here. The pointers lead
// into the connection, so the pairs must not be kept once settings().connections grows or shrinks.
// The name is left out because it needs checks before it is stored.
std::vector<std::pair<CTSEditBox*, std::string*>> CServerSetupDlg::Fields(CTSProtocol& connection) {
  std::vector<std::pair<CTSEditBox*, std::string*>> fields{{&dialler_, &connection.dialer},
                                                           {&host_, &connection.host},
                                                           {&port_, &connection.port},
                                                           {&notice_board_, &connection.noticeboard},
                                                           {&proxy_version_, &connection.proxy_version}};
  for (std::size_t i = 0; i < prompts_.size(); i++) fields.emplace_back(&prompts_[i], &connection.prompts[i]);
  for (std::size_t i = 0; i < commands_.size(); i++) fields.emplace_back(&commands_[i], &connection.commands[i]);
  return fields;
}

// A name is that of a registry key, so case makes no difference.
int CServerSetupDlg::IndexOf(std::string_view name) const {
  const std::vector<CTSProtocol>& all = settings().connections;
  const auto found = std::ranges::find_if(all, [&](const CTSProtocol& c) { return CompareNoCase(c.name, name) == 0; });
  return found == all.end() ? kNone : int(found - all.begin());
}

// Whether the name box holds a name that is free, and that a key can have.
bool CServerSetupDlg::HasNewName() const {
  const std::string name = name_.GetText();
  // IndexOf ignores case, so while "Home" is stored, "HOME" is not a new name, and a change of
  // case alone renames nothing.
  return !name.empty() && name.find('\\') == std::string::npos && IndexOf(name) == kNone;
}

// How a connection reaches the service, and for which billing method, has no box. A new one follows the settings.
void CServerSetupDlg::Complete(CTSProtocol& connection) const {
  if (connection.protocol.empty()) connection.protocol = settings().GetProtocol();
  if (connection.billing.empty()) connection.billing = settings().billing;
}

void CServerSetupDlg::ListServers() {
  list_.ResetContent();
  for (const CTSProtocol& connection : settings().connections) list_.AddItem(skin::Escape(connection.name));
}

void CServerSetupDlg::LoadProtocol(int index) {
  shown_ = index;
  if (CTSProtocol* connection = Shown()) {
    for (const auto& [box, value] : Fields(*connection)) box->SetText(*value);
    // A name that already leads to this entry is left as typed: "home" for "Home" is not rewritten
    // under the user's hands.
    if (IndexOf(name_.GetText()) != index) name_.SetText(connection->name);
    settings().SetConnection(connection->name);
  }
  list_.SetListIndex(index);
  EnableButtons();
}

void CServerSetupDlg::SaveProtocol() {
  CTSProtocol* const connection = Shown();
  if (!connection) return;
  for (const auto& [box, value] : Fields(*connection)) *value = box->GetText();
  // Only empty values are filled in, so a connection keeps the protocol and billing that it has.
  Complete(*connection);
  if (HasNewName()) connection->name = name_.GetText();
  list_.ChangeItem(shown_, skin::Escape(connection->name));
  // The current connection is known by its name, so it is set again after a possible rename.
  settings().SetConnection(connection->name);
}

void CServerSetupDlg::EnableButtons() {
  add_.SetEnabled(HasNewName());
  // This asks the list, not shown_: while a new name is being typed no row is selected, though the
  // boxes still show a connection.
  remove_.SetEnabled(list_.GetListIndex() != kNone);
  // Works on a copy, so that filling in the defaults to learn whether the script applies does not
  // change the stored connection.
  CTSProtocol connection = Shown() ? *Shown() : CTSProtocol();
  Complete(connection);
  for (CTSEditBox& box : prompts_) box.SetEnabled(connection.IsSerial());
  for (CTSEditBox& box : commands_) box.SetEnabled(connection.IsSerial());
}

void CServerSetupDlg::OnClickServerServerlist() {
  const int row = list_.GetListIndex();
  // shown_ is still the previous entry here. Loading first would overwrite the edits in the boxes
  // before they were stored.
  SaveProtocol();
  LoadProtocol(row);
}

void CServerSetupDlg::OnChangedServerName() {
  const int named = IndexOf(name_.GetText());
  // The row is selected first because OnClickServerServerlist reads its target from the list.
  list_.SetListIndex(named);
  if (named != kNone && named != shown_) OnClickServerServerlist();
  EnableButtons();
}

void CServerSetupDlg::OnClickServerAdd() {
  if (!HasNewName()) return;
  // A copy of the shown entry carries over the values that have no box. Edits not yet saved go to
  // the new entry alone, since shown_ moves to it before SaveProtocol runs.
  CTSProtocol added = Shown() ? *Shown() : CTSProtocol();
  added.name = name_.GetText();
  shown_ = int(settings().connections.size());
  settings().connections.push_back(std::move(added));
  SaveProtocol();
  ListServers();
  list_.SetFocus();  // The button is about to be disabled.
  LoadProtocol(shown_);
}

void CServerSetupDlg::OnClickServerRemove() {
  const int row = list_.GetListIndex();
  if (row == kNone) return;
  settings().connections.erase(settings().connections.begin() + row);
  // LoadProtocol sets the current connection only when it finds an entry, so the removed one is
  // dropped beforehand. Until then shown_ may be out of range, and Shown() must not be called.
  settings().SetConnection("");
  ListServers();
  list_.SetFocus();
  // The next entry moves up into the gap. If row 2 of three was removed, min(2, 1) selects row 1.
  LoadProtocol(std::min(row, list_.GetCount() - 1));
}

}  // namespace games
