/*
 * Edits the player's details, either as a page of the setup hub or as the registration form of a
 * new user. Entries() ties each box to a field, a length and a filter, and the code that limits,
 * fills and reads the boxes runs over it. shown_ holds what the boxes contained at the start, so
 * that changes can be told. Sending leads from CheckInput() through a request message to
 * Register() and Send(). Details that couldn't be sent wait in unsent_details until a form for the
 * same player can take them up.
 */
#include "games/setup/your_dets_dlg.h"

#include "core/base/text.h"
#include "games/client/api/client_api.h"
#include "games/client/settings/call_back_number.h"
#include "outside/languages/english/details.h"

namespace games {
namespace {

enum : UINT { kRegisterRequest = kFirstRequestMessage, kWelcomeMessage };
constexpr std::size_t kShortestPassword = 5;

// Takes the capacity from the type of the record's field, so a box accepts no more than that field
// can hold.
template <class Text>
constexpr int LengthOf(Text PlayerRecord::*) {
  return int(Text::kMaxLength);
}

// A multi-line box breaks lines at "\r\n", while the details keep "\n" alone: "a\nb" is shown as
// "a\r\nb".
std::string WithCarriageReturns(const std::string& text) {
  std::string shown;
  for (const char c : text) shown += c == '\n' ? "\r\n" : std::string(1, c);
  return shown;
}

}  // namespace

CYourDetsDlg::CYourDetsDlg(CWnd* parent, bool new_user)
    : CTSDialog(parent, new_user ? DWORD{kChildStyle} : kNotCentredStyle | kDragStyle,
                new_user ? kIdNewUserDetails : kIdYourDetails),
      new_user_(new_user) {}

const MessageMap& CYourDetsDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kQuitMessage, &CYourDetsDlg::OnQuit),
                                  On(kRegisterRequest, &CYourDetsDlg::Register),
                                  On(kWelcomeMessage, &CYourDetsDlg::OnWelcome),
                                  OnCommand(kRegisterButton, &CYourDetsDlg::OnClickYourdetRegister),
                                  OnCommand(kCancelButton, &CYourDetsDlg::OnClickYourdetCancel),
                                  OnControlRange(kNicknameBox, kCountyBox, skin::kGotFocus, &CYourDetsDlg::OnBoxFocus),
                                  OnControl(kNicknameBox, skin::kLostFocus, &CYourDetsDlg::GoOnWithUnsent),
                              }};
  return map;
}

std::vector<CYourDetsDlg::Entry> CYourDetsDlg::Entries() {
  using Details = CTSPlayerDetails;
  using Record = PlayerRecord;
  // Nicknames and passwords stay plain, since they also travel in the command lines of games.
  const std::string plain = std::string(skin::kLetters) + " ", digits(skin::kDigits);
  // The filters build on each other: a hyphen passes in a name but not in a nickname, and an
  // address takes digits and some punctuation as well.
  const std::string name = plain + std::string(skin::kAccentedLetters) + "'-";
  const std::string address = name + digits + ".,()/#";
  return {
      {nickname_, &Details::nickname, LengthOf(&Record::nickname), plain + digits},
      {password_, &Details::password, LengthOf(&Record::password), std::string(skin::kLettersAndDigits)},
      {first_name_, &Details::first_name, LengthOf(&Record::firstname), name},
      {last_name_, &Details::last_name, LengthOf(&Record::lastname), name},
      {address1_, &Details::address1, LengthOf(&Record::address1), address},
      {address2_, &Details::address2, LengthOf(&Record::address2), address},
      {address3_, &Details::address3, LengthOf(&Record::address3), address},
      {county_, &Details::address4, LengthOf(&Record::address4), address},
      {postcode_, &Details::postcode, LengthOf(&Record::postcode), plain + digits},
      {phone_, &Details::phone, LengthOf(&Record::phone), digits + " "},
      {call_back_, &Details::callback_number, LengthOf(&Record::callbacknumber), digits},
      {email_, &Details::email, LengthOf(&Record::email), ""},
      {resume_, &Details::resume, LengthOf(&Record::cv), ""},
  };
}

