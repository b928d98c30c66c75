// The main window's start, its size, and its own controls.
#include "games/app/background_dlg.h"

#include <ranges>

#include "core/base/text.h"
#include "games/app/client_app.h"
#include "games/app/main_frame.h"
#include "games/app/pictures.h"
#include "games/app/session/connection_setup.h"
#include "games/app/windows.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/app.h"
#include "outside/languages/english/client.h"
#include "outside/skin/drawing.h"

namespace games {
namespace {

// Arrange compares the whole monitor with this exact size. A 640 by 480 screen counts as small,
// and a screen of any other size counts as high resolution.
constexpr SIZE kSmallestScreen{640, 480};
constexpr SIZE kNormalSize{650, 485};  // without the title band
constexpr SIZE kGameSize{100, 105};
constexpr SIZE kBandButton{13, 13};
// Arrange stores this bit for the normal size and 0 for the maximised one. OnInitDialog tests only
// the bit.
constexpr DWORD kStoredNormalSize = 0x80000000;
constexpr unsigned kLineTimer = 1, kLineMilliseconds = 500;

}  // namespace

CBackgroundDlg::CBackgroundDlg(CClientApp& app) : CTSDialog(nullptr, kNotCentredStyle | kKeptStyle), client_(app) {}

CBackgroundDlg::~CBackgroundDlg() {
  // The window has to go while this object is still a CBackgroundDlg. WM_DESTROY then finds this
  // class's map and OnDestroy, with the members still alive. In the base destructor the virtual
  // Messages would give only the base's map.
  if (m_hWnd) DestroyWindow();
}

const MessageMap& CBackgroundDlg::Messages() {
  using Self = CBackgroundDlg;
  // Built once, at the first call, on top of the base's map. The range from 1089 to 1091 takes in
  // the news, help and competitions buttons. The offers button is 1094, behind the Quit button's
  // 1092, so it needs an entry of its own.
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kShowDialogMessage, &Self::OnShowDialog),
                                  On(kUpdateAccessMessage, &Self::OnUpdateAccess),
                                  On(kLayoutMessage, &Self::Arrange),
                                  On(kEnableQuitMessage, &Self::OnEnableQuit),
                                  On(kStatusMessage, &Self::OnStatus),
                                  On(kQuitMessage, &Self::OnQuit),
                                  On(kPagerMessage, &Self::OnPagerMessage),
                                  On(kRegisterGamesRequest, &Self::RegisterGames),
                                  OnRegistered(ModuleVersionsMessage(), &Self::OnModuleVersions),
                                  On(WM_TIMER, &Self::OnTimer),
                                  On(WM_SIZE, &Self::PlaceControls),
                                  On(WM_NCHITTEST, &Self::OnNcHitTest),
                                  On(WM_NCLBUTTONDBLCLK, &Self::ToggleSize),
                                  On(WM_LBUTTONDBLCLK, &Self::OnLButtonDblClk),
                                  On(WM_SETFOCUS, &Self::OnSetFocus),
                                  On(WM_MOUSEACTIVATE, &Self::OnMouseActivate),
                                  On(WM_CLOSE, &Self::OnClose),
                                  On(WM_DESTROY, &Self::OnDestroy),
                                  OnCommandRange(kNewsButton, kCompetitionsButton, &Self::OnPageButton),
                                  OnCommand(kOffersButton, &Self::OnPageButton),
                                  OnCommand(kQuitButton, &Self::OnQuitButton),
                                  OnCommand(kMaximiseButton, &Self::ToggleSize),
                                  OnCommand(kMinimiseButton, &Self::OnMinimise),
                                  OnCommand(kCancelGameButton, &Self::CancelGame),
                                  OnControl(kToolbar, CTSToolbar::kSetup, &Self::OnSetup),
                                  OnControl(kToolbar, CTSToolbar::kClubs, &Self::OnClubs),
                                  OnControl(kToolbar, CTSToolbar::kFriends, &Self::OnFriends),
                                  OnControl(kToolbar, CTSToolbar::kAbout, &Self::OnAbout),
                                  OnControl(kToolbar, CTSToolbar::kMail, &Self::OnMail),
                                  OnControl(kToolbar, CTSToolbar::kWhatsOn, &Self::OnWhatsOn),
                                  OnControl(kToolbar, CTSToolbar::kPager, &Self::OnPager),
                              }};
  return map;
}

