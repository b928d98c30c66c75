/*
 * Shows one spelling error at a time in a modeless dialog and passes the user's answer to a
 * SpellDialogClient. Open makes the dialog or returns the one that exists, and ShowError then
 * fills it for an error and proposes a replacement. Typing and choosing ask the client's checker
 * for a verdict and, after a pause in typing, for new suggestions. OnButton turns each button into
 * a call to the client. Most handlers use client_ and error_, so ShowError has to come before
 * them. EnableButtons switches between work on an error and the state that offers to resume.
 */
#include "mailapp/editor/spelling/windows/spell_dialog.h"

#include <utility>

#include "core/base/format.h"
#include "mailapp/editor/spelling/windows/choice_lists.h"
#include "mailapp/editor/spelling/windows/strings.h"
#include "platform/base/clock.h"
#include "platform/base/resources.h"
#include "platform/frame/standard_commands.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/draw/draw_image.h"

namespace mailapp {
namespace {

using namespace layout;
using Dialog = SpellDialog;

constexpr std::size_t kMostSuggestions = 20;
constexpr unsigned kRightGlyph = 3515, kWrongGlyph = 3516;
enum Timer : unsigned { kSuggestTimer = 1, kCopyTimer = 2 };
constexpr unsigned kSuggestMs = 1000, kCopyMs = 100;

// The places are fixed, since the check box and the button to resume come and go.
const DialogTable kTable{
    Dialog::kDialog,
    "",
    {.width = 318, .height = 90},
    Label{Dialog::kKindLabel, ""}.Right().At(5, 9, 60, 9),
    Edit{Dialog::kError}.ReadOnly().NoTab().At(69, 7, 112, 13),
    Check{Dialog::kFullStop, "Include trailing &full stop"}.Hidden().At(199, 8, 112, 11),
    Label{"Cha&nge to:"}.Right().At(5, 27, 60, 9),
    Combo{Dialog::kChangeTo}.Editable().Lines(12).At(69, 25, 112, 13),
    Button{Dialog::kVerdict, ""}.OwnerDrawn().NoTab().Disabled().At(183, 25, 13, 13),
    Button{Dialog::kChange, "&Change"}.Default().At(199, 25, 54, 14),
    Button{Dialog::kChangeAll, "Change A&ll"}.At(257, 25, 54, 14),
    Button{Dialog::kAdd, "&Add to dictionary"}.At(7, 43, 76, 14),
    Combo{Dialog::kDictionaries}.At(87, 44, 94, 13),
    Button{Dialog::kIgnore, "&Ignore"}.At(199, 43, 54, 14),
    Button{Dialog::kIgnoreAll, "I&gnore All"}.At(257, 43, 54, 14),
    Button{Dialog::kResume, "&Resume spell checking"}.Hidden().At(7, 69, 96, 14),
    Button{Dialog::kOptions, "&Options..."}.At(141, 69, 54, 14),
    Button{IDCANCEL, "Close"}.At(199, 69, 54, 14),
    Button{ID_HELP, "&Help"}.At(257, 69, 54, 14),
};

// Set by Open and cleared by the destructor, so it is null while no dialog exists.
SpellDialog* current_dialog = nullptr;

// There is no default label, so a compiler that checks switches over enums can report a kind that
// was added but not handled here.
unsigned LabelFor(SpellErrorKind kind) {
  switch (kind) {
    case SpellErrorKind::kNotInDictionary:
      return text::kNotInDictionary;
    case SpellErrorKind::kRepeatedWord:
      return text::kRepeatedWord;
    case SpellErrorKind::kCapitalisation:
    case SpellErrorKind::kSentenceStartCapital:
      return text::kCapitalisation;
    case SpellErrorKind::kMissingSpaces:
      return text::kMissingSpaces;
    case SpellErrorKind::kArticleMismatch:
      return text::kArticleError;
    case SpellErrorKind::kOther:
      break;
  }
  return text::kSpellingError;
}

}  // namespace

SpellDialog::ErrorField::ErrorField(SpellDialog& dialog)
    : XEdit(dialog, kError, {.grey_read_only = true}), dialog_(dialog) {}

const MessageMap& SpellDialog::ErrorField::Messages() {
  static const MessageMap map{XEdit::Messages(),
                              {
                                  On(WM_LBUTTONDOWN, &ErrorField::OnLButtonDown),
                                  On(WM_MOUSEMOVE, &ErrorField::OnMouseMove),
                                  On(WM_LBUTTONUP, &ErrorField::OnLButtonUp),
                              }};
  return map;
}

bool SpellDialog::ErrorField::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  // An edit control that is read-only or disabled asks for its colours with WM_CTLCOLORSTATIC, any
  // other with WM_CTLCOLOREDIT.
  if (!is_highlighted_ || (message != WM_CTLCOLOREDIT && message != WM_CTLCOLORSTATIC))
    return XEdit::OnChildNotify(message, wparam, lparam, result);
  const HDC dc = reinterpret_cast<HDC>(wparam);
  SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
  SetBkColor(dc, GetSysColor(COLOR_HIGHLIGHT));
  // The brush fills the area around the text. It belongs to the system, so it must not be deleted.
  if (result) *result = LRESULT(GetSysColorBrush(COLOR_HIGHLIGHT));
  return true;
}