skin::Form CYourDetsDlg::Layout() {
  using namespace skin;
  for (const Entry& entry : Entries()) {
    entry.box.SetMaxLength(entry.length);
    entry.box.SetFilter(entry.filter);
  }
  for (CTSEditBox* box : {&nickname_, &password_}) box->SetConvertCase(CTSEditBox::kCapitals);
  password_.SetPassword(true);
  resume_.SetMultiline(true);

  const Item nickname = Field(text::kDetailsNickname, Put(nickname_, kNicknameBox));
  Items person{Field(text::kDetailsPassword, Put(password_, kPasswordBox)),
               Field(text::kDetailsFirstName, Put(first_name_, kFirstNameBox)),
               Field(text::kDetailsLastName, Put(last_name_, kLastNameBox)),
               Field(text::kDetailsPhone, Put(phone_, kPhoneBox))};
  if (new_user_) person.insert(person.begin(), nickname);
  if (UsesCallBack()) person.push_back(Field(text::kDetailsCallBack, Put(call_back_, kCallBackBox)));
  const Items address{Field(text::kDetailsAddress, Put(address1_, kAddress1Box)),
                      Field("", Put(address2_, kAddress2Box)),
                      Field("", Put(address3_, kAddress3Box)),
                      Field(text::kDetailsCounty, Put(county_, kCountyBox)),
                      Field(text::kDetailsPostcode, Put(postcode_, kPostcodeBox)),
                      Field(text::kDetailsEmail, Put(email_, kEmailBox))};
  Items parts{Row({Column(person).Gap(kGrid).Grow(), Column(address).Gap(kGrid).Grow()}).Gap(kMargin),
              Above(text::kDetailsResume, Put(resume_, kResumeBox).Tip(text::kDetailsResumeTip)),
              Note(text::kDetailsOffers), Put(opt_out_, kOptOut, text::kDetailsOptOut)};
  if (!new_user_) {
    // A long nickname doesn't fit into this page's narrow columns, and its disabled box can't be scrolled.
    parts.insert(parts.begin(), nickname);
    return SetupPage(Title(text::kDetailsTitle), std::move(parts));
  }
  return LobbyPanel(Title(text::kDetailsTitle), {}, std::move(parts),
                    {Button(kRegisterButton, text::kDetailsRegister).Default(), Button(kCancelButton, text::kCancel)});
}

// Layout() and CheckInput() both ask this, so the call-back number is checked only when its box is
// on the page.
bool CYourDetsDlg::UsesCallBack() const {
  return !settings().HasOption(kOptionNoCallBack) && !settings().GetChapPassword().empty();
}

bool CYourDetsDlg::OnInitDialog() {
  InitDialog();
  nickname_.SetEnabled(new_user_);
  LoadPlayer(new_user_ ? SystemDefaults() : app().player);
  // The starting point is read back from the boxes and not taken from the record, so anything a
  // box alters in its text doesn't count as a change by the user. It must be taken before
  // GoOnWithUnsent(), because restored details are still to be sent and have to differ from it.
  shown_ = EditedDetails();
  GoOnWithUnsent();
  if (new_user_) PostMessage(kWelcomeMessage);
  return true;
}

void CYourDetsDlg::OnWelcome() { ShowMessageBox(text::kDetailsWelcome, MessageStyle::kBare); }

void CYourDetsDlg::OnBoxFocus(UINT id) {
  // With the whole text selected, the next key replaces it.
  if (CTSEditBox* box = Find<CTSEditBox>(id)) box->SelectAll();
}

CTSPlayerDetails CYourDetsDlg::SystemDefaults() const {
  CTSPlayerDetails details;
  CIFRegKeySvrFactory factory;
  CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE).OpenKey("SOFTWARE\\Microsoft\\User information");
  key.GetString("Default First Name", details.first_name);
  key.GetString("Default Last Name", details.last_name);
  key.GetString("E-mail Address", details.email);
  key.GetString("Mailing Address", details.address1);
  key.GetString("City", details.address2);
  key.GetString("ZIP Code", details.address3);
  key.GetString("Daytime Phone", details.phone);
  // An index below 0 means that no user of this name is in the settings yet. A name that is
  // already there isn't proposed for a new user.
  if (settings().user_names.GetIndex(state().nickname) < 0) details.nickname = state().nickname;
  return details;
}

