/*
 * Sends pages to a player or a club and shows those that arrive, in one window that is hidden and
 * reopened. Sending runs in the background: the click empties the box at once, `OnSendPage` looks
 * up the recipient and sends, and `GiveBack` returns the text if that fails. Arriving pages pass
 * through the squelch list first, which may drop them and send an answer. A text being written
 * when the connection breaks is kept in the hidden window, and `cut_off_` remembers whose it is.
 */
#include "games/lobby/people/pager_dlg.h"

#include <utility>

#include "core/base/text.h"
#include "games/client/objects/club.h"
#include "games/lobby/people/page_status.h"
#include "games/lobby/people/squelch_list.h"
#include "outside/languages/english/client.h"
#include "outside/languages/english/lobby.h"

namespace games {

cPagerDlg::cPagerDlg(CWnd* parent)
    : LobbyDialog(parent, kPanelStyle | kKeepOnTopStyle | kDragStyle), squelched_(UserFile("Squelch.ini")) {}

const MessageMap& cPagerDlg::Messages() {
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  OnCommand(kSend, &cPagerDlg::OnClickSendButton),
                                  OnCommand(kCancel, &cPagerDlg::OnCancel),
                                  OnCommandRange(kToPlayer, kToClub, &cPagerDlg::OnClickRecipientKind),
                                  OnCommand(kDontDisturb, &cPagerDlg::OnDontDisturb),
                                  OnCommand(kSquelch, &cPagerDlg::OnClickPgtsSquelch),
                                  OnCommand(kConversation, &cPagerDlg::OnClickPagerlistbox),
                                  OnControl(kConversation, skin::kChanged, &cPagerDlg::OnSelectionChanged),
                                  OnControl(kMessageBox, skin::kChanged, &cPagerDlg::OnBoxChanged),
                                  OnControl(kRecipientBox, skin::kChanged, &cPagerDlg::OnBoxChanged),
                              }};
  return map;
}

skin::Form cPagerDlg::Layout() {
  using namespace skin;
  constexpr int kWidth = 432, kListHeight = 5 * kRowHeight + kGrid, kLabelWidth = 84, kLongestClubName = 40;
  recipient_.SetConvertCase(CTSEditBox::kCapitals);
  recipient_.SetMaxLength(kLongestClubName);
  // The same limit to which a squelch answer is cut.
  message_.SetMaxLength(kLongestPage);
  to_player_.SetValue(true);
  return Popup(
      Title(text::kPagerTitle),
      {Above(text::kPagerIncoming, Put(conversation_, kConversation).Height(kListHeight)),
       Row({Label(text::kPagerSendTo), Put(to_player_, kToPlayer, text::kPagerToPlayer),
            Put(to_club_, kToClub, text::kPagerToClub)}),
       Field(Put(recipient_label_, 0, text::kLobbyNickname).Width(kLabelWidth), Put(recipient_, kRecipientBox)),
       Field(text::kPagerMessageLabel, Put(message_, kMessageBox)),
       Put(dont_disturb_, kDontDisturb, text::kPagerDontDisturb)},
      {Put(send_, kSend, text::kPagerSend).Default().Disabled(), Button(kSquelch, text::kSquelchButton),
       Button(kCancel, text::kCancel)},
      {kWidth, 0});
}

void cPagerDlg::Show(std::string_view name, bool to_player) {
  Open(name, to_player, OpenedBy::kPlayer);
  // The focus goes to the first box that still needs filling: the recipient if there is none,
  // otherwise the message.
  if (!IsPlayerElsewhere()) (recipient_.GetText().empty() ? recipient_ : message_).SetFocus();
}

void cPagerDlg::Open(std::string_view name, bool to_player, OpenedBy opened_by) {
  if (!IsOnView()) {
    // `cut_off_` is cleared whatever comes of the comparison, so a kept text is offered once. The
    // player goes on only if he has the same nickname as before and no recipient is asked for;
    // otherwise text and conversation are emptied, so that nobody sees another's.
    const bool goes_on = std::exchange(cut_off_, "") == nickname() && name.empty();
    if (!goes_on) {
      message_.SetText("");
      conversation_.Clear();
    }
    ShowDialog(kIdPager, opened_by);
    // Leaves out `Address`, which would overwrite the kept recipient with the empty name.
    if (goes_on) return;
  }
  Address(name, to_player);
}