void SpellDialog::ErrorField::Highlight(bool on) {
  if (std::exchange(is_highlighted_, on) != on) Invalidate();
}

void SpellDialog::ErrorField::OnLButtonDown(UINT, POINT) {
  // Makes the field act like a button. With the capture, moves outside it still arrive, so the
  // highlight can show whether a release would count.
  SetCapture();
  Highlight(true);
}

void SpellDialog::ErrorField::OnMouseMove(UINT, POINT at) {
  Highlight(GetCapture() == m_hWnd && PtInRect(GetClientRect(), at));
}

void SpellDialog::ErrorField::OnLButtonUp(UINT, POINT at) {
  if (GetCapture() != m_hWnd) return;
  ReleaseCapture();
  Highlight(false);
  // The word is copied by OnTimer 100 ms later. EnableButtons stops the timer if another error is
  // shown before that.
  if (PtInRect(GetClientRect(), at)) dialog_.SetTimer(kCopyTimer, kCopyMs);
}

SpellDialog* SpellDialog::Current() { return current_dialog; }

SpellDialog* SpellDialog::Open(HWND owner) {
  if (current_dialog) return current_dialog;
  current_dialog = new SpellDialog;
  // A dialog that can't be made deletes itself.
  if (current_dialog->Create(kDialog, owner)) current_dialog->CenterWindow(owner);
  // Null if Create failed, since the destructor has cleared the pointer by then. Callers have to
  // expect that.
  return current_dialog;
}

SpellDialog::~SpellDialog() { current_dialog = nullptr; }

const MessageMap& SpellDialog::Messages() {
  static const MessageMap map{XModelessDialog::Messages(),
                              {
                                  On(WM_SETFOCUS, &SpellDialog::OnSetFocus),
                                  On(WM_DRAWITEM, &SpellDialog::OnDrawItem),
                                  On(WM_TIMER, &SpellDialog::OnTimer),
                                  OnCommandRange(kChange, kOptions, &SpellDialog::OnButton),
                                  OnCommand(kResume, &SpellDialog::OnButton),
                                  OnCommand(kFullStop, &SpellDialog::OnFullStop),
                                  OnControl(kChangeTo, CBN_EDITCHANGE, &SpellDialog::OnEdited),
                                  OnControl(kChangeTo, CBN_SELCHANGE, &SpellDialog::OnSuggestionChosen),
                                  OnControl(kChangeTo, CBN_DBLCLK, &SpellDialog::OnSuggestionDoubleClick),
                                  OnControl(kDictionaries, CBN_SELCHANGE, &SpellDialog::OnDictionaryChosen),
                              }};
  return map;
}

