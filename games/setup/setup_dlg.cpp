/*
 * Runs the setup hub. It creates a page when it is first opened, shows one at a time over a frame,
 * and keeps the hidden ones alive so that their input lasts until the hub closes. Saving is a
 * conversation of messages: the hub disables itself, asks the open pages that may hold unfinished
 * input, and takes the next step with each answer until the settings can be written. Both ways out
 * destroy the pages first and end with a report to the parent.
 */
#include "games/setup/setup_dlg.h"

#include "games/client/base/product_key.h"
#include "games/setup/connection/connection_page.h"
#include "games/setup/connection/server_setup_dlg.h"
#include "games/setup/games/games_setup_dlg.h"
#include "games/setup/parental/security_dlg.h"
#include "games/setup/regional_setup_dlg.h"
#include "games/setup/your_dets_dlg.h"
#include "outside/languages/english/setup.h"
#include "platform/base/file.h"
#include "platform/base/process.h"

namespace games {
namespace {

constexpr UINT kAdviceMessage = kFirstRequestMessage;  // wParam: the text that says what to do

}  // namespace

// The billing method is copied when the hub opens, so that NextSaveStep() can put it back whatever
// has been chosen since.
CSetupDlg::CSetupDlg(CWnd* parent, CTSDIALOG_ID start_page)
    : CTSDialog(parent, kDisableParentStyle | kDragStyle, kIdSetupHub),
      start_page_(start_page),
      billing_at_open_(settings().billing) {}

const MessageMap& CSetupDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kShowDialogMessage, &CSetupDlg::OnShow),
                                  On(kUpdateAccessMessage, &CSetupDlg::UpdateAccess),
                                  On(kQuitMessage, &CSetupDlg::OnQuit),
                                  On(kAdviceMessage, &CSetupDlg::Advise),
                                  OnCommand(kDetailsButton, &CSetupDlg::OnClickSetupYourdets),
                                  OnCommand(kParentalButton, &CSetupDlg::OnClickSetupSecurity),
                                  OnCommand(kGamesButton, &CSetupDlg::OnClickSetupGamessetup),
                                  OnCommand(kModemButton, &CSetupDlg::OnClickSetupModemsetup),
                                  OnCommand(kServerButton, &CSetupDlg::OnClickSetupServersetup),
                                  OnCommand(kRegionalButton, &CSetupDlg::OnClickSetupRegionalsetup),
                                  OnCommand(kSaveButton, &CSetupDlg::OnClickSetupSave),
                                  OnCommand(kCancelButton, &CSetupDlg::OnClickSetupCancel),
                              }};
  return map;
}

skin::Form CSetupDlg::Layout() {
  using namespace skin;
  constexpr int kColumnWidth = 2 * kLargeButton.cx + kGap;
  const auto picture = [](CTSBitmapButton& button, unsigned id, unsigned caption, unsigned tip) {
    return Put(button, id, caption).Size(kLargeButton).Tip(tip);
  };
  const auto wide = [](unsigned id, unsigned caption, unsigned tip) {
    return Button(id, caption).Width(kColumnWidth).Tip(tip);
  };
  // With channels in the settings the first button speaks of channels instead of the modem, but it
  // opens the same page. It is disabled when there is nothing to connect through.
  const bool channels = !settings().channels.empty();
  modem_.SetGraphics(channels ? "Channel Setup" : "Modem Setup");
  modem_.SetEnabled(HasConnectionPage());

  Items column{Title(text::kSetupTitle).Height(kTitleHeight + 2 * kMargin),
               Row({picture(modem_, kModemButton, channels ? text::kSetupChannels : text::kSetupModem,
                            channels ? text::kSetupChannelsTip : text::kSetupModemTip),
                    picture(games_, kGamesButton, text::kSetupGames, text::kSetupGamesTip)}),
               Row({picture(details_, kDetailsButton, text::kSetupDetails, text::kSetupDetailsTip),
                    picture(parental_, kParentalButton, text::kSetupParental, text::kSetupParentalTip)})};
  if (settings().HasOption(kOptionServerSetup))
    column.push_back(wide(kServerButton, text::kSetupServer, text::kSetupServer));
  if (settings().HasOption(kOptionRegionalSetup))
    column.push_back(wide(kRegionalButton, text::kSetupRegional, text::kSetupRegional));
  column.insert(column.end(), {Space(), wide(kSaveButton, text::kSetupSave, text::kSetupSaveTip).Default(),
                               wide(kCancelButton, text::kCancel, text::kSetupCancelTip)});
  return {
      Form::Shape::kPopup, {}, Row({Column(std::move(column)), Put(frame_, kPageFrame).Size(kSetupPage)}).Gap(kMargin)};
}

bool CSetupDlg::HasConnectionPage() const {
  return HasProtocol(settings(), kSerialProtocol) || !settings().card_applet_path.empty() ||
         !settings().channels.empty();
}

