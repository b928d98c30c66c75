// Checking while the user types, the menu of a marked word, languages and options.
#include "mailapp/editor/spelling/windows/view_spelling.h"

#include <utility>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "mailapp/commands.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/spelling/spelling_document.h"
#include "mailapp/editor/spelling/strings.h"
#include "mailapp/editor/spelling/windows/dictionaries_page.h"
#include "mailapp/editor/spelling/windows/language_dialog.h"
#include "mailapp/editor/spelling/windows/strings.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/view_document.h"
#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "platform/menus/menu.h"
#include "platform/window/caps_lock.h"

namespace mailapp {
namespace {

// Both ends of the range are suggestions, hence the 1. More suggestions than this would run into
// the ids of other commands.
constexpr std::size_t kMenuSuggestions = command::kLastSuggestion - command::kFirstSuggestion + 1;

// A menu takes a single ampersand as the mark of an access key, so each one is doubled: "R&D"
// becomes "R&&D".
std::string AsMenuText(std::string_view word) {
  std::string caption;
  for (const char character : word) caption.append(character == '&' ? 2 : 1, character);
  return caption;
}

}  // namespace

void InstallEditorSpelling() {
  SetSpellingFactory([](EView& view) { return std::make_unique<ViewSpelling>(view); });
}

// The document's options must be in place before the text is marked. A document that is no
// SpellingDocument leaves the checker with the options it was built with.
ViewSpelling::ViewSpelling(EView& view) : view_(view), checker_(view.text()) {
  if (auto* const document = dynamic_cast<SpellingDocument*>(&view.document())) document->LoadSpellOptions(checker_);
  checker_.MarkWholeText();
  ShowLanguage();
}

// The dialog holds a plain pointer to its client, so it may not outlive this object.
ViewSpelling::~ViewSpelling() {
  if (SpellDialog* const dialog = OwnDialog()) dialog->DestroyWindow();
}

// The cast gives null for a view without spelling as well as for another kind of TextSpelling.
ViewSpelling* ViewSpelling::Of(const EView& view) { return dynamic_cast<ViewSpelling*>(view.spelling()); }

// OnWordCommand gets a whole range of ids and tells them apart itself, so the commands of the word
// menu must stay within that range in commands.h.
const MessageMap& ViewSpelling::Messages() {
  static const MessageMap map{
      TextSpelling::Messages(),
      {
          OnCommand(command::kCheckSpelling, &ViewSpelling::OnCheckSpelling),
          OnCommand(command::kSpellingOptions, &ViewSpelling::OnOptions),
          OnCommand(command::kLanguage, &ViewSpelling::OnLanguage),
          OnUpdate(command::kLanguage, &ViewSpelling::OnUpdateCommand),
          OnCommandRange(command::kFirstSuggestion, command::kCapitaliseSentence, &ViewSpelling::OnWordCommand),
          OnUpdateRange(command::kFirstSuggestion, command::kNoSuggestions, &ViewSpelling::OnUpdateCommand),
      }};
  return map;
}

// ---- Typing

void ViewSpelling::Autocorrect(TextOffset typed) {
  // The low bit of GetKeyState is the toggle state of the key, not whether it is held down.
  if (checker_.AutocorrectBefore(typed, GetKeyState(VK_CAPITAL) & 1)) SwitchCapsLockOff();
}

void ViewSpelling::OnTyped(TextRange typed) {
  // The exchange uses the language up: it goes to the first text typed after the choice, and must
  // be read before OnEdited clears it.
  if (const auto language = std::exchange(pending_language_, std::nullopt))
    checker_.text().ApplyLanguageRange(typed, *language);
  const std::optional<TextRecord> first = checker_.text().At(typed.begin);
  // A letter or an apostrophe may carry the word on, as in "don't". Anything else ends it, so
  // "hELLO" is left alone until the space after it arrives.
  if (first && !IsLetter(first->text[0]) && first->text[0] != '\'') Autocorrect(typed.begin);
  OnEdited();
  // This must follow OnEdited, which clears the offset.
  typed_up_to_ = view_.GetCaretOffset();
}

// An edit or a caret move makes the walk, the waiting language and the error of the menu out of
// date, so all are dropped together. The caret is passed on so that a word still being typed isn't
// marked yet.
void ViewSpelling::OnEdited() {
  ResetSpellWalk();
  pending_language_.reset();
  typed_up_to_.reset();
  menu_error_.reset();
  checker_.CheckSpanNow(view_.GetCaretOffset());
  ShowLanguage();
}

// Equal offsets are no move. Treating them as one would throw away a language just chosen and the
// record of what was typed last.
void ViewSpelling::OnCaretMoved(TextOffset from, TextOffset to) {
  if (from != to) OnEdited();
}

void ViewSpelling::OnPause() {
  // A word in the wrong capitals needn't be finished to be recognised, but one letter alone may be meant.
  const TextOffset caret = view_.GetCaretOffset();
  // An empty typed_up_to_ equals no offset, so this holds only while the caret stands where typing
  // left it.
  if (typed_up_to_ == caret && (GetKeyState(VK_CAPITAL) & 1) && checker_.WidenToWords({caret, caret}).size() > 1)
    Autocorrect(caret);
  checker_.CheckSpanNow({});
}

// Windows gives the same number to everyone who registers this name. The message is posted, so the
// recheck waits until the focus change is over.
void ViewSpelling::OnSetFocus() { view_.PostMessage(RegisterWindowMessage("LarkmoorSpellCheck"), true); }
void ViewSpelling::OnKillFocus() { checker_.CheckSpanNow({}); }

// Showing an error moves the focus, so messages can come in during a pass. They are dropped, or a
// second check would start inside the first.
void ViewSpelling::OnSpellCheckMessage(bool recheck) {
  if (in_pass_) return;
  if (!recheck) return OnCheckSpelling();
  if (checker_.NeedsRecheck()) checker_.MarkWholeText();
}

// ---- Languages

LanguageId ViewSpelling::LanguageAtCaret() const {
  const TextRange selection = view_.GetSelection();
  // With a selection the bool adds 1, so the language is that of the first selected character: a
  // selection from 2 to 7 asks at 3, a bare caret at 2 asks at 2.
  return pending_language_.value_or(
      checker_.LanguageOr(checker_.text().LanguageAt(selection.begin + !selection.empty())));
}

void ViewSpelling::ShowLanguage() {
  if (checker_.text().language_written() || pending_language_)
    view_.document().SetHeaderLabel(core::FormatRes(text::kLanguageLabel, LanguageName(LanguageAtCaret())));
}

// Without a selection the language only waits for OnTyped, and is forgotten if the caret moves
// first.
void ViewSpelling::SetSelectionLanguage(LanguageId language) {
  if (view_.HasSelection()) {
    const core::BusyCursor busy;
    checker_.text().ApplyLanguageRange(view_.GetSelection(), language);
    checker_.CheckSpanNow({});
  } else {
    pending_language_ = language;
  }
  ShowLanguage();
}

void ViewSpelling::OnLanguage() {
  LanguageDialog dialog(view_, LanguageAtCaret());
  if (dialog.DoModal() == IDOK) SetSelectionLanguage(dialog.language());
}

// ---- Options

std::string ViewSpelling::Title() const { return GetWindowText(view_.GetParent()); }

void ViewSpelling::OnOptions() { SpellingOptions(view_); }

void ViewSpelling::SpellingOptions(HWND owner) {
  ResetSpellWalk();
  SpellOptions& options = checker_.options();
  // The checker's own options are changed through the reference, so the comparison below needs
  // copies made before the sheet opens.
  const SpellOptions former = options;
  const WordList formerly_ignored = checker_.ignore_list();
  uikit::XPropertySheet sheet(LoadString(text::kSpellingOptionsFor) + Title(), owner);
  SpellingPage spelling(sheet, options, &checker_.ignore_list());
  DictionariesPage dictionaries(sheet, options, spelling);
  sheet.AddPage(&spelling);
  sheet.AddPage(&dictionaries);
  if (sheet.DoModal() == IDOK) {
    spelling.Apply(options);
    dictionaries.Apply(options);
  }
  // This stands outside the IDOK branch because the page edits the ignore list directly. After
  // Cancel the options are equal, yet a word removed from the list must be marked again.
  if (options != former || checker_.ignore_list() != formerly_ignored || checker_.NeedsRecheck())
    checker_.MarkWholeText();
  if (options.show_ignored != former.show_ignored) view_.Invalidate();
  ShowLanguage();
}

// ---- The menu of a marked word

std::optional<TextError> ViewSpelling::MarkedWordAtCaret() {
  const TextRange selection = view_.GetSelection();
  std::optional<TextRange> word = checker_.text().FindMarkedRange(selection.begin, SpellMark::kError);
  // Errors come first. An ignored word gets the menu only while such words are shown.
  if (!word && ShowsIgnored()) word = checker_.text().FindMarkedRange(selection.begin, SpellMark::kIgnored);
  // A selection that is more than the word is there to be cut or copied.
  if (!word || selection.end > word->end) return {};
  std::optional<TextError> error = checker_.RecheckError(*word);
  // The mark was out of date, so others may be too, and the caller gets no error.
  if (!error) checker_.MarkWholeText();
  return error;
}

void ViewSpelling::AppendContextMenu(HMENU menu) {
  checker_.CheckSpanNow({});
  // The error and the suggestions outlive this call: OnUpdateCommand and OnWordCommand work from
  // them once the menu is up.
  menu_error_ = MarkedWordAtCaret();
  if (!menu_error_) return;
  const auto add = [&](unsigned id, unsigned caption) { AppendMenu(menu, MF_STRING, id, LoadString(caption)); };
  menu_suggestions_ = checker_.FillSuggestions(*menu_error_, kMenuSuggestions);
  if (menu_error_->kind == SpellErrorKind::kRepeatedWord) {
    add(command::kDeleteRepeatedWord, text::kMenuDeleteRepeatedWord);
  } else if (menu_error_->kind == SpellErrorKind::kSentenceStartCapital) {
    add(command::kCapitaliseSentence, text::kMenuCapitaliseSentence);
  } else {
    // Suggestions get consecutive ids, so OnWordCommand finds the index by subtracting the first.
    unsigned id = command::kFirstSuggestion;
    for (const std::string& suggestion : menu_suggestions_) AppendMenu(menu, MF_STRING, id++, AsMenuText(suggestion));
    if (menu_suggestions_.empty()) add(command::kNoSuggestions, text::kNoSuggestions);
  }
  AppendMenu(menu, MF_SEPARATOR);
  add(command::kIgnoreError, text::kMenuIgnoreError);
  if (menu_error_->IsWrongEverywhere()) {
    add(command::kIgnoreAllErrors, text::kMenuIgnoreAllErrors);
    add(command::kAddToDictionary, text::kMenuAddToDictionary);
  }
  AppendMenu(menu, MF_SEPARATOR);
  add(command::kShowSpellDialog, text::kMenuShowSpellDialog);
}

void ViewSpelling::OnUpdateCommand(CCmdUI& ui) {
  switch (ui.m_nID) {
    case command::kLanguage:
      return ui.Enable(GetFocus() == view_.m_hWnd);
    case command::kIgnoreError:
      return ui.Enable(menu_error_ && !menu_error_->is_ignored);
    case command::kAddToDictionary:
      return ui.Enable(menu_error_ && checker_.options().AddToDictionaryFor(menu_error_->language) != kNoDictionary);
    default:
      // The entry for no suggestions is only a notice, so it is always grey.
      return ui.Enable(menu_error_ && ui.m_nID != command::kNoSuggestions);
  }
}

void ViewSpelling::OnWordCommand(UINT id) {
  // Taking the error out lets it serve one command only, and keeps a copy that survives when
  // OnEdited clears the member.
  const std::optional<TextError> error = std::exchange(menu_error_, std::nullopt);
  if (!error) return;
  ResetSpellWalk();
  const auto change_to = [&](std::string_view replacement) {
    const TextOffset end = checker_.Change(error->range, replacement).end;
    checker_.CheckSpanNow({});
    view_.SelectRange({end, end});
  };
  switch (id) {
    case command::kIgnoreError:
      return checker_.Ignore(error->range);
    case command::kIgnoreAllErrors:
      return checker_.IgnoreAll(error->word);
    case command::kAddToDictionary:
      checker_.AddToDictionary(error->word, checker_.options().AddToDictionaryFor(error->language));
      return;
    case command::kShowSpellDialog:
      // The walk starts at the word itself, so that the dialog shows this error first.
      StartWalk({.start = error->range.begin, .show_ignored = ShowsIgnored()});
      return Continue();
    case command::kDeleteRepeatedWord:
      return change_to({});
    case command::kCapitaliseSentence:
      return change_to(error->correction);
    default:
      // The list may be shorter than the range of ids. With three suggestions only the first three
      // ids do anything.
      if (id - command::kFirstSuggestion < menu_suggestions_.size())
        change_to(menu_suggestions_[id - command::kFirstSuggestion]);
  }
}

}  // namespace mailapp
