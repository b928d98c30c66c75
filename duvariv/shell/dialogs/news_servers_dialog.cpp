// The eight slots of news servers, and the dialog for one of them.
#include <set>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/dialogs/settings_dialog.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;
using store::NewsServer;

enum : unsigned {
  kServersDialog = 2780,
  kServerDialog,
  kList = 101,
  kEdit,
  kClear,
  kExpire,
  kHost,
  kEnabled,
  kUser,
  kPassword,
  kConnection,
  kInterval,
  kMaxBack,
  kRefreshGroups,
  kNewNews,
  kXover,
  kXhdr,
  kMaxQueue,
  kConnectTimeout,
  kCommandTimeout,
};

const DialogTable kServers{
    kServersDialog,
    "News servers",
    Label{"News is exchanged with these &servers:"},
    Row{List{kList}.Lines(10).Width(52), Buttons{Button{kEdit, "&Edit..."}, Button{kClear, "&Clear"}}.Stacked()},
    Check{kExpire, "E&xpire old articles at the start and after each collection"},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kServer{
    kServerDialog,
    "News server",
    Row{Label{"&Server:"}, Edit{kHost}.Width(34), Label{"host or host:port"}},
    Row{Label{"&User:"}, Edit{kUser}.Width(34), Label{"if it asks for one"}},
    Row{Label{"&Password:"}, Edit{kPassword}.Width(34).Password()},
    Row{Label{"Use &with:"}, Combo{kConnection}.Width(34)},
    Group{"Collecting",
          Row{Check{kEnabled, "&Enabled; collect at once, and then every"}, Edit{kInterval}.Width(6), Label{"minutes"}},
          Row{Label{"&Take at most"}, Edit{kMaxBack}.Width(6), Label{"old articles from a newly subscribed group"}},
          Check{kRefreshGroups, "Fetch the whole &list of groups next time"}},
    Group{"Protocol; change this only if the server has trouble with it",
          Row{Check{kNewNews, "Use &NEWNEWS"}, Check{kXover, "Use X&OVER"}, Check{kXhdr, "Use XH&DR"}},
          Row{Label{"Commands sent at on&ce:"}, Edit{kMaxQueue}.Width(6)},
          Row{Label{"Seconds to wait for a connect&ion:"}, Edit{kConnectTimeout}.Width(6)},
          Row{Label{"Seconds to wait for a &reply:"}, Edit{kCommandTimeout}.Width(6)}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class ServerDialog : public SettingsDialog {
 public:
  ServerDialog(HWND owner, NewsServer& server) : SettingsDialog(kServerDialog, owner), server_(server) {
    constexpr std::uint32_t kMostCommands = 201;
    // An unused slot asks for the whole list of groups. This is set ahead of the bindings, so that
    // the box comes up ticked. OnEdit passes a copy, so Cancel drops it again.
    if (server.host.empty()) server.refresh_groups = true;
    Bind(kHost, server.host, IsServerName, text::kBadServerName);
    Bind(kUser, server.account);
    BindPassword(kPassword, server.password, kHost, server.host);
    Bind(kEnabled, server.is_enabled);
    BindMinutes(kInterval, server.interval);
    Bind(kMaxBack, server.max_back, 0, INT16_MAX);
    Bind(kRefreshGroups, server.refresh_groups);
    Bind(kNewNews, server.use_newnews);
    Bind(kXover, server.use_xover);
    Bind(kXhdr, server.use_xhdr);
    // The field allows 1 to 201 commands, which Save stores as 0 to 200. The lower limit keeps the
    // subtraction there from wrapping.
    Bind(kMaxQueue, commands_, 1, kMostCommands);
    Bind(kConnectTimeout, server.connect_timeout, 1, UINT16_MAX);
    Bind(kCommandTimeout, server.command_timeout, 1, UINT16_MAX);
  }

 private:
  bool OnInitDialog() override {
    const bool result = SettingsDialog::OnInitDialog();
    // This entry must stay ahead of the names: Save takes index 0 to mean no particular connection
    // and stores an empty name for it.
    connection_.SetCurSel(connection_.AddString(LoadString(text::kAnyConnection)));
    for (const std::string& name : ListConnections(GetConfiguration())) connection_.AddString(name);
    if (!server_.connection.empty()) connection_.SelectString(server_.connection);
    return result;
  }

  // Another server has other groups, and one may show more of them to those who log in.
  bool Save() override {
    server_.max_queue = static_cast<std::uint16_t>(commands_ - 1);
    server_.connection = connection_.GetCurSel() > 0 ? connection_.GetLBText(connection_.GetCurSel()) : "";
    // Runs after the tick box was taken and overrides it. A host that differs in case alone is the
    // same server, but the user's name is compared exactly. For a slot that was empty, any host
    // counts as new, even if the box was cleared.
    if (!EqualsNoCase(server_.host, host_before_) || server_.account != account_before_) server_.refresh_groups = true;
    return true;
  }

  NewsServer& server_;
  std::uint32_t commands_ = server_.max_queue + 1u;  // The stored number leaves out the one that is being answered.
  // Copied at the start, because server_ already holds the new values when Save compares.
  const std::string host_before_ = server_.host, account_before_ = server_.account;
  XComboBox connection_{*this, kConnection};
};

// Keeps the slots as a working copy and notes in changed_ which ones were edited or cleared. No
// slot is written before OK is pressed in this dialog.
class ServersDialog : public SettingsDialog {
 public:
  ServersDialog(HWND owner, std::vector<NewsServer> servers)
      : SettingsDialog(kServersDialog, owner), servers_(std::move(servers)) {
    Bind(kExpire, settings_.net.expire);
  }

  const MessageMap& Messages() override {
    static const MessageMap map{SettingsDialog::Messages(),
                                {
                                    OnCommand(kEdit, &ServersDialog::OnEdit),
                                    OnControl(kList, LBN_DBLCLK, &ServersDialog::OnEdit),
                                    OnCommand(kClear, &ServersDialog::OnClear),
                                }};
    return map;
  }

 private:
  bool OnInitDialog() override {
    const bool result = SettingsDialog::OnInitDialog();
    Fill(0);
    return result;
  }

  // Slots are numbered from 0 inside and from 1 in the list, so slot 7 shows as 8. An unused slot
  // keeps its row, so that row and slot number stay equal.
  void Fill(std::uint32_t selected) {
    list_.ResetContent();
    for (const NewsServer& server : servers_) {
      const std::string name = server.host + (server.is_enabled ? "" : LoadString(text::kNewsSlotDisabled));
      list_.AddString(FormatRes(text::kNewsSlotLine, server.number + 1,
                                server.host.empty() ? LoadString(text::kNewsSlotUnused) : name));
    }
    list_.SetCurSel(static_cast<int>(selected));
  }

  // Without a selection, slot 0 is taken. The row serves as the index into servers_, and at()
  // throws if it is out of range.
  const NewsServer& Selected() const { return servers_.at(std::max(list_.GetCurSel(), 0)); }

  // Counts on servers_ holding the server with number n at index n. Fill then shows the new line
  // and keeps it selected.
  void Replace(const NewsServer& server) {
    servers_.at(server.number) = server;
    changed_.insert(server.number);
    Fill(server.number);
  }

  void OnEdit() {
    // Edits a copy, so Cancel leaves the slot and changed_ alone. OK marks the slot as changed
    // even if the values are the same.
    if (NewsServer server = Selected(); ServerDialog(m_hWnd, server).Run()) Replace(server);
  }
  void OnClear() {
    // All but the number goes back to its default, and the empty host makes the slot unused. One
    // that is unused already isn't marked as changed.
    if (!Selected().host.empty()) Replace({.number = Selected().number});
  }

  // The other slots aren't written: a session may have stored its progress there meanwhile.
  bool Save() override {
    // At the first failure the dialog stays, with the slots before it already written. changed_
    // isn't emptied, so the next OK writes those again.
    for (const std::uint32_t slot : changed_)
      if (!WriteNewsServer(configuration_, servers_[slot])) return false;
    settings_.WriteChanges(before_, configuration_.settings());
    return configuration_.settings().Save();
  }

  Configuration& configuration_ = GetConfiguration();
  // A copy of the settings as they were at the opening. It must stand above settings_, which is
  // read from it, as members are initialised in the order of their declaration.
  const ProfileStore before_ = configuration_.settings();
  ProgramSettings settings_ = ProgramSettings::Read(before_);
  std::vector<NewsServer> servers_;
  std::set<std::uint32_t> changed_;
  XListBox list_{*this, kList};
};

}  // namespace

bool RunNewsServersDialog(HWND owner) {
  std::optional<std::vector<NewsServer>> servers = ReadNewsServers(GetConfiguration());
  // If the servers can't be read, no dialog appears and the result is false, the same as for
  // Cancel.
  return servers && ServersDialog(owner, std::move(*servers)).Run();
}

}  // namespace duvariv
