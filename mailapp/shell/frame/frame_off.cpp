/*
 * Runs the main window from its creation to the end of the session, and passes on what arrives
 * there for others. OnCreate makes the bars and timers, RestorePlacement and AnnounceStart
 * complete the start, and QueryClose does the work of ending before OnDestroy takes the documents
 * down. In between, messages of the find and spelling dialogs come to this window and are sent to
 * the text noted as their target. The menu and button bars change with the kind of the active
 * document window, and clipboard requests are answered here for the whole program.
 */
#include "mailapp/shell/frame/frame_off.h"

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/editor/model/clipboard_source.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/app/command_line.h"
#include "mailapp/shell/frame/desk_client.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_editor_shell.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/placement_text.h"
#include "mailapp/shell/frame/strings.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/shell/menus/button_bars.h"
#include "mailapp/shell/menus/key_tables.h"
#include "mailapp/shell/menus/menus.h"
#include "mailapp/shell/menus/strings.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/boxes/box_poll.h"
#include "mailapp/windows/writers/open_writer.h"
#include "mailapp/windows/writers/unsent_edits.h"
#include "message/body/part_data.h"
#include "platform/frame/preview_view.h"
#include "platform/frame/strings.h"
#include "platform/window/drop_files.h"
#include "store/delivery/mail_intake.h"
#include "uikit/bars/button_bar.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/dialogs/open_dialogs.h"
#include "uikit/lists/hover_tracker.h"
#include "uikit/sign_on/handed_command.h"

