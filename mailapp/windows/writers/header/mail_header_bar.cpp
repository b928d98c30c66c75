/*
 * Shows the addressees of a mail in one of two fields that share a place, a plain edit for one
 * address and a list for several, and keeps the counter in the label up to date. ShowTo switches
 * between them, and is_list_ tells Addressees which one to read. The fields hold decoded names, so
 * addresses are decoded on the way in and encoded before they are counted or stored.
 */
#include "mailapp/windows/writers/header/mail_header_bar.h"

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/commands.h"
#include "mailapp/windows/writers/doc_w_mail.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using namespace layout;

constexpr unsigned kMailHeaderDialog = 1460;
constexpr int kLabelWidth = 12, kStatusWidth = 20;

const DialogTable kMailHeader{
    kMailHeaderDialog,
    "",
    {.page = true},
    Row{Column{Row{Label{MailHeaderBar::kToLabel, "&To:"}.Width(kLabelWidth), Edit{MailHeaderBar::kTo}},
               Row{Label{WriterBar::kSubjectLabel, "S&ubject:"}.Width(kLabelWidth),
                   Edit{WriterBar::kSubject}.Style(ES_NOHIDESEL)}},
        Button{command::kEditHeader, "Edit mail\nhea&der"},
        Column{Check{MailHeaderBar::kMime, "Send M&IME message"},
               Label{WriterBar::kStatus, ""}.Plain().Lines(2).Width(kStatusWidth)}}};

}  // namespace

std::string RecipientCounter(std::size_t direct, std::size_t copies) {
  // Copies are shown even without a direct recipient, as "(0+2)".
  if (copies) return core::FormatStr("(%1!ld!+%2!ld!)", direct, copies);
  return direct > 1 ? core::FormatStr("(%1!ld!)", direct) : "";
}

MailHeaderBar::MailHeaderBar() : WriterBar(kMailHeaderDialog) {}

const MessageMap& MailHeaderBar::Messages() {
  static const MessageMap map{WriterBar::Messages(),
                              {
                                  On(WM_SIZE, &MailHeaderBar::OnSize),
                                  OnControl(kTo, EN_CHANGE, &MailHeaderBar::OnToChange),
                                  OnCommand(kMime, &MailHeaderBar::OnMimeClicked),
                              }};
  return map;
}

bool MailHeaderBar::SetUp(const items::ReplyBuilder& header) {
  // The list must exist before ShowAddresses, which shows or hides it.
  if (!to_list_.Create(m_hWnd, kTo, kToList)) return false;
  to_list_.NotifyOfChanges([this] { OnToChange(); });
  ShowAddresses(header.GetTo());
  ShowMime(document().SendsMime());
  mime_.EnableWindow(!document().Resends());
  return true;
}

void MailHeaderBar::OnSize(UINT kind, int cx, int cy) {
  WriterBar::OnSize(kind, cx, cy);
  // The anchor has its new place only after the base class has laid out the bar.
  to_list_.FollowAnchor();
}

HWND MailHeaderBar::FirstEmptyField() {
  return !is_list_ && Addressees().empty() ? to_.m_hWnd : WriterBar::FirstEmptyField();
}

void MailHeaderBar::OnMimeClicked() { static_cast<DocWMail&>(document()).ChooseMime(mime_.GetCheck()); }

// ---- The To line

void MailHeaderBar::ShowAddresses(const std::vector<std::string>& entries) {
  ShowTo(DecodeNames(entries), is_form_open_ || CountAddresses(entries) > 1);
}

void MailHeaderBar::ShowTo(const std::vector<std::string>& entries, bool as_list) {
  // This is asked before anything is hidden, since the field that had the focus may be the one
  // that goes.
  const bool had_focus = GetFocus() == to_.m_hWnd || GetFocus() == to_list_.m_hWnd;
  // This is set before the filling, because changes there can lead to RefreshCounter, which reads
  // the field that is_list_ names.
  is_list_ = as_list;
  if (as_list) {
    to_list_.SetEntries(entries);
  } else {
    // Nothing is lost by taking the first entry, as both callers ask for the list when there are
    // several.
    to_.SetText(entries.empty() ? "" : entries.front());
    ShowHostOfAddress(to_);
  }
  to_list_.ShowField(as_list);
  to_.ShowWindow(as_list ? SW_HIDE : SW_SHOWNA);
  if (had_focus) ::SetFocus(as_list ? to_list_.m_hWnd : to_.m_hWnd);
  RefreshCounter();
}

std::vector<std::string> MailHeaderBar::Addressees() {
  if (is_list_) return to_list_.Entries();
  std::string line = to_.GetWindowText();
  core::CollapseBlanks(line, core::Blanks::kSingle);
  // The line stays one entry even if it holds several addresses with commas.
  return line.empty() ? std::vector<std::string>() : std::vector{line};
}

void MailHeaderBar::ReadInto(items::ReplyBuilder& header) {
  WriterBar::ReadInto(header);
  header.SetTo(EncodeNames(Addressees()));
}

void MailHeaderBar::SetHeaderFormOpen(bool open) {
  // The flag goes first, as the counter that ShowTo refreshes depends on it. The entries are read
  // before ShowTo changes the field, and they are decoded already, so ShowAddresses would be wrong
  // here.
  is_form_open_ = open;
  const std::vector<std::string> entries = Addressees();
  ShowTo(entries, open || entries.size() > 1);
}

void MailHeaderBar::OnToChange() {
  RefreshCounter();
  document().NoteChange();
}

void MailHeaderBar::RefreshCounter() {
  const items::ReplyBuilder& header = document().header();
  // An open form counts the copies itself.
  const std::size_t copies = is_form_open_ ? 0 : CountAddresses(header.GetCc()) + CountAddresses(header.GetBcc());
  // With two addresses in the line, one in Cc and one in Bcc, the label ends in "(2+2)". While the
  // form is open it is "(2)".
  const std::string counter = RecipientCounter(CountAddresses(EncodeNames(Addressees())), copies);
  SetDlgItemText(m_hWnd, kToLabel, LoadString(text::kToLabel) + (counter.empty() ? "" : " " + counter));
}

}  // namespace mailapp
