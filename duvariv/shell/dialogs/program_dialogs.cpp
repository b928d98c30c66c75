// The dialogs that edit a part of ProgramSettings: sending, local servers, time and options.
#include <algorithm>

#include "core/base/text.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/dialogs/settings_dialog.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "message/header/address_checker.h"
#include "platform/base/resources.h"
#include "platform/base/socket.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/kit_query.h"

namespace duvariv {
namespace {

using namespace layout;

constexpr int kNoteWidth = 62;

// The common base: it reads all of ProgramSettings, a derived dialog binds the part it shows, and
// Save writes the settings back. A derived Save does its own checks and writes first and calls
// this one last, so that a refusal leaves the settings unsaved.
class ProgramDialog : public SettingsDialog {
 protected:
  using SettingsDialog::SettingsDialog;

  bool Save() override {
    // before_ gives WriteChanges the settings as they were when the dialog opened. If saving
    // fails, false keeps the dialog on the screen.
    settings_.WriteChanges(before_, configuration_.settings());
    return configuration_.settings().Save();
  }

  // The order matters: before_ is copied from configuration_, and settings_ is read from before_.
  // As members of the base, all three are ready when a derived constructor binds its controls.
  Configuration& configuration_ = GetConfiguration();
  const ProfileStore before_ = configuration_.settings();
  ProgramSettings settings_ = ProgramSettings::Read(before_);
};

// ---- Sending

enum : unsigned { kSendingDialog = 2740, kGateway, kGateOnly, kPostDelay };

const DialogTable kSending{
    kSendingDialog,
    "Sending",
    Row{Label{"Outgoing &server:"}, Edit{kGateway}},
    Row{Label{""}, Check{kGateOnly, "Send &only through this server"}},
    Row{Label{"Hold new &mail for:"}, Edit{kPostDelay}.Width(7), Label{"seconds"}},
    Label{"Give the SMTP server as host or host:port. Without the tick, the recipient's own domain is tried first. "
          "Mail is held while you are online, so that you can still take it back."}
        .Width(kNoteWidth),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class SendingDialog : public ProgramDialog {
 public:
  explicit SendingDialog(HWND owner) : ProgramDialog(kSendingDialog, owner) {
    constexpr std::uint32_t kDay = 86'400;
    SendSettings& sending = settings_.net.sending;
    Bind(kGateway, sending.gateway, IsServerOrEmpty, text::kBadServerName);
    Bind(kGateOnly, sending.gate_only);
    // At most 86,400 seconds, which is 24 hours of 3,600.
    Bind(kPostDelay, sending.post_delay, 0, kDay);
  }
};

// ---- Local servers

enum : unsigned { kServersDialog = 2850, kPop3On, kPop3Port, kSmtpOn, kSmtpPort, kMaxSize, kDomains, kListenAddress };

// One width for all labels, so that the fields of the three groups stand in line.
constexpr int kServerLabel = 15;

const DialogTable kServers{
    kServersDialog,
    "Local servers",
    Group{
        "POP3", Check{kPop3On, "Let other programs &collect a user's mail from here"},
        Row{Label{"&Port:"}.Width(kServerLabel), Edit{kPop3Port}.Width(7)},
        Label{"They log in with the user's name and password. A user is refused who has no password, or lacks the "
              "permission \"Use the local POP3 server\". Both are set in Larkmoor; at first nobody has either.\n\n"
              "If such a program deletes mail after collecting it, the mail is gone from Larkmoor, too, and from your "
              "provider's server."}
            .Width(kNoteWidth)},
    Group{
        "SMTP", Check{kSmtpOn, "Let other programs &deliver mail here"},
        Row{Label{"P&ort:"}.Width(kServerLabel), Edit{kSmtpPort}.Width(7)},
        Row{Label{"&Largest message:"}.Width(kServerLabel), Edit{kMaxSize}.Width(12), Label{"bytes (0 for no limit)"}},
        Row{Label{"&Accepted domains:"}.Width(kServerLabel), Edit{kDomains}.Lines(4)},
        Label{"Your own mail domain is always accepted. So mail for anybody at it is delivered here, also for other "
              "customers of your provider: they never get it, and whoever gets dead letters does."}
            .Width(kNoteWidth)},
    Group{"Both", Row{Label{"Listen on add&ress:"}.Width(kServerLabel), Edit{kListenAddress}.Width(18)},
          Label{"They listen only while you are online, and never pass mail on to other servers. On 127.0.0.1 only "
                "this computer "
                "reaches them. Ports up to 1023 usually need special rights."}
              .Width(kNoteWidth)},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Its values live in two places: switches, ports, size and address in the program's settings, the
// accepted domains in configuration_.site. So the domains aren't bound, and Save deals with them
// itself.
class LocalServersDialog : public ProgramDialog {
 public:
  explicit LocalServersDialog(HWND owner) : ProgramDialog(kServersDialog, owner) {
    LocalServerSettings& servers = settings_.net.servers;
    Bind(kPop3On, servers.pop3_server);
    // Port 0 is excluded, since to a socket it means any free port, and other programs couldn't
    // know which.
    Bind(kPop3Port, servers.pop3_port, 1, UINT16_MAX);
    Bind(kSmtpOn, servers.smtp_server);
    Bind(kSmtpPort, servers.smtp_port, 1, UINT16_MAX);
    Bind(kMaxSize, servers.max_size, 0, INT32_MAX);
    // The address must be numeric and dotted, as it is parsed and not looked up.
    Bind(
        kListenAddress, servers.listen_address, [](const std::string& text) { return ParseDotted(text).has_value(); },
        text::kBadListenAddress);
    domains_.SetLines(domains_before_, false);
  }

 private:
  bool Save() override {
    const LocalServerSettings& servers = settings_.net.servers;
    // Both servers listen on the same address, so one port can't serve both. With either of them
    // off, equal ports are allowed. The check of a field sees one control, so this one waits for
    // Save, when all new values are in place.
    if (servers.pop3_server && servers.smtp_server && servers.pop3_port == servers.smtp_port)
      return Refuse(kSmtpPort, LoadString(text::kSamePorts));
    std::vector<std::string> domains = domains_.GetLinesFromText(true);
    // Lines are trimmed in the list itself, so that added blanks at the ends don't count as a
    // change in the comparison below. An empty line isn't refused.
    for (std::string& domain : domains) {
      domain = std::string(Trim(domain));
      if (!domain.empty() && !message::AddressChecker().CheckDomain(domain))
        return Refuse(kDomains, LoadString(text::kBadAcceptedDomain));
    }
    // The domains are written only if they differ from those at the opening; another order counts
    // as different. If that fails, the settings aren't saved and the dialog stays. If it works and
    // saving the settings then fails, the domains are already written.
    const bool is_done = domains == domains_before_ || WriteAcceptedDomains(configuration_, domains);
    return is_done && ProgramDialog::Save();
  }

  // Read once, to fill the field and to tell later whether anything changed. configuration_
  // belongs to the base and so exists already.
  const std::vector<std::string> domains_before_ = configuration_.site.Read().GetValues("MAILDOMAIN", "", "Accept");

  XEdit domains_{*this, kDomains, {.select_on_tab = false}};
};

// ---- Time

enum : unsigned { kTimeDialog = 2760, kTimeServer, kSetClock };

const DialogTable kTime{
    kTimeDialog,
    "Time",
    Row{Label{"Time &server:"}, Edit{kTimeServer}},
    Row{Label{""}, Check{kSetClock, "Set this computer's &clock by it"}},
    Label{"The server, given as host or host:port, is asked each time you go online, and the difference goes into the "
          "log. Setting the clock needs special rights."}
        .Width(kNoteWidth),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class TimeDialog : public ProgramDialog {
 public:
  explicit TimeDialog(HWND owner) : ProgramDialog(kTimeDialog, owner) {
    // An empty field passes, so the time server can be left out.
    Bind(kTimeServer, settings_.net.time_server, IsServerOrEmpty, text::kBadServerName);
    Bind(kSetClock, settings_.net.set_clock);
  }
};

// ---- Options

enum : unsigned {
  kOptionsDialog = 2870,
  kOnlineAtStart,
  kSend,
  kReceive,
  kPop3Enabled,
  kCollectNews,
  kPostNews,
  kMailDebug,
  kNewsDebug,
  kSingleClick,
  kSystemColors,
};

const DialogTable kOptions{
    kOptionsDialog,
    "Options",
    Check{kOnlineAtStart, "Go &online when this program starts"},
    Group{"While online", Check{kSend, "&Send mail"}, Check{kReceive, "&Receive mail"},
          Check{kPop3Enabled, "&Collect the mail accounts at their intervals"}, Check{kCollectNews, "&Fetch news"},
          Check{kPostNews, "&Post articles"}},
    Group{"Write the conversations into the log (Debug)", Check{kMailDebug, "With &mail servers"},
          Check{kNewsDebug, "With &news servers"}},
    Group{"Mouse", Check{kSingleClick, "Mark the call under the mouse in the call lo&g"},
          Check{kSystemColors, "Show the selection in the &desktop's colours"}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// OptionsDialog saves under these keys and LoadMouseOptions reads them, so both must go by the
// same names.
constexpr std::string_view kSingleClickKey = "SingleClick", kSystemColorsKey = "SingleClickColors";

// Most boxes are bound to settings_, but the two for the mouse go straight to mouse_options, which
// lives outside the dialog. They therefore change as soon as all fields have passed, before
// anything is saved.
class OptionsDialog : public ProgramDialog {
 public:
  explicit OptionsDialog(HWND owner) : ProgramDialog(kOptionsDialog, owner) {
    Bind(kOnlineAtStart, settings_.online_at_start);
    Bind(kSend, settings_.net.sending.is_enabled);
    Bind(kReceive, settings_.receive);
    Bind(kPop3Enabled, settings_.pop3_enabled);
    Bind(kCollectNews, settings_.collect_news);
    Bind(kPostNews, settings_.post_news);
    Bind(kMailDebug, settings_.net.mail_debug);
    Bind(kNewsDebug, settings_.net.news_debug);
    Bind(kSingleClick, mouse_options.single_click);
    Bind(kSystemColors, mouse_options.system_colors);
  }

 private:
  bool Save() override {
    // The mouse options aren't in settings_, so they are put into the store here, ahead of the
    // base's Save, which saves it. The default false must match the one in LoadMouseOptions.
    configuration_.settings().SetBoolOrDefault("MAIN", "", kSingleClickKey, mouse_options.single_click, false);
    configuration_.settings().SetBoolOrDefault("MAIN", "", kSystemColorsKey, mouse_options.system_colors, false);
    // Marks each frame with all its children for painting, so that the new options show without a
    // restart.
    for (CFrameWnd* frame : CFrameWnd::Frames()) RedrawWindow(*frame, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
    return ProgramDialog::Save();
  }
};

}  // namespace

// Like the three below, returns true only if OK was pressed and Save succeeded.
bool RunSendingDialog(HWND owner) { return SendingDialog(owner).Run(); }
bool RunLocalServersDialog(HWND owner) { return LocalServersDialog(owner).Run(); }
bool RunTimeDialog(HWND owner) { return TimeDialog(owner).Run(); }
bool RunOptionsDialog(HWND owner) { return OptionsDialog(owner).Run(); }

// A missing key gives false. The values are assigned by position, single_click before
// system_colors.
void LoadMouseOptions(const ProfileStore& settings) {
  mouse_options = {settings.GetBool("MAIN", "", kSingleClickKey, false),
                   settings.GetBool("MAIN", "", kSystemColorsKey, false)};
}

}  // namespace duvariv