void CYourDetsDlg::LoadPlayer(const CTSPlayerDetails& details) {
  for (const Entry& entry : Entries()) entry.box.SetText(WithCarriageReturns(details.*entry.member));
  opt_out_.SetValue(details.send_marketing == 'Y');
}

// The page edits a copy of the player's record, which has more than the boxes show.
CTSPlayerDetails CYourDetsDlg::EditedDetails() {
  CTSPlayerDetails details = new_user_ ? CTSPlayerDetails() : app().player;
  for (const Entry& entry : Entries()) details.*entry.member = entry.box.GetText();
  // Takes out what WithCarriageReturns() put in. If the "\r" stayed, the next load would turn
  // "\r\n" into "\r\r\n".
  std::erase(details.resume, '\r');
  details.send_marketing = opt_out_.GetValue() ? 'Y' : 'N';
  return details;
}

// All new users have the same id, so only the nickname says whose form was kept. Nothing that was typed since is lost.
void CYourDetsDlg::GoOnWithUnsent() {
  std::optional<CTSPlayerDetails>& unsent = app().unsent_details;
  CTSPlayerDetails now = EditedDetails();
  // The form of a new user comes here again when the nickname box loses the focus, since the name
  // can match only after it has been typed.
  if (!unsent || unsent->id != now.id || unsent->nickname != core::Trim(now.nickname)) return;
  // Nickname and password are set back to their shown values for the comparison, so these two may
  // have been typed already. A difference in any other field means that the user has begun to fill
  // in the form, and the kept details go on waiting.
  now.nickname = shown_.nickname;
  const std::string password = std::exchange(now.password, shown_.password);
  if (CTSPlayerDetails::Members(now) != CTSPlayerDetails::Members(shown_)) return;
  // KeepForLater() dropped the password, so the one in the box is carried over before LoadPlayer()
  // overwrites the boxes.
  unsent->password = password;
  LoadPlayer(*unsent);
  unsent.reset();
}

void CYourDetsDlg::KeepForLater() {
  app().unsent_details = EditedDetails();
  app().unsent_details->password.clear();
}

LRESULT CYourDetsDlg::OnQuit(WPARAM, LPARAM) {
  // The registration form closes as with its CANCEL button, while the setup page first deals with
  // its changes.
  new_user_ ? OnClickYourdetCancel() : FinishPage();
  return 0;
}

// Details that can't be sent don't keep the other pages from being saved.
void CYourDetsDlg::FinishPage() {
  // Without changes the page reports at once. Changes are sent if the player is logged in, and
  // otherwise kept for later with a notice. Only the sending can stop the hub's save, since the
  // other two ways report kFinished.
  const CTSPlayerDetails edited = EditedDetails();
  const bool has_changes = CTSPlayerDetails::Members(edited) != CTSPlayerDetails::Members(shown_);
  if (has_changes && state().GetState() == CTSSTATE_STATE::kLoggedIn) return OnClickYourdetRegister();
  if (has_changes) {
    KeepForLater();
    ShowMessageBox(text::kDetailsNotSent, MessageStyle::kNotice);
  }
  ReportToParent(kFinished);
}

void CYourDetsDlg::OnClickYourdetRegister() {
  // Trimming comes first, so that a nickname of nothing but spaces counts as missing.
  nickname_.SetText(std::string(core::Trim(nickname_.GetText())));
  if (!CheckInput()) return;
  // The password is asked for again only if it is new or differs from the player's present one.
  if (new_user_ || password_.GetText() != app().player.password) {
    std::string again;
    if (ShowMessageBox(text::kDetailsConfirmPassword, MessageStyle::kInput, &again) != IDOK) {
      // Without an OK nothing is sent. A new user returns to the password box, while the setup
      // page reports that it has finished, so the hub saves the rest without these details.
      new_user_ ? password_.TypeAgain() : ReportToParent(kFinished);
      return;
    }
    if (again != password_.GetText()) return void(Refuse(LoadLangString(text::kDetailsPasswordsDiffer), password_));
  }
  // The sending becomes a message of its own, which the message map hands to Register().
  PostEvent(kRegisterRequest);
}

