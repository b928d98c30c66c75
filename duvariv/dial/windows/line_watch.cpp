#include "duvariv/dial/windows/line_watch.h"

#include "duvariv/dial/windows/strings.h"
#include "duvariv/messages.h"
#include "duvariv/net/session/session_task.h"
#include "duvariv/shell/text/log.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/window/pictures.h"
#include "uikit/dialogs/xdialog.h"

namespace duvariv {
namespace {

using namespace layout;

constexpr unsigned kDisconnectNow = 1621;
constexpr DWORD kSecond = 1000, kPromptTime = 20 * kSecond;
// A server that is still there answers within this time.
constexpr DWORD kLongestSilence = 600 * kSecond;
// In a second. The link's own echo packets are no traffic, nor is what programs call out into the network unasked. An
// upload brings hardly anything back.
constexpr DWORD kMostIdleReceived = 64, kMostIdleSent = 512;

const DialogTable kPromptTable{
    LineWatch::kPromptDialog,
    "Link inactivity detection",
    Row{Icon{picture::kWarningIcon}, Column{Label{"The link has been idle too long"},
                                            Label{"You will be automatically disconnected in 20 seconds"}}},
    Buttons{Button{IDOK, "Stay &online"}, Button{kDisconnectNow, "&Disconnect now!"}}.Centered(),
};

}  // namespace

class LineWatch::Prompt : public XDialog {
 public:
  explicit Prompt(HWND main_window) : main_window_(main_window) {
    // Whoever types in another window, such as a Telnet session, would press a button here with the next letter.
    const bool takes_keyboard = GetActiveWindow() == main_window;
    Create(kPromptDialog, main_window);
    CenterWindow();
    ShowWindow(takes_keyboard ? SW_SHOW : SW_SHOWNA);
  }
  const MessageMap& Messages() override {
    static const MessageMap map{XDialog::Messages(), {OnCommand(kDisconnectNow, &Prompt::OnDisconnect)}};
    return map;
  }
  void OnDisconnect() { ::PostMessage(main_window_, msg::kIdleAnswer, true); }

 private:
  void OnOK() override { ::PostMessage(main_window_, msg::kIdleAnswer, false); }
  void OnCancel() override { OnOK(); }

  const HWND main_window_;
};

LineWatch::LineWatch(HWND main_window, DialController& controller, unsigned idle_seconds, std::function<DWORD()> ticks)
    : main_window_(main_window),
      controller_(controller),
      ticks_(std::move(ticks)),
      idle_limit_(idle_seconds * kSecond),
      last_activity_(ticks_()),
      silent_since_(last_activity_) {
  timer_.Start(1, [this] { Tick(); });
}

LineWatch::~LineWatch() = default;

void LineWatch::Tick() {
  if (!controller_.LineIsUp()) {
    PostMessage(main_window_, msg::kLineDropped);
    return;
  }
  // Other programs use the line, too.
  const std::optional<LineCounters> before = std::exchange(counters_, controller_.Statistics());
  const bool has_traffic =
      before && counters_ &&
      (counters_->received - before->received > kMostIdleReceived || counters_->sent - before->sent > kMostIdleSent);
  // A server may think about a letter for long before it says that it has it. Without that answer, the letter would be
  // sent again at each call.
  const bool waits = SessionTask::CountWaiting() > 0;
  if (has_traffic || !waits) silent_since_ = ticks_();
  if (has_traffic || (waits && ticks_() - silent_since_ <= kLongestSilence)) NetworkActivity();
  if (!counters_ || idle_limit_ == 0 || ticks_() - last_activity_ <= idle_limit_) return;

  if (!prompt_) {
    controller_.SetMonitoring(false);
    prompt_since_ = ticks_();
    prompt_ = std::make_unique<Prompt>(main_window_);
  } else if (ticks_() - prompt_since_ > kPromptTime) {
    prompt_->OnDisconnect();
    LogTimedId(text::kInactivityExpired);
    NetworkActivity();  // if the program can't disconnect now, the watch begins anew
  }
}

void LineWatch::NetworkActivity() {
  last_activity_ = ticks_();
  if (!prompt_) return;
  prompt_.reset();
  controller_.SetMonitoring(true);
}

void LineWatch::StopIdleWatch() {
  idle_limit_ = 0;
  NetworkActivity();
}

unsigned LineWatch::IdleSecondsLeft() const {
  const DWORD idle = ticks_() - last_activity_;
  return counters_ && idle < idle_limit_ ? (idle_limit_ - idle) / kSecond : 0;
}

}  // namespace duvariv