namespace mailapp {
namespace {

// The tick drives the timers of core, which run only as often as this one comes, twice a second.
constexpr unsigned kTickTimer = 1, kTickMilliseconds = 500;
constexpr char kMain[] = "MAIN", kPositionKey[] = "Position", kMaximizeKey[] = "Maximize",
               kNoInlineKey[] = "AutoInlineDisabled", kSingleClickKey[] = "SingleClick",
               kSingleClickColorsKey[] = "SingleClickColors";

// For the first session: most of the screen, in its middle.
RECT UsualPlace() {
  constexpr int kWidest = 1100, kHighest = 780;
  const RECT screen = GetWorkArea();
  // On a work area of 1920 by 1040, nine tenths are 1728 by 936, which the limits cut to 1100 by
  // 780. The window then stands 410 from the left and 130 from the top.
  const int width = std::min(Width(screen) * 9 / 10, kWidest), height = std::min(Height(screen) * 9 / 10, kHighest);
  const int left = screen.left + (Width(screen) - width) / 2, top = screen.top + (Height(screen) - height) / 2;
  return {left, top, left + width, top + height};
}

// The desktop would shrink a larger window only after the desk's own windows have found their places in it.
bool FitsScreen(const RECT& place) {
  const RECT screen = MonitorFromRect(place).work;
  // A place that is partly off the screen is accepted; one that doesn't touch it, or is wider or
  // higher than it, is not.
  return !IsRectEmpty(IntersectRect(place, screen)) && Width(place) <= Width(screen) && Height(place) <= Height(screen);
}

// On a low screen the largest windows of the desk need all of it.
bool UsuallyFillsScreen() {
  constexpr int kLowScreen = 600;
  return Height(GetWorkArea()) < kLowScreen;
}

// The user sees what happens to the text.
LRESULT SendToText(HWND view, UINT message, WPARAM wparam, LPARAM lparam) {
  const CWnd* target = CWnd::FromHandle(view);
  if (!target) return 0;
  if (const CFrameWnd* frame = target->GetParentFrame()) BringWindowToTop(*frame);
  return target->SendMessage(message, wparam, lparam);
}

}  // namespace

// The common dialogs register this same name, and Windows gives the same number to each who
// registers it. The number holds for the session, so it is asked for once.
UINT FindReplaceMessage() {
  static const UINT message = RegisterWindowMessage("commdlg_FindReplace");
  return message;
}

UINT SpellCheckMessage() {
  static const UINT message = RegisterWindowMessage("LarkmoorSpellCheck");
  return message;
}

FrameOff::FrameOff()
    : XMDIFrameWnd(std::make_unique<DeskClient>()),
      buttons_(std::make_unique<uikit::ButtonBar>()),
      editor_shell_(std::make_unique<FrameEditorShell>(*this)),
      box_poll_(std::make_unique<BoxPoll>()) {
  m_pAccelTable = KeyTable(kMainWindow);
  if (const auto menu = uikit::BuildMenuFromStrings(MenuBars(), kMainWindow)) m_hMenuDefault = menu->bar;
}

// While the default menu is shown menu_bar_ is null, so the two handles never name the same menu
// and none is destroyed twice.
FrameOff::~FrameOff() {
  if (menu_bar_) DestroyMenu(menu_bar_);
  if (m_hMenuDefault) DestroyMenu(m_hMenuDefault);
}

const MessageMap& FrameOff::Messages() {
  static const MessageMap map{
      XMDIFrameWnd::Messages(),
      {
          On(WM_CREATE, &FrameOff::OnCreate),
          On(WM_CLOSE, &FrameOff::OnClose),
          On(WM_DESTROY, &FrameOff::OnDestroy),
          On(WM_QUERYENDSESSION, &FrameOff::OnQueryEndSession),
          On(WM_ENDSESSION, &FrameOff::OnEndSession),
          On(WM_TIMER, &FrameOff::OnTimer),
          On(WM_SIZE, &FrameOff::OnSize),
          On(WM_INITMENUPOPUP, &FrameOff::OnInitMenuPopup),
          On(WM_WINDOWPOSCHANGING, &FrameOff::OnWindowPosChanging),
          On(WM_CANCELMODE, &FrameOff::OnCancelMode),
          On(WM_SYSCOLORCHANGE, &FrameOff::OnSysColorChange),
          On(WM_COMMANDHELP, &FrameOff::OnHelp),
          On(WM_RENDERFORMAT, &FrameOff::OnRenderFormat),
          On(WM_RENDERALLFORMATS, &FrameOff::OnRenderAllFormats),
          On(WM_DESTROYCLIPBOARD, &FrameOff::OnDestroyClipboard),
          On(WM_DROPFILES, &FrameOff::OnDropFiles),
          On(WM_MOUSEMOVE, &FrameOff::OnMouseMove),
          On(WM_LBUTTONUP, &FrameOff::OnLButtonUp),
          On(WM_RBUTTONDOWN, &FrameOff::OnRButtonDown),
          On(wm::kWindowBusy, &FrameOff::OnBusy),
          On(wm::kLowMemory, &FrameOff::OnLowMemory),
          OnRegistered(DragDropMessage(), &FrameOff::OnDragDrop),
          OnRegistered(FindReplaceMessage(), &FrameOff::OnFindReplace),
          OnRegistered(SpellCheckMessage(), &FrameOff::OnSpellCheck),
          OnRegistered(RegisterWindowMessage(core::kInterAppMessage), &FrameOff::OnInterApp),
          OnRegistered(uikit::KickerMessage(), &FrameOff::OnKicker),
          OnRegistered(FocusMessage(), &FrameOff::OnSecondStart),
          OnCommand(command::kMouseOptions, &FrameOff::OnMouseOptions),
          OnCommand(command::kInsertFile, &FrameOff::OnInsertFile),
          OnCommand(command::kStartNewEmail, &FrameOff::OnNewMail),
          OnCommand(command::kImportMail, &FrameOff::OnImportMail),
          OnCommand(command::kImportNews, &FrameOff::OnImportNews),
          OnUpdate(command::kImportNews, &FrameOff::OnUpdateImportNews),
          OnCommand(command::kImportAddresses, &FrameOff::OnImportAddresses),
          OnCommand(command::kConfigureTags, &FrameOff::OnConfigure),
          OnCommandRange(command::kConfigureUsers, command::kConfigureBrowsing, &FrameOff::OnConfigure),
          OnUpdateRange(command::kConfigureUsers, command::kConfigureBrowsing, &FrameOff::OnUpdateConfigure),
          OnCommand(command::kAddressBook, &FrameOff::OnAddressBook),
          OnCommand(command::kNeverInlineImages, &FrameOff::OnToggleInlinePictures),
          OnUpdate(command::kNeverInlineImages, &FrameOff::OnUpdateInlinePictures),
          OnUpdate(ID_INDICATOR_OVR, &FrameOff::OnUpdateOvertype),
      }};
  return map;
}

// The constructor hands a DeskClient to the base class, which is what this cast relies on.
DeskClient& FrameOff::desk() const { return static_cast<DeskClient&>(GetClient()); }

// ---- Starting

int FrameOff::OnCreate(CREATESTRUCT& window) {
  // A result of -1 makes Windows give up the creation. Everything below needs the window's handle,
  // and so can't be done in the constructor.
  if (XMDIFrameWnd::OnCreate(window) == -1 || !buttons_->Create(*this, ButtonRows()) || !status_bar_.Create(m_hWnd))
    return -1;
  // The first pane has no indicator and takes the text of SetStatusText, which writes to pane 0.
  // The others show the state of keys.
  constexpr unsigned kPanes[] = {0, ID_INDICATOR_OVR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL};
  status_bar_.SetIndicators(kPanes);
  SetStatusText({});
  ShowButtonBar(kMailBoxWindow);
  hover_tracker_ = std::make_unique<uikit::HoverTracker>(m_hWnd);
  SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(kMainWindow)));
  SetTimer(kTickTimer, kTickMilliseconds);
  // From now on Windows sends requests for copied data to this window; see OnRenderFormat.
  SetClipboardWindow(m_hWnd);
  return 0;
}