void SpellDialog::ShowError(SpellDialogClient& client, const TextError& error, std::string_view text_name,
                            bool before_posting) {
  client_ = &client;
  error_ = error;
  SetWindowText(core::FormatRes(text::kCorrectSpellingFor, text_name, LanguageName(error.language)));
  ::SetWindowText(GetDlgItem(kKindLabel), LoadString(LabelFor(error.kind)));
  FillDictionaryCombo(dictionaries_, client.checker().options(), error.language);
  const std::vector<std::string> suggestions = client.checker().FillSuggestions(error, kMostSuggestions);
  ListSuggestions(suggestions);
  // "Change" must not delete a word only because nothing resembles it.
  const bool is_unknown = error.kind == SpellErrorKind::kNotInDictionary;
  // Without suggestions an unknown word is proposed unchanged. Other kinds, such as a repeated
  // word, get an empty field.
  proposal_ = !suggestions.empty() ? suggestions.front() : is_unknown ? error.word : "";
  // The waiting time starts only when the dialog is about to appear, not with each further error
  // in a visible one.
  if (!IsWindowVisible()) {
    opened_at_ = GetTickCount();
    constexpr DWORD kTimesIfUnexpected = 4;
    // With a reading time of 500 ms, Enter would be held back for 2000 ms before posting and for
    // 500 ms otherwise.
    surprise_ = uikit::GetAlertReadingTime() * (before_posting ? kTimesIfUnexpected : 1);
    typing_ = {};
    typing_.Show(opened_at_);
  }
  // Must be reset before Propose, which doesn't touch a field the user has edited.
  was_edited_ = false;
  full_stop_.SetCheck(0);
  full_stop_.ShowWindow(error.after.starts_with('.') ? SW_SHOWNA : SW_HIDE);
  Propose();
  EnableButtons(true);
  if (IsWindowVisible()) FocusChangeTo();
}

// Who presses Ctrl+T, and Enter when a box comes up, expects to be asked whether to post. No name in the letter may be
// changed before he has seen that this is another question.
bool SpellDialog::PreTranslateMessage(const MSG& message) {
  if (typing_.Drops(message)) return true;
  // The signed difference survives the wrap of the tick count: opened at 0xFFFFFF00, a message at
  // 0x00000100 is 512 ms late. A message from before the opening gives a negative value and counts
  // as early too.
  const bool is_early = int(message.time - opened_at_) < int(surprise_);
  if (message.message == WM_KEYDOWN && message.wParam == VK_RETURN && is_early) return true;
  return XModelessDialog::PreTranslateMessage(message);
}

void SpellDialog::OnSetFocus(HWND) {
  // The dialog can get the focus before the first ShowError has set client_.
  if (client_) client_->ShowCheckedText();
  Default();
}

// Unlike a plain SetFocus, this message also lets the dialog manager keep the default button up to
// date.
void SpellDialog::FocusChangeTo() { SendMessage(WM_NEXTDLGCTL, change_to_.m_hWnd, true); }

void SpellDialog::Propose() {
  error_field_.SetText(ErrorText());
  if (was_edited_) return;
  // With the box ticked, "word" is proposed as "word."; an empty proposal gets no full stop.
  change_to_.SetWindowText(proposal_.empty() || !WithFullStop() ? proposal_ : proposal_ + ".");
  ShowVerdict(true);
}

void SpellDialog::ListSuggestions(const std::vector<std::string>& suggestions) {
  // One by one, since emptying the list would empty the field too.
  while (change_to_.GetCount() > 0) change_to_.DeleteString(0);
  for (const std::string& suggestion : suggestions) change_to_.AddString(suggestion);
}

void SpellDialog::EnableButtons(bool on) {
  // A timer still running belongs to the previous state, and would overwrite the field or the list
  // of a new error.
  for (const unsigned timer : {kSuggestTimer, kCopyTimer}) KillTimer(timer);
  // Acting on all occurrences, or adding the word, needs an error that is wrong wherever it
  // stands. Adding also needs a dictionary to choose.
  const bool is_word = on && error_.IsWrongEverywhere(), can_add = is_word && dictionaries_.GetCount() > 0;
  for (const auto& [id, enabled] : std::initializer_list<std::pair<unsigned, bool>>{{kError, on},
                                                                                    {kChangeTo, on},
                                                                                    {kFullStop, on},
                                                                                    {kChange, on},
                                                                                    {kIgnore, on && !error_.is_ignored},
                                                                                    {kChangeAll, is_word},
                                                                                    {kIgnoreAll, is_word},
                                                                                    {kAdd, can_add},
                                                                                    {kDictionaries, can_add}})
    ::EnableWindow(GetDlgItem(id), enabled);
  ::ShowWindow(GetDlgItem(kResume), on ? SW_HIDE : SW_SHOWNA);
  // Enter follows the visible state, and OnOK makes the same choice.
  SendMessage(DM_SETDEFID, on ? kChange : kResume);
}