// ---- Starting and ending

// PlaceControls gives the places.
skin::Form CBackgroundDlg::Layout() {
  using namespace skin;
  // The real places depend on the screen, the band and the client area, which change while the
  // window lives, so each control starts at 0, 0.
  const auto loose = [](Item item) { return std::move(item).At(0, 0); };
  return PlainWindow(kNormalSize, {
                                      loose(Put(toolbar_, kToolbar)),
                                      loose(Put(offers_button_, kOffersButton).Tip(text::kOffersTip)),
                                      loose(Put(news_button_, kNewsButton).Tip(text::kNewsTip)),
                                      loose(Put(competitions_button_, kCompetitionsButton).Tip(text::kCompetitionsTip)),
                                      loose(Put(help_button_, kHelpButton).Tip(text::kHelpTip)),
                                      loose(Put(quit_button_, kQuitButton).Tip(text::kQuitTip)),
                                      loose(Put(minimise_, kMinimiseButton).Size(kBandButton)),
                                      loose(Put(maximise_, kMaximiseButton).Size(kBandButton)),
                                      loose(Put(cancel_game_, kCancelGameButton, text::kCancel).Hidden()),
                                      loose(Put(status_, kStatusControl)),
                                  });
}

bool CBackgroundDlg::OnInitDialog() {
  InitDialog();
  for (skin::Pressable* button : std::initializer_list<skin::Pressable*>{
           &offers_button_, &news_button_, &competitions_button_, &help_button_, &quit_button_, &minimise_, &maximise_})
    button->LeaveKeyboard();
  SetClassIcon(m_hWnd, LoadIcon(picture::kTessarilIcon));
  SetWindowText(LoadLangString(text::kClientTitle));
  // Until this is set PaintBackground draws nothing, so a paint message that arrives during the
  // steps above does no harm to the unfinished window.
  state().skin_ready = true;
  // These four must exist before a panel is shown, since Activate asks news_ without a test for
  // null. They also come before Arrange, which centres the dialogs inside this window.
  Made(progress_);
  Made(pager_);
  Made(news_);
  Made(board_);
  // Has to be read before Arrange, which writes settings().window anew from the window state.
  // Without the option the state stays as it was.
  if (settings().HasOption(kOptionRememberSize))
    state().window_state = settings().window & kStoredNormalSize ? WindowState::kNormal : WindowState::kMaximised;
  Arrange();
  UpdateAccess();
  UpdateQuotaDisplay();
  SetTimer(kLineTimer, kLineMilliseconds);
  return true;
}

// No lobby window polls while a message box, the terms or the first news are on view.
void CBackgroundDlg::OnTimer(UINT) {
  if (state().IsOnline()) api()->ServeLine();
}

bool CBackgroundDlg::Start() {
  // Creating the window comes first, because the first panel is opened inside it. The games and
  // channels are loaded next, since ShowFirstPanel decides by the number of selected games and
  // PreselectUser by the list of channels.
  if (!Create()) return false;
  client_.LoadGamesAndChannels();
  ShowFirstPanel();
  return true;
}

void CBackgroundDlg::ShowFirstPanel() {
  // A modem is missing only if the protocol text contains the serial protocol and no model has
  // been chosen. If the games are missing too, the modem page is the one that opens.
  const bool needs_modem =
      settings().protocol.find(kSerialProtocol) != std::string::npos && settings().modem.model.empty();
  if (needs_modem || settings().games.GetSelectionCount() == 0) {
    state().setup_first = true;
    OpenSetupHub(needs_modem ? kIdModemSetup : kIdGamesSetup);
  } else if (!PreselectUser(client_.ArgumentAfter("/u"), client_.ArgumentAfter("/c"))) {
    ShowUserSelection();
    // Open leaves main_panel_ null if the panel's window couldn't be made.
    if (main_panel_) main_panel_->PostMessage(CUserSetupDlg::kOfferCardMessage);
  }
}