void FrameOff::RestorePlacement() {
  const core::ProfileFile& settings = GetApp().settings();
  WINDOWPLACEMENT placement;
  const std::optional<RECT> stored = ParsePosition(settings.GetString(kMain, {}, kPositionKey));
  placement.rcNormalPosition = stored && FitsScreen(*stored) ? *stored : UsualPlace();
  // A stored choice wins. Without one, the window is maximized only if no position is stored
  // either and the screen is low: a work area 560 high fills up in the first session, but not once
  // a position has been saved.
  const bool maximized = settings.GetBool(kMain, {}, kMaximizeKey, !stored && UsuallyFillsScreen());
  placement.showCmd = maximized ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
  SetWindowPlacement(placement);

  uikit::mouse_options = {settings.GetBool(kMain, {}, kSingleClickKey, false),
                          settings.GetBool(kMain, {}, kSingleClickColorsKey, false)};
  ask_restore_ = settings.GetBool(kMain, {}, "AskRestore", false);
  // The setting says that pictures are off, the variable that they are on, so it is turned round
  // here and again in SavePlacement.
  GetDisplayEnvironment().shows_pictures = !settings.GetBool(kMain, {}, kNoInlineKey, false);
}

void FrameOff::AnnounceStart() {
  DragAcceptFiles(m_hWnd, true);
  // Each document window now takes its present state as the one to compare with, so that restoring
  // it from an icon is noticed from here on.
  SendMessageToDescendants(wm::kStarted);
  hover_tracker_->Recheck();
  memory_check_.Start(1, [this] { uikit::CheckLowMemory(m_hWnd); });
  StartPolling();
  core::GetInterApp().Announce(m_hWnd);
}

// ---- Ending

void FrameOff::OnClose() {
  if (dynamic_cast<CPreviewView*>(GetActiveView())) return XMDIFrameWnd::OnClose();
  if (GetApp().IsStarting()) return;
  if (GetApp().IsClosing() && !IsWindowEnabled()) return;  // Once the dialogs have closed, the program's end closes it.
  // If the program is already closing, as after OnEndSession, the questions have been dealt with
  // and the window goes at once.
  if (GetApp().IsClosing() || QueryClose(Closing::kAsked)) DestroyWindow();
}

// During a preview the end is refused with a message. Otherwise it is granted here without any
// saving, which follows in OnEndSession.
bool FrameOff::OnQueryEndSession() {
  if (!dynamic_cast<CPreviewView*>(GetActiveView())) return true;
  uikit::AlertWarnId(m_hWnd, text::kCannotEndSession, uikit::AlertRequest(text::kStillActive));
  return false;
}

// The session may end at any moment after this, so everything is put on disk at once. The window closes when the
// dialogs that are still open have unwound.
LRESULT FrameOff::OnEndSession(WPARAM ending, LPARAM) {
  if (ending && GetApp().IsRunning() && QueryClose(Closing::kForced)) PostMessage(WM_CLOSE);
  return 0;
}