// What the player types for the new recipient replaces what he had begun to write to another one.
void cPagerDlg::Address(std::string_view name, bool to_player) {
  // Name and kind must be compared before the controls are changed below. "BLUE" and "blue" of the
  // same kind are the same recipient, and the text then stays unselected.
  const std::string before = recipient_.GetText();
  const bool is_other = !before.empty() && (!core::EqualsNoCase(before, name) || to_player != to_player_.GetValue());
  (to_player ? to_player_ : to_club_).SetValue(true);
  // Reads the radio buttons, so it has to follow the line that sets them.
  ShowRecipientKind();
  recipient_.SetText(name);
  if (is_other) message_.SelectAll();
}

void cPagerDlg::EndSession() {
  dont_disturb_.SetValue(false);
  // Answers still open belong to the old session. Left here, they could keep those senders from
  // being answered in the next one.
  awaiting_answer_.clear();
  // Must come before `Hide`, after which the window no longer counts as being on view.
  if (IsOnView() && !message_.GetText().empty()) cut_off_ = nickname();
  Hide();
}

// ---- Pages that arrive

void cPagerDlg::PagerMessage(const CTSPagerMsg& page) {
  // A squelched page stops here and doesn't even open the window.
  if (DoSquelch(page)) return;
  // Noted before the window opens, since opening may move the focus. Whoever is typing a name
  // isn't pulled away from it.
  const bool is_typing_name = IsChild(recipient_, GetFocus());
  if (!IsOnView())
    Open("", true, OpenedBy::kItself);
  else if (IsWindowVisible())
    ShowWindow(SW_SHOWNA);  // The desktop may have hidden it with the client.
  AddPage(page.sender, page.text);
  if (!is_typing_name) Focus(message_);
}

// An answer is never answered, or two players who squelch each other would go on for ever. Whoever sends pages faster
// than they are answered gets one answer for several.
bool cPagerDlg::DoSquelch(const CTSPagerMsg& page) {
  if (page.sender == nickname() || page.sender == LoadText(text::kPagerServiceName)) return false;
  // The nickname may have changed since the last page, and each one has a list of its own.
  squelched_.SetOwner(nickname());
  const std::optional<std::string> answer = squelched_.Find(page.sender);
  const std::string prefix = LoadText(text::kSquelchReplyPrefix);
  // The insertion stands last, so a sender is marked only if an answer really goes out. It fails
  // while an earlier answer to him is on its way.
  if (answer && !answer->empty() && !page.text.starts_with(prefix) && awaiting_answer_.insert(page.sender).second) {
    // Sender and reply are copied, because `page` is only a reference and the work is done later.
    // The mark is removed whether or not the sending succeeds.
    PostInBackground(
        "DoSquelch",
        [this, sender = page.sender, reply = (prefix + " " + *answer).substr(0, kLongestPage)] {
          api()->SendPagerMessage(nickname(), sender, pager_letter::kNickname, reply);
        },
        [this, sender = page.sender](bool) { awaiting_answer_.erase(sender); });
  }
  // True for an empty answer too: such a page is dropped without a word.
  return answer.has_value();
}

// Only the first line carries the speaker, as `shown` changes after its first use. "a\nb\n" gives
// two rows, since one final line break is cut off.
void cPagerDlg::AddPage(std::string_view speaker, std::string_view text) {
  auto shown = ChatList::Speaker::kShown;
  if (text.ends_with('\n')) text.remove_suffix(1);
  for (const std::string& line : SplitFields(text, '\n'))
    conversation_.AddChatLine(speaker, line, std::exchange(shown, ChatList::Speaker::kLeftOut));
  conversation_.ScrollToEnd();
}

void cPagerDlg::AddServiceLine(std::string_view line) {
  // The text for a page that reached its one player is empty, and then no row is added.
  if (!line.empty()) AddPage(LoadText(text::kPagerServiceName), line);
}

// ---- Sending

void cPagerDlg::OnClickSendButton() {
  // Copied before the box is emptied. Both functions below hold their own copy, so the player can
  // write the next page meanwhile.
  const Page page{to_club_.GetValue(), std::string(core::Trim(recipient_.GetText())), message_.GetText()};
  message_.SetText("");
  Focus(message_);
  PostInBackground(
      "OnSendPage", [=, this] { OnSendPage(page); },
      [=, this](bool is_sent) {
        if (!is_sent) GiveBack(page);
      });
}