// Takes the place of the first panels by posting the report that they would send when closed. "/u
// player1" alone sets the nickname PLAYER1 and goes on as if the user selection had been
// confirmed; with a usable "/c" as well, it goes straight on to connecting. If the connection
// can't be chosen, the player sees why, and continues from the user selection's report. False
// means that nothing was posted, and the caller shows the user selection instead.
bool CBackgroundDlg::PreselectUser(const std::string& user, const std::string& channel) {
  if (user.empty() || settings().channels.empty()) return false;
  state().nickname = core::ToUpper(user);
  state().new_user = false;
  if (!channel.empty()) {
    settings().channel = channel;
    const std::string failure = ChooseConnection(app());
    if (failure.empty()) return PostMessage(kQuitMessage, kIdChannelSetup, CChannelSetup::kConnect);
    ShowMessageBox(failure);
  }
  return PostMessage(kQuitMessage, kIdUserSetup, CUserSetupDlg::kContinue);
}

// The desktop's way of closing a window does what the Quit button does.
void CBackgroundDlg::OnClose() {
  // While calls are outstanding the request is dropped, not kept for later. The default handling,
  // which would destroy the window at once, is not reached in either case.
  if (state().outstanding_calls == 0) OnQuitButton();
}

void CBackgroundDlg::OnDestroy() {
  // The main panel goes first, while the dialogs that it may work with still exist. It deletes
  // itself with its window, so it is destroyed through DestroyChild, whereas the others are owned
  // here and are reset. The base's part comes last, when no panel is left.
  DestroyChild(main_panel_);
  about_.reset();
  mail_.reset();
  context_help_.reset();
  channel_info_.reset();
  module_handler_.reset();
  pager_.reset();
  progress_.reset();
  board_.reset();
  news_.reset();
  CTSDialog::OnDestroy();
}

// ---- Size and places

void CBackgroundDlg::Arrange() {
  const Monitor monitor = MonitorFromWindow(m_hWnd);
  state().high_resolution = SIZE{Width(monitor.area), Height(monitor.area)} != kSmallestScreen;
  // The normal window, 650 wide and at least 485 high, doesn't fit on a 640 by 480 screen.
  if (!state().high_resolution) state().window_state = WindowState::kMaximised;
  const bool maximised = state().window_state == WindowState::kMaximised, in_game = Is(CTSSTATE_STATE::kInGame);
  maximise_.SetGraphics(maximised ? "Restore" : "Maximise");
  maximise_.SetVisible(state().high_resolution && !in_game);
  minimise_.SetVisible(settings().HasOption(kOptionMinimiseButton) && !in_game);
  cancel_game_.SetVisible(in_game);
  settings().window = maximised ? 0 : kStoredNormalSize;

  // The work area leaves the taskbar free. The small screen has no room to spare, so there the
  // window covers everything.
  const RECT screen = state().high_resolution ? monitor.work : monitor.area;
  const SIZE normal{kNormalSize.cx, kNormalSize.cy + state().band_height};
  // The place is noted only while the window has exactly the normal size. With a band of 20 that
  // is 650 by 505. The game's 100 by 105 window and a maximised one therefore don't overwrite it,
  // and the window returns to where it was. Without a noted place it is centred.
  if (const RECT now = GetWindowRect(); SIZE{Width(now), Height(now)} == normal) normal_place_ = now;
  if (in_game)
    MoveWindow({screen.left, screen.top, screen.left + kGameSize.cx, screen.top + kGameSize.cy});
  else
    MoveWindow(maximised ? screen : normal_place_.value_or(skin::Centred(screen, normal)));
  // WM_SIZE also leads here, but it isn't sent when the size stays the same, and the controls
  // still have to follow a change of game state or band.
  PlaceControls();
  if (in_game) SetFocus();
}

