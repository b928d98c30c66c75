// Messages and questions to the user. Each call shows a box, waits, and returns the id of the pressed button.
//
//   AlertWarnId(owner, text::kErrorTitle, AlertRequest(text::kReallyCancel));
//   if (AlertAsk(owner, "Delete", "Delete this message?") == IDYES) ...
//
// They may be called on every thread. Alerts of the main thread are shown on it; those of others on the alert thread,
// while the caller waits. These come one at a time, also over one of the main thread.
//
// The title follows the program's name. `help` is the number of the help page; 0: that of the title or text.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/dialogs/dialog.h"
#include "uikit/dialogs/alert_request.h"

namespace uikit {

// These take the title as the number of a text.
int AlertInfoId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help = 0);
int AlertStopId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help = 0);
int AlertWarnId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help = 0);
int AlertAskId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help = 0);  // IDYES or IDNO
int AlertBoxId(HWND owner, UINT style, unsigned title_id, const AlertRequest& request, unsigned help = 0);  // MB_...
// These take the title as a string.
int AlertInfo(HWND owner, std::string_view title, const AlertRequest& request, unsigned help = 0);
int AlertWarn(HWND owner, std::string_view title, const AlertRequest& request, unsigned help = 0);
int AlertAsk(HWND owner, std::string_view title, const AlertRequest& request, unsigned help = 0);
int AlertBoxText(HWND owner, UINT style, std::string_view title, const AlertRequest& request, unsigned help = 0);

// One to three buttons of its own, which return 410, 411 and 412. A caption is a text's number, IDOK to IDNO for the
// usual ones, or 0 for no button. `style` gives the icon and the default button.
enum AlertAnswer { kAlertFirst = 410, kAlertSecond = 411, kAlertThird = 412 };
int AlertChoiceId(HWND owner, UINT style, bool add_cancel, unsigned title_id, const AlertRequest& request,
                  unsigned caption1, unsigned caption2 = 0, unsigned caption3 = 0, unsigned help = 0);
int AlertChoice(HWND owner, UINT style, bool add_cancel, std::string_view title, const AlertRequest& request,
                unsigned caption1, unsigned caption2 = 0, unsigned caption3 = 0, unsigned help = 0);
int AlertChoiceText(HWND owner, UINT style, bool add_cancel, std::string_view title, const AlertRequest& request,
                    std::initializer_list<std::string> captions, unsigned help = 0);

// The settings that the functions above pass to RunAlert.
struct AlertBoxSettings {
  HWND owner = 0;  // 0: the default owner
  UINT style = MB_OK;
  std::string title;
  std::vector<std::string> captions;  // own buttons instead of the style's
  bool add_cancel = false;
  unsigned help = 0;
  bool blocking = false;  // Uses the alert thread even for the main thread, which handles no messages meanwhile.
};
int RunAlert(const AlertRequest& request, const AlertBoxSettings& settings);

// Answers every alert in place of the user, as tests do. Null shows the boxes again.
using AlertAnswerer = std::function<int(const AlertRequest& request, const AlertBoxSettings& settings)>;
void SetAlertAnswerer(AlertAnswerer answerer);

// For so many milliseconds after a box has appeared, letters and blanks don't answer it. Tests set 0.
DWORD GetAlertReadingTime();
void SetAlertReadingTime(DWORD milliseconds);

// Returns the number of a standard button's caption. Any other id is a caption's number already.
unsigned AlertButtonCaptionId(unsigned id);

// The main frame owns the alerts that name no owner, and gets WM_COMMANDHELP from their Help buttons.
void SetDefaultAlertOwner(HWND main_frame);
HWND GetDefaultAlertOwner();

// Start-up calls the first on the main thread, before any other thread may raise an alert. Once stopped, alerts of
// other threads are written to standard error and answered with Cancel.
void StartAlertThread();
void StopAlertThread();

}  // namespace uikit