// Returns true when the window may go. When asked, it stops at an open dialog, at the user's
// cancelling or at a writer that can't be stored. When forced, it goes on past all of these and
// leaves out TidyMail, which could ask something.
bool FrameOff::QueryClose(Closing closing) {
  const bool forced = closing == Closing::kForced;
  CloseFind();
  CloseSpellDialog();
  const bool no_dialogs = uikit::CloseAllDialogs() && IsWindowEnabled();
  if (!no_dialogs && !forced) {
    // The open dialogs need their own message loops to return before they are gone, so the attempt
    // ends here and WM_CLOSE is posted a little later to begin again. Stopping the timer first
    // makes it a single retry; if a dialog is still there then, the next attempt starts another.
    close_retry_.Start(1, [this] {
      close_retry_.Stop();
      PostMessage(WM_CLOSE);
    });
    return false;
  }
  SetSearchOwner(nullptr);
  // This comes before the writers are stored and closed, so that cancelling here leaves them as
  // they were.
  if (!forced && !TidyMail()) return false;
  const bool stored = StoreWriters();
  if (!stored && !forced) return false;
  // A dialog may have been opened by a writer, which goes on when the dialog has closed.
  if (stored && no_dialogs) CloseStoredWriters();

  // The order matters from here on: the main window and then its descendants put their places into
  // the settings while all windows still exist, and Save writes them together afterwards. A place
  // noted after Save would be missing on disk.
  SavePlacement();
  GetApp().SetClosing();
  SendMessageToDescendants(wm::kSavePlacement);
  GetApp().settings().Save();
  core::GetInterApp().Withdraw();
  return true;
}

// Returns false when the user cancels. A failure has been reported, and is no reason to keep the program running.
bool FrameOff::TidyMail() {
  const auto emptied = GetApp().mail().EmptyWasteBasket(GetApp().seat());
  // Told even if the user cancelled, as some messages may have been deleted before that.
  if (emptied && emptied->deleted) NotifyItemsChanged({}, kWasteChanged | kMessageLeft);
  if (emptied && emptied->cancelled) return false;
  const store::Installation& installation = GetApp().installation();
  const auto join = [&](std::uint32_t set) { static_cast<void>(store::MailIntake(installation).JoinFragments(set)); };
  static_cast<void>(installation.mail->ProcessOutTray(true, join));
  return true;
}

void FrameOff::SavePlacement() {
  core::ProfileFile& settings = GetApp().settings();
  WINDOWPLACEMENT placement;
  GetWindowPlacement(&placement);
  bool child_maximized = false;
  // The main window's own state says nothing about its children; this asks whether the active
  // document window is maximized.
  MDIGetActive(&child_maximized);
  // The normal rectangle is stored even if the window is maximized or an icon now, so that it has
  // a place to be restored to.
  settings.SetString(kMain, {}, kPositionKey, FormatPosition(placement.rcNormalPosition));
  // An icon isn't zoomed, even if it would open maximized; for that case the flag has to be asked.
  settings.SetBool(kMain, {}, kMaximizeKey, IsZoomed() || (IsIconic() && placement.flags & WPF_RESTORETOMAXIMIZED));
  settings.SetBool(kMain, {}, "ChildMax", child_maximized);
  settings.SetBool(kMain, {}, kNoInlineKey, !GetDisplayEnvironment().shows_pictures);
  settings.SetBool(kMain, {}, kSingleClickKey, uikit::mouse_options.single_click);
  settings.SetBool(kMain, {}, kSingleClickColorsKey, uikit::mouse_options.system_colors);
}

void FrameOff::OnDestroy() {
  // The window can be destroyed without QueryClose. The mark keeps the document windows from
  // passing on their maximized state or changing menus while they go.
  GetApp().SetClosing();
  KillTimer(kTickTimer);
  hover_tracker_->Stop();
  EndCurrentDrag();
  CloseFind();
  RenderAllClipboardFormats();  // while what was copied is still there
  ReleaseClipboardSource();
  // The documents close while this window still exists, since their frames are its children and
  // use its bars.
  CloseDocuments();
  uikit::SetDefaultAlertOwner(0);
  XMDIFrameWnd::OnDestroy();
}

// Readers and writers go before the places that they came from, and the default mail box, which all rely on, last.
void FrameOff::CloseDocuments() {
  AppOff& app = GetApp();
  // A copy, because closing a document changes the program's list. Closing one may close others
  // too, hence the question below whether each is still open.
  std::vector<DocOff*> documents = app.Documents();
  // Sorts by rank, keeping the order within each: default box, reader, stand becomes reader,
  // stand, default box. The default box is tested first, so that it gets the last rank even if it
  // is a stand as well.
  std::ranges::stable_sort(documents, {}, [&](DocOff* document) {
    return document == app.default_box() ? 2 : dynamic_cast<DocStand*>(document) ? 1 : 0;
  });
  for (DocOff* document : documents)
    if (app.IsOpen(document)) document->OnCloseDocument();
}