void CBackgroundDlg::PlaceControls() {
  using namespace skin;
  const auto place = [](Control& control, int x, int y) {
    control.SetWindowPos(0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
  };
  const RECT client = GetClientRect();
  // On the small screen the window has neither frame nor band, so the controls go right up to its
  // edges.
  const int border = state().high_resolution ? kFrameBorder : 0,
            top = state().high_resolution ? state().band_height : 0;
  const int right = client.right - border, bottom = client.bottom - border, large = kLargeButton.cx;
  RedrawWindow(m_hWnd, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
  status_.SetVisible(!Is(CTSSTATE_STATE::kInGame));
  if (Is(CTSSTATE_STATE::kInGame)) {
    // The strip is two grid steps higher than the button, so centring leaves one step above it and
    // one below. The other controls keep their old places during a game, and are placed again by
    // the Arrange that follows it.
    const RECT button =
        Centred({0, bottom - kButtonHeight - 2 * kGrid, client.right, bottom}, {kButtonWidth, kButtonHeight});
    cancel_game_.MoveWindow(button);
    return;
  }
  place(offers_button_, border, bottom - large);
  place(news_button_, border + large, bottom - large);
  place(competitions_button_, border + 2 * large, bottom - large);
  place(help_button_, right - kFrameBorder - 2 * large, top);
  place(quit_button_, right - kFrameBorder - large, top);
  place(toolbar_, client.right - kFrameBorder - skin::kToolbar.cx, bottom - skin::kToolbar.cy);
  place(status_, border, top);
  constexpr int kBandButtonTop = 3, kBandButtonStep = 15;
  // With the right edge at 646, the maximise button starts at 633 and the minimise button at 618.
  // Each is 13 wide, which leaves 2 pixels between them.
  place(maximise_, right - kBandButton.cx, kBandButtonTop);
  place(minimise_, right - kBandButton.cx - kBandButtonStep, kBandButtonTop);
  // The controls are children of this window too, and FromHandle tells them from the dialogs,
  // which alone are centred.
  for (HWND child = GetWindow(GW_CHILD); child; child = ::GetWindow(child, GW_HWNDNEXT))
    if (CTSDialog* dialog = FromHandle<CTSDialog>(child)) dialog->CentreDialog();
}

void CBackgroundDlg::ToggleSize() {
  if (Is(CTSSTATE_STATE::kInGame)) return;
  WindowState& size = state().window_state;
  // On the smallest screen Arrange sets this back to maximised.
  size = size == WindowState::kMaximised ? WindowState::kNormal : WindowState::kMaximised;
  Arrange();
  FocusPanel();
}

// Whoever is typing in a window over this one stays there.
void CBackgroundDlg::FocusPanel() {
  // Giving this window the focus is enough, as OnSetFocus hands it on to the visible panel.
  if (!IsOpenOverThis(GetActiveWindow())) SetFocus();
}

bool CBackgroundDlg::IsOpenOverThis(HWND window) const {
  // A null window has no owner, so callers may pass on the result of GetActiveWindow untested.
  return ::GetWindow(window, GW_OWNER) == m_hWnd && ::IsWindowVisible(window);
}

// The window in use, and those over this one that were in use before it. They lie in that order.
void CBackgroundDlg::NoteTyping() {
  // An owned window lies above its owner, so the walk down from the window in use passes the
  // others before it reaches this one. With B in use above A, the list becomes B, A.
  typed_in_.clear();
  HWND window = GetActiveWindow();
  if (!window) window = GetLastActivePopup(m_hWnd);  // The player is in another program.
  for (; window && window != m_hWnd; window = ::GetWindow(window, GW_HWNDNEXT))
    if (IsOpenOverThis(window)) typed_in_.push_back(window);
}

// False if the player wasn't in a window over this one, that has closed, or another one has been in use since.
bool CBackgroundDlg::ReturnToTyping() {
  // The list is emptied at once, so each note serves for one return only.
  std::vector<HWND> windows = std::exchange(typed_in_, {});
  std::erase_if(windows, [this](HWND window) { return !IsOpenOverThis(window); });
  if (windows.empty() || IsOpenOverThis(GetActiveWindow())) return false;
  // Each window that gets the focus comes to the top. For the list B, A the focus goes to A and
  // then to B, which restores the order and leaves the keyboard with B.
  for (const HWND window : std::views::reverse(windows)) ::SetFocus(window);
  return true;
}

// A box that gets the keyboard selects its text, which the next letter would replace.
void CBackgroundDlg::TypeOn() {
  // The focus lies in a child of the box, hence the parent. For a text of five letters the
  // selection starts at 5, behind the last one, so it is empty and typing appends.
  if (auto* box = FromHandle<CTSEditBox>(::GetParent(GetFocus()))) box->SetSelection(int(box->GetText().size()), -1);
}

void CBackgroundDlg::OnMinimise() { ShowWindow(SW_MINIMIZE); }

void CBackgroundDlg::PaintBackground(HDC dc) {
  if (!state().skin_ready) return;
  MainFrame{state().high_resolution ? state().band_height : 0, Is(CTSSTATE_STATE::kInGame)}.Paint(dc, GetClientRect());
}

// Only a press on a panel moves the keyboard there, and none on a disabled button in it. Beside the panels are the
// frame, its band and the tools.
int CBackgroundDlg::OnMouseActivate(HWND, UINT, UINT) {
  // The place of the press itself, since the mouse may have moved on before this message is
  // handled.
  const POINT mouse = GetMessagePos();
  HWND panel = WindowFromPoint(mouse);
  while (panel && panel != m_hWnd && !FromHandle<CTSDialog>(panel)) panel = ::GetParent(panel);
  if (!IsChild(m_hWnd, panel)) return MA_NOACTIVATE;  // If the press had to wait, another window may lie there by now.
  // WindowFromPoint passes over disabled windows, so a press on a disabled button looks like one
  // on the panel. Only a comparison with the rectangles of the panel's children finds it.
  for (HWND child = ::GetWindow(panel, GW_CHILD); child; child = ::GetWindow(child, GW_HWNDNEXT))
    if (::IsWindowVisible(child) && !::IsWindowEnabled(child) && PtInRect(::GetWindowRect(child), mouse))
      return MA_NOACTIVATE;
  return int(Default());
}

bool CBackgroundDlg::IsInBand(POINT client) const { return state().high_resolution && client.y <= state().band_height; }

int CBackgroundDlg::OnNcHitTest(POINT screen) {
  const int part = int(Default());
  // Where the window is movable the band passes for a caption, so that Windows drags the window by
  // it. A double click there arrives as WM_NCLBUTTONDBLCLK. On a maximised window the band stays
  // client area, and the double click comes to OnLButtonDblClk.
  const bool movable = state().window_state == WindowState::kNormal || Is(CTSSTATE_STATE::kInGame);
  return part == HTCLIENT && movable && IsInBand(ScreenToClient(screen)) ? HTCAPTION : part;
}

void CBackgroundDlg::OnLButtonDblClk(UINT, POINT point) {
  if (IsInBand(point)) ToggleSize();
}

// A panel that is disabled for a request takes the focus back by itself afterwards, and one that is disabled for the
// setup leaves it to that.
void CBackgroundDlg::OnSetFocus(HWND) {
  // Whoever comes back with half a line for the room would press CANCEL with the next blank. Tab leads there.
  if (Is(CTSSTATE_STATE::kInGame)) return;
  // The children come from the top down, and the first visible dialog decides alone. If it is
  // disabled and the setup isn't visible, the focus stays with this window.
  for (HWND child = GetWindow(GW_CHILD); child; child = ::GetWindow(child, GW_HWNDNEXT)) {
    if (!FromHandle<CTSDialog>(child) || !::IsWindowVisible(child)) continue;
    if (::IsWindowEnabled(child))
      ::SetFocus(child);
    else if (setup_hub_ && setup_hub_->IsWindowVisible())
      ::SetFocus(GetLastActivePopup(*setup_hub_));
    return;
  }
}

// ---- What can be used

LRESULT CBackgroundDlg::OnUpdateAccess(WPARAM on, LPARAM) {
  UpdateAccess(on);
  return 0;
}

void CBackgroundDlg::UpdateAccess(bool on) {
  const bool logged_in = Is(CTSSTATE_STATE::kLoggedIn);
  // Nothing calls this when one of these conditions changes, so whoever opens or closes such a
  // window has to. The argument isn't remembered either: after UpdateAccess(false), a plain
  // UpdateAccess() releases the controls again, if nothing else holds them.
  const bool free = on && !game_session_ && !(news_ && news_->IsOnView()) && !Is(CTSSTATE_STATE::kConnecting);
  for (CTSAnimatedButton* button : {&news_button_, &offers_button_, &competitions_button_})
    button->SetEnabled(free && logged_in);
  help_button_.SetEnabled(free);
  using enum CTSToolbar::Tool;
  // Setup and About aren't in the list, as they need no login. The whole toolbar is still held
  // below while one of its windows is open.
  for (const CTSToolbar::Tool tool : {kClubs, kFriends, kMail, kWhatsOn, kPager})
    toolbar_.SetToolEnabled(tool, logged_in);
  toolbar_.SetEnabled(free && !clubs_ && !directory_ && !setup_hub_ && !(about_ && about_->IsOnView()));
}

LRESULT CBackgroundDlg::OnEnableQuit(WPARAM on, LPARAM) {
  quit_button_.SetEnabled(on);
  return 0;
}

void CBackgroundDlg::SetQuitButton(std::string_view name, unsigned tip) {
  quit_button_.SetName(name);
  quit_button_.SetToolTipText(LoadLangString(tip));
}

// ---- The status control

LRESULT CBackgroundDlg::OnStatus(WPARAM request, LPARAM value) {
  // For the minutes and the clock, value is the address of the caller's variable, an int for the
  // minutes and a 64-bit integer for the clock. These requests must be sent, not posted, so that
  // the variable still exists when it is used. For the lights and the indicator, value is simply
  // on or off.
  switch (request) {
    case kSetSelectionLight:
      status_.SetSelectionLight(value);
      break;
    case kSetOfferLight:
      status_.SetOfferLight(value);
      break;
    case kSetGameIndicator:
      status_.SetGameRunning(value);
      break;
    case kGetMinutesLeft:
      *reinterpret_cast<int*>(value) = status_.GetMinutesLeft();
      break;
    case kGetServerClock:
      *reinterpret_cast<std::int64_t*>(value) = status_.GetServerClock();
      break;
    case kSetServerClock:
      status_.SetServerClock(*reinterpret_cast<const std::int64_t*>(value));
      break;
  }
  return 0;
}

void CBackgroundDlg::SwitchOffLights() {
  status_.SetSelectionLight(false);
  status_.SetOfferLight(false);
}

void CBackgroundDlg::UpdateQuotaDisplay() {
  const ParentalControl& parental = settings().parental;
  // A limit counts only together with a parental password.
  const bool limited = !parental.password.empty() && (parental.daily_limit || parental.weekly_limit);
  // The minutes since the last booking aren't in the used quota yet, so they are taken off here.
  // With 60 minutes remaining, 25 connected and 10 of them booked, 15 are unbooked and 45 are
  // shown. The result doesn't fall below 0.
  const int unbooked = status_.GetMinutesConnected() - booked_minutes_;
  status_.SetMinutesLeft(limited ? std::max(settings().RemainingMinutes() - unbooked, 0) : 0);
  status_.SetShowAllowance(limited);
}

void CBackgroundDlg::BookMinutes() {
  const int unbooked = status_.GetMinutesConnected() - booked_minutes_;
  if (unbooked <= 0) return;
  // Counting the minutes as booked keeps a second call from adding them again: 25 connected and 10
  // booked adds 15, and another call in the same minute adds nothing. If the update fails, this is
  // logged and the same minutes aren't tried again.
  booked_minutes_ += unbooked;
  if (!settings().UpdateUsedQuota(unsigned(unbooked))) LogFailure("Failed to update used quota");
}

// ---- Helpers

void CBackgroundDlg::ShowPanel(CTSDialog* panel) {
  // Open overwrites the member, so the old panel is kept here and destroyed only after the new one
  // has been made. It goes even if the new one couldn't be made, in which case main_panel_ is
  // null.
  CTSDialog* former = main_panel_;
  Open(main_panel_, panel);
  DestroyChild(former);
  Activate(main_panel_);
}

void CBackgroundDlg::ShowUserSelection() {
  SetQuitButton("Quit", text::kQuitTip);
  ShowPanel(new CUserSetupDlg(this));
}

void CBackgroundDlg::ShowChannelSelector() {
  SetQuitButton("Quit", text::kBackToUsersTip);
  ShowPanel(new CChannelSetup(this));
}

void CBackgroundDlg::Activate(CTSDialog* dialog) {
  CloseClubs();
  // The dialog becomes current even while news is on view, so that it can be shown later without
  // being named again.
  SetCurrentDialog(dialog);
  ShowCurrentDialog(!news_->IsOnView());
}

void CBackgroundDlg::PostQuit(const CTSDialog* dialog, WPARAM id, LPARAM code) {
  // A null dialog is ignored, so the members for closed windows can be passed untested. Since the
  // message is posted, the dialog handles it only after the present handler has returned to the
  // message loop.
  if (dialog) dialog->PostMessage(kQuitMessage, id, code);
}

void CBackgroundDlg::Log(std::string_view event) { api()->LogEvent(this, event); }
void CBackgroundDlg::LogFailure(std::string_view error) { api()->LogError(this, error); }

}  // namespace games