bool CSetupDlg::OnInitDialog() {
  InitDialog();
  // The connection page is the usual start. The games page takes its place when it is asked for or
  // when there is no connection page to show, so kIdModemSetup without a serial protocol, card
  // applet or channel ends on the games.
  OpenPage(start_page_ == kIdGamesSetup || !HasConnectionPage() ? kIdGamesSetup : kIdConnectionSetup);
  if (start_page_ == kIdGamesSetup && settings().games.GetSelectionCount() == 0)
    PostMessage(kAdviceMessage, text::kSetupPressAddGame);
  // The lookup succeeds only if the page was really opened above, and then chained_child_ is that
  // page.
  if (start_page_ == kIdModemSetup && Page(kIdConnectionSetup)) chained_child_->PostMessage(kShowDialogMessage);
  return true;
}

// ---- Pages

CTSDialog* CSetupDlg::Page(CTSDIALOG_ID id) const {
  const auto found = pages_.find(id);
  return found == pages_.end() ? nullptr : found->second;
}

CTSDialog* CSetupDlg::NewPage(CTSDIALOG_ID id) {
  switch (id) {
    case kIdConnectionSetup:
      return new CConnectionSetup(this);
    case kIdServerSetup:
      return new CServerSetupDlg(this);
    case kIdYourDetails:
      return new CYourDetsDlg(this, false);
    case kIdRegionalSetup:
      return new CRegionalSetupDlg(this);
    case kIdSecurity:
      return new CSecurityDlg(this);
    // An id without a case of its own gives the games page, kIdGamesSetup among them.
    default:
      return new CGamesSetupDlg(this);
  }
}

// The text that says why the page cannot be opened now, or 0.
unsigned CSetupDlg::Refusal(CTSDIALOG_ID id) const {
  // The parental and server pages need the client offline and the details page needs a logged-in
  // player. The other pages open in any state.
  const CTSSTATE_STATE now = state().GetState();
  if (id == kIdSecurity && now != CTSSTATE_STATE::kOffline) return text::kSetupParentalOffline;
  if (id == kIdServerSetup && now != CTSSTATE_STATE::kOffline) return text::kSetupServerOffline;
  if (id == kIdYourDetails && now != CTSSTATE_STATE::kLoggedIn) return text::kSetupDetailsOnline;
  return 0;
}

void CSetupDlg::OpenPage(CTSDIALOG_ID id) {
  // The state is tested before the lookup, so a page that was opened earlier is refused as well
  // once the state has changed. The shown page then stays where it is.
  if (const unsigned refusal = Refusal(id)) return void(ShowMessageBox(refusal, MessageStyle::kNotice));
  CTSDialog* page = Page(id);
  if (page && page == chained_child_) return;
  if (!page) {
    page = NewPage(id);
    // A page enters the map only after Create() has succeeded, so whatever Page() finds can be
    // shown, asked and destroyed. On failure the page shown before stays.
    if (!page->Create()) return;
    pages_[id] = page;
  }
  page->AddToOpenList();
  page->MoveOver(frame_);
  page->ShowWindow(SW_SHOW);
  // The new page is visible before the old one is hidden, so the frame doesn't stand empty between
  // them. The old page stays in pages_ with its input. For the first page there is no old one, and
  // the exchange gives null.
  if (CTSDialog* before = std::exchange(chained_child_, page)) {
    before->RemoveFromOpenList();
    before->ShowWindow(SW_HIDE);
  }
  page->SetFocus();
  SelectSetup();
}

// The focus stays on the button: on the page, a stray key would replace the password.
void CSetupDlg::OnClickSetupYourdets() {
  OpenPage(kIdYourDetails);
  details_.SetFocus();
}

// Reads chained_child_ without a test, so it may run only after OpenPage() has set it. The server
// and regional pages have no picture button, and while one of them is shown all four pictures are
// unlit.
void CSetupDlg::SelectSetup() {
  const CTSDIALOG_ID shown = chained_child_->dialog_id();
  details_.SetHighlighted(shown == kIdYourDetails);
  parental_.SetHighlighted(shown == kIdSecurity);
  games_.SetHighlighted(shown == kIdGamesSetup);
  modem_.SetHighlighted(shown == kIdConnectionSetup);
}

LRESULT CSetupDlg::OnShow(WPARAM page, LPARAM) {
  // Once the games page exists, a further request neither switches to it nor repeats the advice.
  if (page != kIdGamesSetup || Page(kIdGamesSetup)) return 0;
  OpenPage(kIdGamesSetup);
  return Advise(text::kSetupAddGames, 0);
}

LRESULT CSetupDlg::Advise(WPARAM advice, LPARAM) {
  ShowMessageBox(LoadLangString(text::kSetupNeedsGames) + " " + LoadLangString(unsigned(advice)), MessageStyle::kBare);
  return 0;
}