void cPagerDlg::OnSendPage(const Page& page) {
  if (!state().IsOnline()) ThrowFailException();  // It has waited for one with which the connection broke.
  constexpr std::int32_t kOnlyLooking = -2;       // in place of a client id
  CTSClub club;
  club.name = page.recipient;
  if (page.to_club ? !api()->FindObj(club.GetObject(), club.Name(), kQuiet)
                   : !api()->FindPlayer(page.recipient, kOnlyLooking)) {
    // Throwing makes the sending count as failed, and `GiveBack` then shows this reason.
    refusal_ = page.to_club ? text::kPagerNoSuchClub : text::kPagerNoSuchPlayer;
    ThrowFailException();
  }
  const CTSChatMsg answer = api()->SendPagerMessage(
      nickname(), page.recipient, page.to_club ? pager_letter::kClub : pager_letter::kNickname, page.text);
  // Added only after the service has answered, so a page that failed doesn't look sent. A page to
  // oneself is left out, as it arrives like any other.
  if (page.recipient != nickname()) AddPage(nickname(), page.text);
  operation_ = "PagerStatusMessage";
  api()->LogEvent(this, answer.text);
  AddServiceLine(PageStatus::Parse(answer.text).Text(page.to_club));
}

// A page that couldn't be sent must not go out with the one that the player has begun since, and to whom that is for.
void cPagerDlg::GiveBack(const Page& page) {
  // The box handles messages while it is open, and the window may be destroyed meanwhile. The
  // handle is kept to find that out without touching the object.
  const HWND window = m_hWnd;
  // Taken and reset in one step, so a later failure of another kind doesn't show this reason
  // again.
  if (const unsigned refusal = std::exchange(refusal_, 0)) ShowMessageBox(refusal);
  if (!IsWindow(window)) return;
  if (!state().IsOnline())
    cut_off_ = nickname();
  else if (!IsOnView())
    Open(page.recipient, !page.to_club, OpenedBy::kItself);
  // A new text, another kind or another name each show that the box now belongs to another page.
  // The old text then goes into the conversation, marked as failed, where it can still be read.
  const bool has_gone_on = !message_.GetText().empty() || to_club_.GetValue() != page.to_club ||
                           core::Trim(recipient_.GetText()) != page.recipient;
  if (has_gone_on) {
    AddPage(nickname(), page.text);
    return AddServiceLine(LoadText(text::kPagerMessageFailed));
  }
  // Keys typed before the text is back must not change it or send it.
  DropWaitingInput();
  message_.SetText(page.text);
  Focus(message_);
}

void cPagerDlg::OnDontDisturb() {
  // The click has already changed the box, so this is the wish and not yet the state. The
  // service's answer decides: "0,0,0,0,1" means quiet. If the call fails, the box goes back to
  // what it was.
  const bool wanted = dont_disturb_.GetValue();
  const auto ask = [=, this] {
    const char kind = wanted ? pager_letter::kDisable : pager_letter::kEnable;
    const bool is_quiet = PageStatus::Parse(api()->SendPagerMessage(nickname(), "", kind, "").text).not_disturbed;
    dont_disturb_.SetValue(is_quiet);
    AddServiceLine(LoadText(is_quiet ? text::kPagerQuietNow : text::kPagerListeningNow));
  };
  Focus(message_);
  PostInBackground("OnDontDisturb", ask, [=, this](bool is_done) {
    if (!is_done) dont_disturb_.SetValue(!wanted);
  });
}

// ---- The controls

void cPagerDlg::ShowRecipientKind() {
  recipient_label_.SetCaption(LoadText(to_club_.GetValue() ? text::kPagerClubName : text::kLobbyNickname));
}

void cPagerDlg::OnClickRecipientKind() {
  ShowRecipientKind();
  (to_club_.GetValue() ? recipient_ : message_).SetFocus();
}

void cPagerDlg::OnBoxChanged() {
  const bool has_name = !recipient_.GetText().empty();
  // Sending needs both name and text, but the default button depends on the name alone. Without a
  // name there is none.
  send_.SetEnabled(has_name && !message_.GetText().empty());
  SetDefaultButton(has_name ? unsigned{kSend} : 0);
}

void cPagerDlg::OnSelectionChanged() {
  const int row = conversation_.GetListIndex();
  // A speaker whose name begins with "[" can't be chosen as a recipient, and the boxes stay as
  // they are.
  if (row == CTSListBox::kNone || conversation_.SpeakerAt(row).starts_with('[')) return;
  Address(conversation_.SpeakerAt(row), true);
}

void cPagerDlg::OnClickPagerlistbox() {
  // Moving the selection only sets the recipient and leaves the focus in the list. A click goes on
  // to the message box as well.
  OnSelectionChanged();
  message_.SetFocus();
}

void cPagerDlg::OnClickPgtsSquelch() {
  // Set before the list opens, so that the changes go to the present player's own entries.
  squelched_.SetOwner(nickname());
  CSquelchList(this, squelched_).DoModal();
  Focus(message_);
}

}  // namespace games