// Stops at the first fault, in the order of the list: with first name and postcode both missing,
// the message names the first name.
bool CYourDetsDlg::CheckInput() {
  for (const auto& [box, missing] : {std::pair<CTSEditBox*, unsigned>{&nickname_, text::kDetailsNoNickname},
                                     {&password_, text::kDetailsNoPassword},
                                     {&first_name_, text::kDetailsNoFirstName},
                                     {&last_name_, text::kDetailsNoLastName},
                                     {&address1_, text::kDetailsNoAddress},
                                     {&postcode_, text::kDetailsNoPostcode}}) {
    const std::string typed = box->GetText();
    if (typed.empty()) return Refuse(LoadLangString(missing) + " " + LoadLangString(text::kDetailsFillIn), *box);
    // "abcd" is refused and "abcde" passes. An empty box has had its own message above.
    if (box == &password_ && typed.size() < kShortestPassword)
      return Refuse(LoadLangString(text::kDetailsShortPassword), *box);
  }
  const std::string fault = UsesCallBack() ? CallBackNumberFault(settings(), call_back_.GetText()) : "";
  // Refuse() returns false, so it serves as the result when there is a fault.
  return fault.empty() || Refuse(fault, call_back_);
}

// The hub is disabled while it saves. It gets its report before the player does, so that the message lies over it and
// the keyboard can be given to the box.
bool CYourDetsDlg::Refuse(const std::string& message, CTSEditBox& box) {
  // The message box runs its own message loop, in which this dialog may be destroyed. The copied
  // handle can still be tested afterwards, when the object may no longer be used.
  const HWND window = m_hWnd;
  // SendMessage returns only when the hub has dealt with the report, so the hub is enabled before
  // the box opens.
  if (!new_user_) ::SendMessage(parent_window(), kQuitMessage, dialog_id(), kNotFinished);
  ShowMessageBox(message, MessageStyle::kNotice);
  if (IsWindow(window)) box.TypeAgain();
  return false;
}

LRESULT CYourDetsDlg::Register(WPARAM, LPARAM) {
  // An exception from Send() skips the report of success, so kFinished goes out only when Send()
  // has run to its end.
  return Request("Register", [&] {
    try {
      Send();
      ReportToParent(kFinished);
    } catch (const CTSException&) {
      // A new user can correct the form, unless the connection is lost.
      const bool is_lost = api()->CheckConnection() != ts_error::kOk;
      // The form closes when the connection is lost, so its input is kept for GoOnWithUnsent().
      if (is_lost) KeepForLater();
      // The setup page reports every failure, which makes the hub stop the save and show it again.
      // A new user's form stays open without a report while the connection holds.
      if (!new_user_ || is_lost) ReportToParent(kNotFinished);
    }
  });
}

void CYourDetsDlg::Send() {
  const CTSPlayerDetails details = EditedDetails();
  if (new_user_) {
    // The server comes first: if CreateObj() throws, no user is added to the settings.
    api()->CreateObj(details);
    settings().AddUser(details.nickname, details.password);
    state().nickname = details.nickname;
  } else {
    api()->UpdateObj(details);
    // shown_ moves along with the player's record, so the next save finds no changes and doesn't
    // send the same details again.
    app().player = shown_ = details;
  }
  const int user = settings().user_names.GetIndex(details.nickname);
  // The index is used for user_passwords below, so a nickname that isn't in the list must end the
  // method here.
  if (user < 0) {
    ShowMessageBox(text::kDetailsUserUnknown);
    ThrowFailException();
  }
  std::string& remembered = settings().user_passwords[std::size_t(user)];
  // An empty entry means that no password was remembered, and an equal one is still right. If
  // "ABCDE" was remembered and the password is now "FGHIJ", the entry is emptied, not replaced,
  // and the users are written at once instead of waiting for the hub.
  if (remembered.empty() || remembered == details.password) return;
  remembered.clear();
  if (!settings().SaveUsers()) ShowMessageBox(text::kDetailsPasswordNotDeleted);
}

}  // namespace games