// ---- Bars and menus

void FrameOff::ShowButtonBar(WindowKind kind) {
  const unsigned row = kind == kMainWindow ? 0 : unsigned{ButtonRowOf(kind)};
  // Activating the row that is already shown would do its work for nothing, as this is called at
  // each change of window.
  if (row != buttons_->shown()) buttons_->Activate(row);
}

void FrameOff::ShowMenuBar(WindowKind kind) {
  if (kind == menu_kind_) return;
  // A menu that can't be built gives way to the default one. menu_kind_ is still set to the wanted
  // kind, so it isn't tried again until the kind changes.
  const auto built = kind == kMainWindow ? std::nullopt : uikit::BuildMenuFromStrings(MenuBars(), kind);
  const HMENU bar = built ? built->bar : m_hMenuDefault;
  MDISetMenu(bar, GetWindowMenuPopup(bar));
  // The former menu may be destroyed only now that another has replaced it in the window.
  // menu_bar_ holds just the menus built here, so the default menu survives for the next time.
  if (const HMENU former = std::exchange(menu_bar_, built ? bar : nullptr)) DestroyMenu(former);
  menu_kind_ = kind;
}

void FrameOff::OnInitMenuPopup(HMENU popup, UINT, bool system) {
  const HMENU bar = GetMenu(m_hWnd);
  // Only a popup that hangs directly on the bar is prepared; its position tells which strings
  // belong to it. The window's system menu is left alone, and so are menus further down.
  for (int i = 0; !system && i < GetMenuItemCount(bar); i++) {
    if (GetSubMenu(bar, i) != popup) continue;
    uikit::RestorePopupItem(MenuBars(), popup, unsigned(i));
    HideKeysOfOtherWindows(popup, menu_kind_);
  }
  XMDIFrameWnd::OnInitMenuPopup(popup, 0, system);
}

// The numbers of these two commands are those of other texts.
std::string FrameOff::GetMessageString(unsigned command) const {
  if (command == uikit::ID_LINE_UP_ICONS) return LoadString(text::kPromptLineUpIcons);
  if (command == uikit::ID_MINIMIZE_ALL) return LoadString(text::kPromptMinimizeAll);
  return XMDIFrameWnd::GetMessageString(command);
}

void FrameOff::SetStatusText(std::string_view text) {
  const std::string shown = text.empty() ? LoadString(text::kIdlePrompt) : std::string(text);
  // The pane is written only when its text changes, which spares it the repainting.
  if (status_bar_.GetPaneText(0) != shown) status_bar_.SetPaneText(0, shown);
}

// ---- The dialogs that stay open beside a text

void FrameOff::OpenFind(CWnd& view) { OpenFindDialog(view, false); }
void FrameOff::OpenReplace(CWnd& view) { OpenFindDialog(view, true); }

void FrameOff::OpenFindDialog(CWnd& view, bool replace) {
  find_target_ = view;
  // A replace dialog also serves for finding, so it is just brought forward. A find dialog lacks
  // the REPLACE_TEXT field, and has to make room when replacing is wanted.
  if (const FindReplaceDialog* open = find_dialog()) {
    const bool can_replace = ::GetDlgItem(open->window(), REPLACE_TEXT);
    if (can_replace || !replace) return static_cast<void>(SetActiveWindow(open->window()));
  }
  CloseFind();
  find_dialog_ = std::make_unique<FindReplaceDialog>(view);
  const bool made = replace ? find_dialog_->CreateReplace(m_hWnd) : find_dialog_->CreateFind(m_hWnd);
  // If the dialog couldn't be made, no text stays behind as its target.
  find_target_ = made ? view.m_hWnd : 0;
}

// Takes down the window alone. The object stays until OpenFindDialog makes the next one, and
// find_dialog() hides it once its window is 0.
void FrameOff::CloseFind() {
  if (const FindReplaceDialog* open = find_dialog()) ::DestroyWindow(open->window());
}

FindReplaceDialog* FrameOff::find_dialog() const {
  return find_dialog_ && find_dialog_->window() ? find_dialog_.get() : nullptr;
}