void SpellDialog::ShowVerdict(bool is_right) {
  // Judge runs at each change of the field, so the mark is repainted only when the verdict
  // differs.
  if (std::exchange(is_right_, is_right) != is_right) ::InvalidateRect(GetDlgItem(kVerdict), nullptr, true);
}

void SpellDialog::Judge(const std::string& replacement) {
  ShowVerdict(!client_->checker().StillWrongAfter(error_, replacement));
}

void SpellDialog::OnDrawItem(UINT id, DRAWITEMSTRUCT& item) {
  if (id != kVerdict) return XModelessDialog::OnDrawItem(id, item);
  FillRect(item.hDC, item.rcItem, GetSysColorBrush(COLOR_BTNFACE));
  RECT area = item.rcItem;
  uikit::DrawGlyphInRect(item.hDC, is_right_ ? kRightGlyph : kWrongGlyph, &area,
                         uikit::kAlignCenter | uikit::kAlignMiddle);
}

void SpellDialog::OnEdited() {
  was_edited_ = true;
  Judge(change_to_.GetWindowText());
  // Setting a running timer starts it anew, so the suggestions are looked up once typing has
  // paused for a second.
  SetTimer(kSuggestTimer, kSuggestMs);
}

void SpellDialog::OnSuggestionChosen() {
  // A refill now would take away the list the user is choosing from.
  KillTimer(kSuggestTimer);
  // When this notice comes, the field still holds the old text, so the new one is read from the
  // list.
  if (const int index = change_to_.GetCurSel(); index >= 0) Judge(change_to_.GetLBText(index));
}

// The list is still at work, and the change may end the dialog.
void SpellDialog::OnSuggestionDoubleClick() { PostMessage(WM_COMMAND, kChange); }

void SpellDialog::OnTimer(UINT id) {
  // Windows timers repeat until they are killed; these are meant to fire once.
  KillTimer(id);
  if (id == kCopyTimer) {
    change_to_.SetWindowText(ErrorText());
    ShowVerdict(false);
    FocusChangeTo();
  }
  // GetSuggestions isn't told a language, so the checker has to be set to that of the error first.
  // After a copy this runs too, and lists suggestions for the copied text.
  client_->checker().SelectLanguage(error_.language);
  ListSuggestions(client_->checker().GetSuggestions(change_to_.GetWindowText(), kMostSuggestions));
}

void SpellDialog::OnFullStop() { Propose(); }

void SpellDialog::OnDictionaryChosen() {
  // Goes straight into the checker's options, for this language only, without waiting for the Add
  // button.
  client_->checker().options().add_to[error_.language] = SelectedId(dictionaries_, kNoDictionary);
}

void SpellDialog::OnButton(UINT id) {
  // A command can arrive without a click on the button: the one posted by a double click may come
  // when the button has been disabled.
  if (!::IsWindowEnabled(GetDlgItem(id))) return;
  KillTimer(kSuggestTimer);
  std::string replacement = change_to_.GetWindowText();
  // Each case returns with its call to the client, which may end the dialog. No member may be used
  // after that call.
  switch (id) {
    case kChange:
      return client_->ChangeFromDialog(replacement, WithFullStop());
    case kChangeAll:
      // The other occurrences have no full stop to replace.
      if (WithFullStop() && replacement.ends_with('.')) replacement.pop_back();
      return client_->ChangeAllFromDialog(replacement);
    case kIgnore:
      return client_->IgnoreFromDialog();
    case kIgnoreAll:
      return client_->IgnoreAllFromDialog(ErrorText());
    case kAdd:
      return client_->AddFromDialog(ErrorText(), SelectedId(dictionaries_, kNoDictionary));
    case kOptions:
      return client_->OptionsFromDialog(m_hWnd);
    case kResume:
      return client_->ResumeFromDialog();
  }
}

void SpellDialog::OnOK() { OnButton(::IsWindowEnabled(GetDlgItem(kChange)) ? kChange : kResume); }
// Doesn't close the window itself; that is left to the client.
void SpellDialog::OnCancel() { client_->SpellDialogClosed(); }

}  // namespace mailapp
