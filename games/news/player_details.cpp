/*
 * Shows what is known of one player and offers the actions that the caller allows. The factory
 * creates the dialog and keeps it. When the window opens it posts a request to itself, and
 * FetchResume then asks the service for the player and fills the box. The action buttons report
 * through SendQuit and leave the rest to the receiver, apart from ignoring, which is changed right
 * here in the caller's list.
 */
#include "games/news/player_details.h"

#include "games/client/api/api_lock.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/news.h"
#include "outside/skin/pictures.h"

namespace games {

namespace {

constexpr UINT kFetchRequest = kFirstRequestMessage;

class CPlayerDetailsDlg : public CIFPlayerDetails {
 public:
  CPlayerDetailsDlg(CWnd* parent, CTSDIALOG_ID id, CTSUserArray* users, std::string_view nickname, unsigned actions)
      : CIFPlayerDetails(parent, kDragStyle | kKeptStyle, id), users_(users), nickname_(nickname), actions_(actions) {}

  const MessageMap& Messages() override {
    static const MessageMap map{
        CIFPlayerDetails::Messages(),
        {On(kFetchRequest, &CPlayerDetailsDlg::FetchResume), OnCommand(kPageButton, &CPlayerDetailsDlg::OnPage),
         OnCommandRange(kFirstButton + kAcceptPlayer, kFirstButton + kRemovePlayer, &CPlayerDetailsDlg::OnAction)}};
    return map;
  }

 private:
  // Looked up at each use and not kept, because the list can move while the window is open. The
  // result can be null and must be checked.
  CTSUser* User() const { return users_ ? users_->GetUser(nickname_) : nullptr; }

  skin::Form Layout() override {
    using namespace skin;
    constexpr SIZE kSize{340, 220};
    Items buttons;
    // Closing is always offered, and ignoring only for a player in the list. Given accept and
    // ignore but no list, the window offers accept and close.
    const unsigned offered = (actions_ | kClosePlayerDetails) & ~(User() ? 0u : kIgnorePlayer);
    for (const auto& [action, caption] :
         {std::pair{kAcceptPlayer, text::kPlayerAccept},
          {kRejectPlayer, text::kPlayerReject},
          {kIgnorePlayer, User() && User()->ignore ? text::kPlayerListen : text::kPlayerIgnore},
          {kRemovePlayer, text::kPlayerRemove},
          {kClosePlayerDetails, text::kClose}})
      if (offered & action) buttons.push_back(Button(kFirstButton + action, caption));
    // Goes just before the close button, which is always last, so end() - 1 is valid. Players get
    // no button to page themselves.
    if (nickname_ != state().nickname) buttons.insert(buttons.end() - 1, Button(kPageButton, text::kPage));
    // Chosen after the insertion above, which could move the items. Accept comes first whenever it
    // is offered; otherwise the choice falls on close.
    Item& usual = offered & kAcceptPlayer ? buttons.front() : buttons.back();
    usual = std::move(usual).Default().Focused();
    resume_.SetMultiline(true);
    resume_.SetReadOnly(true);
    return Popup(Title(text::kPlayerTitle),
                 {Row({Picture(picture::kSkinDetails, kTitleHeight), Put(name_, 0, nickname_)}),
                  Above(text::kPlayerResume, Put(resume_, kResumeBox))},
                 std::move(buttons), kSize);
  }

  bool OnInitDialog() override {
    InitDialog();
    PostMessage(kFetchRequest);  // not PostEvent, so that it can be closed while it waits for the lock
    return true;
  }

  LRESULT FetchResume(WPARAM, LPARAM) {
    // A local copy, since the window may be closed during the wait for the lock or the service.
    // The check below then doesn't have to read the dialog, and resume_ is left alone.
    const HWND window = m_hWnd;
    operation_ = "FetchResume";
    try {
      CTSApiLock lock(api(), this);
      // Without a service or the lock, the box stays empty.
      if (!api() || !lock.Lock(kFetchRequest)) return 0;
      const std::optional<CTSPlayerDetails> player = api()->FindPlayer(nickname_, 0);
      if (IsWindow(window)) resume_.SetText(player ? player->resume : LoadText(text::kPlayerUnknown));
    } catch (const CTSException&) {  // The player has been told.
    }
    return 0;
  }

  // It closes, since the keyboard would not come back to it from the pager.
  void OnPage() {
    SendQuit(kClosePlayerDetails);
    ShowPager(kPlayerMark, nickname_);
  }

  void OnAction(UINT button) {
    // Undoes the numbering from Layout, where a button's id is kFirstButton plus its action.
    const unsigned action = button - kFirstButton;
    // Works as a switch, so the same action is reported when the player is listened to again. The
    // receiver has to read the flag to know which it was.
    if (action == kIgnorePlayer && User()) User()->ignore = !User()->ignore;
    SendQuit(action);
  }

  // Belongs to the caller and must outlive the window; null when no list was given.
  CTSUserArray* const users_;
  const std::string nickname_;
  const unsigned actions_;
  CTSText name_{CTSText::kHeading};
  CTSEditBox resume_;
};

}  // namespace

// The new dialog replaces the one made before, which is destroyed, so a reference from an earlier
// call must not be used any more.
CIFPlayerDetails& CIFPlayerDetailsSvrFactory::CreateObject(CWnd* parent, CTSDIALOG_ID id, std::string_view nickname,
                                                           unsigned actions) {
  window_ = std::make_unique<CPlayerDetailsDlg>(parent, id, nullptr, nickname, actions);
  return *window_;
}

CIFPlayerDetails& CIFPlayerDetailsSvrFactory::CreateObject(CWnd* parent, CTSDIALOG_ID id, CTSUserArray& users,
                                                           std::string_view nickname, unsigned actions) {
  window_ = std::make_unique<CPlayerDetailsDlg>(parent, id, &users, nickname, actions);
  return *window_;
}

}  // namespace games
