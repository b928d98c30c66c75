/*
 * Builds the channels page from the parts that the settings call for. A billing choice goes into
 * settings() at once and leads to a new channel list, because the marks there depend on it; the
 * new list in turn refreshes the games of the selected channel. Rows are translated through
 * billing_codes_ and listed_channels_, which must be filled together with their lists. The dial
 * prefix waits in its box until Finish, which runs when kQuitMessage arrives without a child's id.
 */
#include "games/setup/connection/connection_page.h"

#include "games/news/channel_info_dlg.h"
#include "games/setup/connection/modem_setup_dlg.h"
#include "outside/languages/english/setup.h"

namespace games {

// This is a plain substring search, so one setting can name several protocols, and a name that is
// part of a longer one matches too.
bool HasProtocol(const CTSRegistry& settings, std::string_view protocol) {
  return settings.protocol.find(protocol) != std::string::npos;
}

const MessageMap& CConnectionSetup::Messages() {
  using Self = CConnectionSetup;
  static const MessageMap map{HubPage::Messages(),
                              {
                                  On(kShowDialogMessage, &Self::ShowModemSetup),
                                  On(kQuitMessage, &Self::OnQuit),
                                  On(WM_SHOWWINDOW, &Self::UpdateChannelInfo),  // Other pages change the games' marks.
                                  OnControl(kChannelList, skin::kChanged, &Self::UpdateChannelInfo),
                                  OnCommand(kChannelList, &Self::OnChannelClick),
                                  OnCommand(kGamesList, &Self::OnGameClick),
                                  OnControl(kBillingList, skin::kChanged, &Self::OnBillingClick),
                                  OnCommand(kBillingList, &Self::OnBillingClick),
                                  OnCommand(kModemButton, &Self::OnModemButton),
                                  OnCommand(kRegisterButton, &Self::OnRegisterButton),
                              }};
  return map;
}

skin::Form CConnectionSetup::Layout() {
  using namespace skin;
  // The billing list is placed by ChannelLists, so without channels it is absent as well.
  // OnInitDialog stops early in the same case.
  const bool channels = !settings().channels.empty();
  prefix_.SetFilter(kDialPrefixCharacters);
  Items parts;
  if (channels) parts.push_back(ChannelLists());
  if (HasProtocol(settings(), kSerialProtocol))
    parts.push_back(Group({Explained(Note(text::kBillingModemNote), {Button(kModemButton, text::kBillingModem)})}));
  if (EditsDialPrefix()) parts.push_back(Group({Field(text::kBillingOutsideLine, Put(prefix_, kPrefixBox))}));
  if (!settings().card_applet_path.empty())
    parts.push_back(
        Group({Explained(Note(IsAustralian() ? text::kBillingBillingNote : text::kBillingRegisterNote),
                         {Button(kRegisterButton, IsAustralian() ? text::kBillingBilling : text::kBillingRegister)})}));
  return SetupPage(Title(channels ? text::kBillingChannelsTitle : text::kBillingModemTitle), std::move(parts));
}

skin::Item CConnectionSetup::ChannelLists() {
  using namespace skin;
  for (CTSListBox* list : {&channels_, &games_}) list->SetColumns({0, kRowHeight});
  Items below{Above(text::kBillingGames, Put(games_, kGamesList))};
  if (!IsAustralian()) below.push_back(Above(text::kBillingMethod, Put(billings_, kBillingList)));
  return Column({Above(text::kBillingChannels, Put(channels_, kChannelList)), Row(std::move(below))});
}

// With a serial connection the modem dialog has the prefix.
bool CConnectionSetup::EditsDialPrefix() const {
  return !HasProtocol(settings(), kSerialProtocol) && HasProtocol(settings(), kInternetProtocol);
}

bool CConnectionSetup::OnInitDialog() {
  InitDialog();
  prefix_.SetText(settings().modem.dial_prefix);
  if (settings().channels.empty()) return true;
  ListBillings();
  ListChannels();
  return true;
}

// ---- Billing

void CConnectionSetup::ListBillings() {
  // A method is offered only if some connection uses it. Connections with PR, PR and CC give two
  // rows, since AddBilling drops a code that it already has.
  for (const CTSProtocol& connection : settings().connections) {
    const std::string& code = connection.billing;
    if (code == kBillingPayAsYouGo) AddBilling(LoadLangString(text::kBillingByCall), code);
    if (code == kBillingCard) AddBilling(LoadLangString(text::kBillingByCard), code);
    if (code == kBillingProvider) AddBilling(settings().provider_name, code);
  }
  billings_.SetListIndex(billing_codes_.GetIndex(settings().billing));
}

// The name and the code are added together or not at all, so that a row number fits both lists.
void CConnectionSetup::AddBilling(const std::string& name, const std::string& code) {
  if (billing_codes_.GetIndex(code) >= 0) return;
  billings_.AddItem(skin::Escape(name));
  billing_codes_.push_back(code);
}

void CConnectionSetup::SelectBilling(std::string_view code) {
  settings().billing = code;
  billings_.SetListIndex(billing_codes_.GetIndex(code));
}

// A registered user who picks pay as you go is asked first, and No puts the card back. Without a
// CHAP secret the card can't stay chosen: the billing returns to pay as you go and the
// registration is offered instead.
void CConnectionSetup::OnBillingClick() {
  const int row = billings_.GetListIndex();
  if (row == CTSListBox::kNone) return;
  const std::string code = settings().billing = billing_codes_[std::size_t(row)];
  const bool registered = !settings().chap_secret.empty(), needs_card = !registered && code == kBillingCard;
  if (registered && code == kBillingPayAsYouGo && ShowMessageBox(text::kBillingRevert, MessageStyle::kConfirm) == IDNO)
    SelectBilling(kBillingCard);
  if (needs_card) SelectBilling(kBillingPayAsYouGo);
  // Both corrections above must come first, since the marks are worked out from the billing that
  // is in force now.
  ListChannels();
  if (needs_card) OnRegisterButton();
}

void CConnectionSetup::OnRegisterButton() {
  const unsigned question = settings().chap_secret.empty() ? text::kBillingRegisterFirst : text::kBillingRegisterAgain;
  if (ShowMessageBox(question, MessageStyle::kConfirm) == IDNO) return;
  // The message is posted, so this handler returns before the parent acts on it. In any other
  // state the user only gets a message.
  if (state().GetState() == CTSSTATE_STATE::kOffline)
    ::PostMessage(parent_window(), kQuitMessage, 0, true);
  else
    ShowMessageBox(text::kBillingRegisterOffline);
}

// ---- Channels

void CConnectionSetup::ListChannels() {
  channels_.ResetContent();
  listed_channels_.clear();
  for (std::size_t i = 0; i < settings().channels.size(); i++) {
    const CTSChannel& channel = settings().channels[i];
    // A channel left out here makes rows and indexes differ. If only the first of three is
    // skipped, listed_channels_ is {1, 2} and row 0 stands for channel 1.
    if (!settings().ProtocolSupport(channel.protocols)) continue;
    std::vector<std::string> cells{skin::Escape(channel.name)};
    if (settings().BillingSupport(channel.billing)) cells.push_back(Mark(skin::ListPicture::kSmile));
    channels_.AddItem(skin::Cells(cells));
    listed_channels_.push_back(i);
  }
  channels_.SetListIndex(0);
  UpdateChannelInfo();
}

// The pointer leads into settings().channels and holds only until that vector changes. It is null
// when no row is selected.
const CTSChannel* CConnectionSetup::SelectedChannel() const {
  const int row = channels_.GetListIndex();
  return row == CTSListBox::kNone ? nullptr : &settings().channels[listed_channels_[std::size_t(row)]];
}

void CConnectionSetup::UpdateChannelInfo() {
  games_.ResetContent();
  const CTSChannel* const channel = SelectedChannel();
  if (!channel) return;
  for (const std::string& code : channel->games) {
    std::vector<std::string> cells{skin::Escape(code)};
    // A code that the settings don't know, or a game that isn't selected, is listed without a
    // mark. A selected game gets the barred picture when its rating isn't allowed.
    if (const CTSGame* game = settings().games.GetGame(code); game && game->selected)
      cells.push_back(Mark(settings().GameRatingOk(*game) ? skin::ListPicture::kSmile : skin::ListPicture::kBarred));
    games_.AddItem(skin::Cells(cells));
  }
}

void CConnectionSetup::OnChannelClick() {
  UpdateChannelInfo();
  const ChannelInfoRequest request{.asker = m_hWnd, .channel = SelectedChannel(), .may_connect = false};
  if (!request.channel) return;
  // This follows the null check, so the hub isn't disabled when there is nothing to show. The
  // request lives on this stack, and SendMessage keeps it alive only until the main window has
  // handled it.
  UpdateAccess(false);
  AfxGetMainWnd()->SendMessage(kShowDialogMessage, kIdChannelInfo, LPARAM(&request));
}

// ---- The modem dialog, and reports

void CConnectionSetup::OnModemButton() {
  if (!chained_child_) OpenDialog(new CModemSetupDlg(this));
}

void CConnectionSetup::ShowModemSetup() {
  OnModemButton();
  ShowMessageBox(text::kBillingModemAdvice, MessageStyle::kBare);
}

LRESULT CConnectionSetup::OnQuit(WPARAM child, LPARAM) {
  // Zero asks the page itself to end; any other value is the id of a child that has ended.
  if (!child) return Finish(), 0;
  CloseDialog();
  if (child == kIdChannelInfo) SetFocus();
  if (child == kIdModemSetup && state().setup_first && settings().games.GetSelectionCount() == 0)
    ::PostMessage(parent_window(), kShowDialogMessage, kIdGamesSetup);
  return 0;
}

void CConnectionSetup::Finish() {
  const bool refused =
      settings().billing == kBillingCard && (settings().chap_secret.empty() || settings().chap_user.empty());
  if (refused) {
    // The page can go away while the message box is open. The copied handle is therefore tested
    // before any member is touched.
    const HWND window = m_hWnd;
    ::SendMessage(parent_window(), kQuitMessage, dialog_id(), true);  // It must be enabled to get the keyboard back.
    ShowMessageBox(text::kBillingNotRegistered, MessageStyle::kNotice);
    if (IsWindow(window) && billings_.m_hWnd) billings_.SetFocus();
    return;
  }
  // Without its own box the page must leave the prefix alone, or it would overwrite the one from
  // the modem dialog.
  if (EditsDialPrefix()) settings().modem.dial_prefix = prefix_.GetText();
  ReportToParent(false);
}

}  // namespace games
