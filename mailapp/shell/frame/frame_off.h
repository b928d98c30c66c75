// The mail program's main window, around the desk with the document windows. It has the buttons and the status bar,
// drives the tick timers, and takes what other programs send: change notices and commands.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/app/tick_timer.h"
#include "mailapp/shell/frame/new_mail_icon.h"
#include "mailapp/shell/frame/notice_queue.h"
#include "mailapp/shell/frame/window_kind.h"
#include "platform/frame/status_bar.h"
#include "uikit/mdi/xmdi_frame_wnd.h"

namespace uikit {
class ButtonBar;
class HoverTracker;
}  // namespace uikit

namespace mailapp {

class AutoSave;
class BoxPoll;
class DeskClient;
class EditorShell;
class FindReplaceDialog;

// The registered messages of the mail program.
UINT FindReplaceMessage();  // "commdlg_FindReplace"
UINT SpellCheckMessage();   // "LarkmoorSpellCheck"

class FrameOff : public uikit::XMDIFrameWnd {
 public:
  FrameOff();
  ~FrameOff() override;

  DeskClient& desk() const;
  void ShowButtonBar(WindowKind kind);  // kMainWindow has no buttons
  void ShowMenuBar(WindowKind kind);
  void SetStatusText(std::string_view text);  // "" shows the usual prompt
  uikit::HoverTracker& hover_tracker() const { return *hover_tracker_; }

  bool AsksBeforeRestoring() const { return ask_restore_; }  // the writer windows of the last session
  static bool IsDuvarivOnline();

  // ---- The one find or replace dialog. Its messages go to the view that it was opened for, or to a later target.
  void OpenFind(CWnd& view);  // one that is open gets the focus
  void OpenReplace(CWnd& view);
  void CloseFind();
  FindReplaceDialog* find_dialog() const;  // null while none is open
  void SetFindTarget(HWND view) { find_target_ = view; }
  HWND find_target() const { return find_target_; }

  // ---- The one spelling dialog. SpellCheckMessage goes to the target; the dialog is destroyed when the program ends.
  void SetSpellDialog(HWND dialog, HWND target);
  void SetSpellTarget(HWND target) { spell_target_ = target; }
  void CloseSpellDialog();

  // ---- Changes in the files. They are collected, and shown between two messages.
  void QueueMailNotice(std::uint32_t box = 0);    // 0: any box, the out tray and the waste basket
  void QueueNewsNotice(std::uint32_t group = 0);  // 0: any group
  void ApplyNotices();
  const OnlineState& online_state() const { return online_; }

  // ---- Start and end
  void RestorePlacement();
  void AnnounceStart();
  // Acts on "mailto:ann@example.com" and the like. False for a text that is no command.
  bool RunCommand(std::string_view text);
  enum class Closing { kAsked, kForced };
  [[nodiscard]] bool QueryClose(Closing closing);

  const MessageMap& Messages() override;
  std::string GetMessageString(unsigned command) const override;
  bool PreTranslateMessage(const MSG& message) override;

 private:
  int OnCreate(CREATESTRUCT& window);
  void OnClose();
  void OnDestroy();
  bool OnQueryEndSession();
  LRESULT OnEndSession(WPARAM ending, LPARAM);
  void OnTimer(UINT id);
  void OnSize(UINT kind, int cx, int cy);
  void OnInitMenuPopup(HMENU popup, UINT position, bool system);
  void OnWindowPosChanging(WINDOWPOS& place);
  void OnCancelMode();
  void OnSysColorChange();
  void OnHelp();
  LRESULT OnRenderFormat(WPARAM format, LPARAM);
  void OnRenderAllFormats();
  void OnDestroyClipboard();
  LRESULT OnBusy(WPARAM busy, LPARAM);
  LRESULT OnLowMemory(WPARAM, LPARAM);
  LRESULT OnFindReplace(WPARAM wparam, LPARAM lparam);
  LRESULT OnSpellCheck(WPARAM wparam, LPARAM lparam);
  bool TidyMail();
  void SavePlacement();
  void CloseDocuments();
  void OpenFindDialog(CWnd& view, bool replace);

  // frame_off_notices.cpp
  LRESULT OnInterApp(WPARAM notice, LPARAM datum);
  LRESULT OnKicker(WPARAM number, LPARAM);
  LRESULT OnSecondStart(WPARAM, LPARAM);
  HWND OpenFromIcon();
  HWND OpenForCommand();
  void StartPolling();
  void ApplyMailNotices();
  void ApplyNewsNotices(const NoticeQueue& groups);
  void OnMinimized();
  void OnRestored();

  // frame_off_drag.cpp
  LRESULT OnDropFiles(WPARAM files, LPARAM);
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);
  void OnMouseMove(UINT keys, POINT at);
  void OnLButtonUp(UINT keys, POINT at);
  void OnRButtonDown(UINT keys, POINT at);

  // frame_off_commands.cpp
  void OnMouseOptions();
  void OnInsertFile();
  void OnNewMail();
  void OnImportMail();
  void OnImportNews();
  void OnImportAddresses();
  void OnConfigure(UINT id);
  void OnUpdateConfigure(CCmdUI& ui);
  void OnUpdateImportNews(CCmdUI& ui);
  void OnAddressBook();
  void OnToggleInlinePictures();
  void OnUpdateInlinePictures(CCmdUI& ui);
  void OnUpdateOvertype(CCmdUI& ui);

  std::unique_ptr<uikit::ButtonBar> buttons_;
  CStatusBar status_bar_;
  std::unique_ptr<uikit::HoverTracker> hover_tracker_;
  HMENU menu_bar_ = nullptr;  // of the active document window
  WindowKind menu_kind_ = kMainWindow;

  std::unique_ptr<EditorShell> editor_shell_;
  std::unique_ptr<FindReplaceDialog> find_dialog_;
  HWND find_target_ = 0, spell_dialog_ = 0, spell_target_ = 0;

  OnlineState online_;
  NoticeQueue mail_queue_, news_queue_;
  core::TickTimer memory_check_, close_retry_, news_check_, mail_refresh_;
  NewMailIcon mail_icon_{*this};
  std::unique_ptr<BoxPoll> box_poll_;
  std::unique_ptr<AutoSave> auto_save_;
  std::vector<std::string> waiting_commands_;  // of other programs

  bool minimized_ = false, ask_restore_ = false;
};

}  // namespace mailapp