// The message carries a pointer, and any program could post it.
LRESULT FrameOff::OnFindReplace(WPARAM wparam, LPARAM lparam) {
  // The pointer is compared with the address of the frame's own request and never followed. Any
  // other value is ignored, also when no dialog has been opened so far.
  if (!find_dialog_ || lparam != LPARAM(&find_dialog_->request())) return 0;
  // A dialog that closes leaves everything where it is.
  if (find_dialog_->request().Flags & FR_DIALOGTERM)
    return ::SendMessage(find_target_, FindReplaceMessage(), wparam, lparam);
  // The text in front is meant also if it hasn't had the keyboard yet, which may be in its header.
  if (const auto* front = dynamic_cast<FrameKid*>(MDIGetActive()); front && front->document() && !front->IsMinimized())
    for (const CView* view : front->document()->GetViews())
      if (dynamic_cast<const EView*>(view)) find_target_ = *view;
  return SendToText(find_target_, FindReplaceMessage(), wparam, lparam);
}

void FrameOff::SetSpellDialog(HWND dialog, HWND target) {
  spell_dialog_ = dialog;
  spell_target_ = target;
}

void FrameOff::CloseSpellDialog() {
  // The handle is cleared before the window is destroyed, so that a call arriving meanwhile finds
  // nothing left to close. The dialog may also have gone by itself, which IsWindow tells.
  if (const HWND dialog = std::exchange(spell_dialog_, 0); IsWindow(dialog)) ::DestroyWindow(dialog);
  spell_target_ = 0;
}

LRESULT FrameOff::OnSpellCheck(WPARAM wparam, LPARAM lparam) {
  return SendToText(spell_target_, SpellCheckMessage(), wparam, lparam);
}

// ---- Other messages

void FrameOff::OnTimer(UINT) {
  // During the start and the end the ticks pass unused, as the timers may touch things that aren't
  // there yet or any more.
  if (GetApp().IsRunning()) core::RunTickTimers();
}

void FrameOff::OnSize(UINT kind, int cx, int cy) {
  XMDIFrameWnd::OnSize(kind, cx, cy);
  // Only a change to or from the icon counts. Going from normal to maximized leaves both values
  // false and ends on the next line.
  const bool was_minimized = std::exchange(minimized_, kind == SIZE_MINIMIZED);
  if (was_minimized == minimized_ || !GetApp().IsRunning()) return;
  if (minimized_)
    OnMinimized();
  else
    OnRestored();
}

void FrameOff::OnWindowPosChanging(WINDOWPOS& place) {
  SendMessageToDescendants(wm::kCloseDropDowns);
  XMDIFrameWnd::OnWindowPosChanging(place);
}

// Comes before a dialog disables the window, which takes the focus away.
void FrameOff::OnCancelMode() {
  Default();
  // The view is told that it is inactive while it still has the focus, so it can note what it
  // needs.
  if (CView* view = GetActiveFrame()->GetActiveView()) view->OnActivateFrame(WA_INACTIVE, this);
}

void FrameOff::OnSysColorChange() {
  // Windows sends this message to top-level windows alone, so the controls inside have to get it
  // from here.
  SendMessageToDescendants(WM_SYSCOLORCHANGE);
  RedrawWindow(m_hWnd, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
}

void FrameOff::OnHelp() { GetApp().OnCmdMsg({.id = ID_HELP_INDEX}); }

LRESULT FrameOff::OnLowMemory(WPARAM, LPARAM) {
  message::PartData::TrimAll();
  return 0;
}

LRESULT FrameOff::OnBusy(WPARAM busy, LPARAM) {
  GetApp().BlockInput(busy);
  return 0;
}

// Copied data is delivered on demand: Windows names the one format that somebody is pasting, and
// it is made at this moment.
LRESULT FrameOff::OnRenderFormat(WPARAM format, LPARAM) {
  RenderClipboard(UINT(format));
  return 0;
}

// Comes when the clipboard's owner is about to go. All formats are then made at once, since later
// nobody could answer for them.
void FrameOff::OnRenderAllFormats() { RenderAllClipboardFormats(); }
// The clipboard has been emptied, so what was kept for later requests is no longer needed.
void FrameOff::OnDestroyClipboard() { ReleaseClipboardSource(); }

}  // namespace mailapp