LRESULT CSetupDlg::UpdateAccess(WPARAM enable, LPARAM) {
  EnableWindow(enable);
  return 0;
}

// The page comes first: the hub gives the keyboard back to the box that had it, which must be enabled by then.
void CSetupDlg::EnableAll(bool on) {
  if (chained_child_) chained_child_->EnableWindow(on);
  EnableWindow(on);
}

// ---- Saving and cancelling

void CSetupDlg::OnClickSetupSave() {
  // In kClosed the pages are gone and the hub is leaving, so a second SAVE must not start the
  // steps again.
  if (save_step_ == kClosed) return;
  EnableAll(false);
  save_step_ = kAskDetails;
  // Both values are 0, which OnQuit() takes as the signal for the first step.
  PostMessage(kQuitMessage);
}

// The wizard reads the saved settings, so it starts only when they have been written.
void CSetupDlg::SaveAndRunGamesWizard() {
  run_wizard_ = true;
  OnClickSetupSave();
}

// Code 0 moves the save on, whether the hub posted it or a page has finished. A page id with
// another code stops the save and shows the page that objected. Id 0 with another code starts a
// save that also registers the card.
LRESULT CSetupDlg::OnQuit(WPARAM page, LPARAM code) {
  if (!code) {
    NextSaveStep();
  } else if (page) {
    // The wizard flag is cleared too, or a later plain SAVE would still start the wizard.
    register_card_ = run_wizard_ = false;
    save_step_ = kAskDetails;
    EnableAll(true);
    if (Page(CTSDIALOG_ID(page))) OpenPage(CTSDIALOG_ID(page));
  } else {
    register_card_ = true;
    OnClickSetupSave();
  }
  return 0;
}

// The step is advanced before the page is asked, so the answer only has to call this again. Pages
// that aren't open are passed over. With only the security page open, steps 0 and 1 find nothing,
// step 2 posts to it and leaves save_step_ at kWrite, and its answer leads to Finish().
void CSetupDlg::NextSaveStep() {
  constexpr CTSDIALOG_ID kAsked[kWrite] = {kIdYourDetails, kIdConnectionSetup, kIdSecurity};
  while (save_step_ < kWrite) {
    const int step = save_step_++;
    // The card becomes the billing method only when its registration has succeeded.
    if (step == kAskDetails && register_card_) {
      settings().billing = billing_at_open_;
      // The details page is still asked in this round. Going from 1 to 2 leaves out the connection
      // page.
      save_step_ = kAskParental;
    }
    if (CTSDialog* page = Page(kAsked[step])) return void(page->PostMessage(kQuitMessage, 0, register_card_));
  }
  // In kClosed neither the loop nor this line acts, so a late answer changes nothing.
  if (save_step_ == kWrite) Finish();
}

void CSetupDlg::Finish() {
  // The server page must hand over its protocol while it still exists and before the settings are
  // written.
  if (auto* server = dynamic_cast<CServerSetupDlg*>(Page(kIdServerSetup))) server->SaveProtocol();
  DestroyPages();
  ShowWindow(SW_HIDE);
  // A failed save is only reported: the language check, the wizard and the report to the parent
  // still follow.
  if (!settings().Save()) ShowMessageBox(text::kSetupSaveFailed);
  if (settings().language != state().language_code) ShowMessageBox(text::kSetupRestart, MessageStyle::kError);
  if (run_wizard_) RunGamesWizard();
  ReportToParent(register_card_);
}

void CSetupDlg::RunGamesWizard() {
  // Going through c_str() ends the command at its first null character.
  const std::string command = ReadTessarilRegistry("", "GamesWizard").c_str();
  app().event_log.LogEvent(this, operation(), "Launching game wizard: " + command);
  if (const HANDLE wizard = CreateProcess(SplitCommandLine(command)))
    CloseHandle(wizard);
  else
    ShowMessageBox(text::kGamesNoWizard);
}

void CSetupDlg::OnClickSetupCancel() {
  using Selection = CTSRegistry::Selection;
  EnableAll(false);
  // The pages go before the settings are read again, so none of them is open on values that are
  // being replaced.
  DestroyPages();
  if (!settings().Load(state().GetState() > CTSSTATE_STATE::kConnected ? Selection::kKeep : Selection::kReload))
    ShowMessageBox(text::kSetupReloadFailed);
  ReportToParent(register_card_);
}

void CSetupDlg::DestroyPages() {
  // The hub's own records are cleared before the first page is destroyed: while the pages go,
  // Page() finds nothing, no page counts as shown, and a quit message takes no step.
  save_step_ = kClosed;
  chained_child_ = nullptr;
  for (auto& [id, page] : std::exchange(pages_, {})) DestroyChild(page);
}

}  // namespace games
