/*
 * Shows the server's messages and the choice of a host name as modal dialogs, whose results can be
 * cast to a SignUpOutcome because the buttons bear the outcomes' numbers. The message dialog
 * builds its table from the choices it is given. The host name dialog lists the entries with a
 * picture for the state of each, and asks NameList::Choice both to enable OK and to accept it, so
 * that only an available name gets through.
 */
#include "duvariv/signup/windows/reg_dialogs.h"

#include "duvariv/signup/windows/pictures.h"
#include "duvariv/signup/windows/strings.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {
namespace {

using namespace layout;

// IDOK and IDCANCEL are fixed by Windows, so the enumeration has to follow them. If its values are
// changed, the build stops here instead of a button being taken for another outcome.
static_assert(IDOK == static_cast<int>(SignUpOutcome::kContinue) &&
              IDCANCEL == static_cast<int>(SignUpOutcome::kCancel));

constexpr SIZE kPictureSize{28, 14};

const DialogTable kHostnameChoice{
    HostnameChoiceDialog::kNumber,
    "Select a Hostname",
    Label{"A name with a tick is free. Below a name that is taken, Zenor may offer others. &Select the one that you "
          "want, or press Redo to suggest new ones."}
        .Width(52),
    List{HostnameChoiceDialog::kList}.Lines(12).Style(LBS_OWNERDRAWFIXED),
    Buttons{IDOK, Button{HostnameChoiceDialog::kRedoButton, "&Redo..."}, IDCANCEL},
};

// What isn't allowed is left out, not greyed. At least one button has to remain, since
// OnInitDialog takes the first without a check.
Buttons AllowedButtons(const MessageChoices& choices) {
  Buttons buttons = Buttons{}.Centered();
  if (choices.OffersContinue()) buttons.parts.push_back(Button{IDOK, "Continue"});
  if (choices.may_cancel) buttons.parts.push_back(Button{IDCANCEL, "Cancel"});
  if (choices.may_abandon) buttons.parts.push_back(Button{RegMessageDialog::kAbandonButton, "Abandon"});
  return buttons;
}

unsigned PictureOf(const HostnameEntry& entry) {
  if (entry.is_suggestion) return entry.is_available ? picture::kSuggestionFree : picture::kSuggestionTaken;
  return entry.is_available ? picture::kAlternativeFree : picture::kAlternativeTaken;
}

}  // namespace

bool ConfirmAbandon(HWND owner) {
  return AlertAskId(owner, text::kAbandonTitle, AlertRequest(text::kAbandonQuestion)) == IDYES;
}

// ---- A message

RegMessageDialog::RegMessageDialog(HWND owner, const std::string& text, const MessageChoices& choices)
    : XModalDialog(kNumber, owner),
      choices_(choices),
      table_(kNumber, "Online registration", Edit{kText}.Lines(14).Width(70).ReadOnly(), AllowedButtons(choices)) {
  text_.SetText(text);
}

const MessageMap& RegMessageDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(), {OnCommand(kAbandonButton, &RegMessageDialog::OnAbandon)}};
  return map;
}

bool RegMessageDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  ::SetFocus(GetDlgItem(AllowedButtons(choices_).parts.front().id));
  // False tells Windows that the focus has been set already; with true it would move to the
  // default control.
  return false;
}

// Escape never goes on where the server has forbidden it.
void RegMessageDialog::OnCancel() {
  if (choices_.may_cancel) return EndDialog(IDCANCEL);
  // Without a Cancel button, Escape counts as Continue where that is offered, and otherwise as
  // Abandon.
  choices_.OffersContinue() ? EndDialog(IDOK) : OnAbandon();
}

// ---- The host name

const MessageMap& HostnameChoiceDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {OnCommand(kRedoButton, &HostnameChoiceDialog::OnRedo),
                               OnControl(kList, LBN_SELCHANGE, &HostnameChoiceDialog::OnSelection)}};
  return map;
}

bool HostnameChoiceDialog::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  // The first row is selected by code, which sends no LBN_SELCHANGE. Without this call OK would
  // stay enabled even if the first name is taken.
  OnSelection();
  return result;
}

void HostnameChoiceDialog::OnOK() {
  const HostnameEntry* entry = list_.Choice();
  // With a taken name, or none, the dialog stays open. The caller's string is written only below,
  // so Redo and Cancel leave it as it was.
  if (!entry) return;
  chosen_ = entry->name;
  EndDialog(IDOK);
}

void HostnameChoiceDialog::NameList::Attach() {
  constexpr int kGap = 4;
  // All rows have one height: 14 for the picture and 4 / 2 for the gap make 16, which leaves one
  // pixel above and one below it. The text begins at 28 + 4 = 32.
  SendMessage(LB_SETITEMHEIGHT, 0, kPictureSize.cy + kGap / 2);
  text_left_ = kPictureSize.cx + kGap;
  // A row's number serves as the index into the entries in DrawItem and Choice, so the list must
  // keep their order and must not be sorted.
  for (const HostnameEntry& entry : entries) AddString(entry.name);
  SetCurSel(0);
}

void HostnameChoiceDialog::NameList::DrawItem(const DRAWITEMSTRUCT& item) {
  if (item.itemID < 0) return;
  const HostnameEntry& entry = entries.at(static_cast<std::size_t>(item.itemID));
  DrawRow(item, entry.is_available);
  DrawIcon(item.hDC, item.rcItem.left + 1, item.rcItem.top + 1, LoadIcon(PictureOf(entry)), kPictureSize.cx,
           kPictureSize.cy);
}

const HostnameEntry* HostnameChoiceDialog::NameList::Choice() const {
  // The list box gives -1 when nothing is selected.
  if (GetCurSel() < 0) return nullptr;
  const HostnameEntry& entry = entries.at(static_cast<std::size_t>(GetCurSel()));
  return entry.is_available ? &entry : nullptr;
}

}  // namespace duvariv
