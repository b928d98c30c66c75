// The base of every window of the games client. "outside/skin/skin.h" shows how its Layout is written.
//
// How a dialog is made says who deletes it:
//
//   new and Create           It deletes itself when its window goes. Its owner ends it with DestroyChild.
//   kKeptStyle and Create    Its owner holds and deletes it, and with it the window.
//   kPanelStyle and Create   The same, but it stays for as long as its owner, which only shows and hides it.
//   DoModal                  It lies on the stack, and ends with EndDialog.
//
// A dialog's chained child ends with it in any case. OnInitDialog begins with InitDialog().
//
// A click never calls the client API itself. It posts a request, whose handler takes the lock:
//
//   void OnRefresh() { PostEvent(kRefreshRequest); }
//   LRESULT Refresh(WPARAM, LPARAM) {
//     return Request("Refresh", [&] { rooms_ = api()->...; });  // locks, catches CTSException, and calls EndEvent
//   }
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "games/client/client_messages.h"
#include "games/client/dialog_ids.h"
#include "games/client/dialogs/edit_numbers.h"
#include "games/client/dialogs/message_style.h"
#include "games/client/exceptions.h"
#include "games/client/ts_app.h"
#include "outside/languages/english/common.h"
#include "outside/skin/skin.h"

namespace games {

enum DialogStyle : DWORD {
  kChildStyle = 0,
  kNotCentredStyle = 0x01,
  kDisableParentStyle = 0x02,  // While it shows, the parent's controls and the Quit button are disabled.
  kDragStyle = 0x04,           // a frameless pop-up that the mouse can move; without it, a child
  kKeepOnTopStyle = 0x10,
  kPanelStyle = 0x40,  // made once, then shown and hidden by ShowDialog and HideDialog
  kKeptStyle = 0x80,   // not deleted with its window
};

// A window that opens by itself leaves the keyboard to the box that the player types in.
enum class OpenedBy { kPlayer, kItself };

enum class QuitCount { kReset = 1, kRelease = 2, kHold = 3 };

// Where the window lies in the middle of `parent`, in that one's coordinates. The main window's frame doesn't count.
POINT CentredPlace(const CWnd& window, HWND parent);

class CTSDialog : public skin::Dialog {
 public:
  // Without a parent it is the main window. A panel gets its id each time it is shown.
  CTSDialog(CWnd* parent, DWORD style, CTSDIALOG_ID id = kIdNone);
  ~CTSDialog() override;

  // Shows it too, unless it is a panel. A parent that is not kept enabled is enabled again by this dialog's report.
  bool Create(bool keep_parent_enabled = true);
  std::intptr_t DoModal() override;  // for a dialog on the stack
  void ShowDialog(CTSDIALOG_ID id, OpenedBy opened_by = OpenedBy::kPlayer);
  void HideDialog();
  void CentreDialog();
  void MoveOver(const CWnd& control);  // a setup page onto its hub's frame
  void AddToOpenList();
  void RemoveFromOpenList();
  void SetCurrentDialog(CWnd* dialog);
  void ShowCurrentDialog(bool show);
  void SendQuit(LPARAM code) { SendMessage(kQuitMessage, 0, code); }
  // Also for a pointer to a dialog that has deleted itself.
  static bool IsWindowValid(const CTSDialog* dialog);

  // Whether the control can be used while a page or a line is on its way. It must not lead to a question then.
  virtual bool LetsPlayerGoOn(HWND) const { return false; }

  CTSDIALOG_ID dialog_id() const { return dialog_id_; }
  bool IsOnView() const { return dialog_id_ != kIdNone; }
  unsigned timer_id() const { return timer_id_; }
  const std::string& operation() const { return operation_; }

  // `input` is the text of a kInput box, before and after.
  int ShowMessageBox(std::string_view text, MessageStyle style = MessageStyle::kPlain, std::string* input = nullptr);
  int ShowMessageBox(unsigned text_id, MessageStyle style = MessageStyle::kPlain, std::string* input = nullptr);
  int ShowListBox(std::string_view text, std::vector<std::string> rows);
  std::string LoadLangString(unsigned id) const;
  std::string LoadText(unsigned id) const override { return LoadLangString(id); }

  const MessageMap& Messages() override;
  void PostNcDestroy() override;

 protected:
  CTSApp& app() const { return *app_; }
  CTSClientApi* api() const { return app_->api.get(); }
  CTSState& state() const { return app_->state; }
  CTSRegistry& settings() const { return app_->settings; }
  HWND parent_window() const { return parent_window_; }  // where its report goes
  // Whether another program is in use. What the player types there must not end up here.
  bool IsPlayerElsewhere() const;

  bool InitDialog();
  bool OnInitDialog() override { return InitDialog(); }
  void OnOK() override;  // Enter without a default button does nothing, except that a page passes it to its hub.
  void OnCancel() override {}
  // A child has closed, or with the id 0 this dialog is to close.
  LRESULT OnQuit(WPARAM child_id, LPARAM code);
  void ReportToParent(LPARAM code);  // Tells the parent that this dialog has closed, with its result.
  HWND Host(skin::Form::Shape shape) const override;
  void OnDestroy();  // also destroys the chained child
  int OnNcHitTest(POINT);
  template <class Child>
  void DestroyChild(Child*& member) {
    DestroyDialog(std::exchange(member, nullptr));
  }

  // The dialog and the Quit button are disabled until EndEvent.
  bool PostEvent(UINT message, WPARAM wparam = 0);
  void EndEvent();
  // The usual handler of a request. If the API is busy, the message being handled comes again later. If it stays busy
  // for too long, the player is told, and the calls are made only with kGoOn.
  enum class WhenHeld { kGiveUp, kGoOn };
  LRESULT Request(std::string operation, const std::function<void()>& calls, WhenHeld when_held = WhenHeld::kGiveUp);
  void EnableQuit(QuitCount change);

  bool StartTimer(unsigned id);
  void StopTimer();
  bool CheckParentalTime();  // whether the connection time has run out, which it has told the player

  void PostToMainWnd(UINT message, WPARAM wparam = 0, LPARAM lparam = 0) const;
  void SendToMainWnd(StatusRequest request, LPARAM value) const;
  void ShowPager(char mark, const std::string& name) const;  // addressed to a player or a club
  int MinutesLeft() const;                                   // under parental control
  std::int64_t ServerClock() const;                          // seconds since 1970

  CTSDIALOG_ID dialog_id_;
  std::string operation_;               // of the request that is running, for the lock's and the log's sake
  CTSDialog* chained_child_ = nullptr;  // a dialog that this one opened and owns

 private:
  void OnWindowRegionFailed() override;
  bool Has(DialogStyle style) const { return style_ & style; }
  void DestroyDialog(CTSDialog* dialog);
  void Raise(OpenedBy opened_by);
  void LogError(std::string_view text, std::string_view where) const;
  int WithoutTimer(const std::function<int()>& wait);

  CTSApp* const app_;
  CWnd* const parent_;  // valid until Create
  HWND parent_window_ = 0;
  DWORD style_;
  unsigned timer_id_ = 0;
  bool holds_parent_ = false;
};

}  // namespace games
