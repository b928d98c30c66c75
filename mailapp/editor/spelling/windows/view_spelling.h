// The spelling check of one writer's window: the marks while the user types, the menu of a marked word, the walk of the
// spelling dialog, and the check before a message is sent.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mailapp/editor/model/text_mark.h"
#include "mailapp/editor/spelling/spell_walk.h"
#include "mailapp/editor/spelling/windows/spell_dialog.h"
#include "mailapp/editor/view/text_spelling.h"

namespace mailapp {

void InstallEditorSpelling();  // From now on, each view of a writer's text gets a ViewSpelling.

class ViewSpelling : public TextSpelling, private SpellDialogClient {
 public:
  explicit ViewSpelling(EView& view);
  ~ViewSpelling() override;
  static ViewSpelling* Of(const EView& view);  // Null when it checks no spelling.

  TextSpellChecker& checker() override { return checker_; }

  void OnTyped(TextRange typed) override;
  void OnEdited() override;
  void OnCaretMoved(TextOffset from, TextOffset to) override;
  void OnPause() override;
  void OnSetFocus() override;
  void OnKillFocus() override;
  void OnFindMessage() override { ResetSpellWalk(); }
  void OnSubjectFocus() override { ResetSpellWalk(); }
  void OnSpellCheckMessage(bool recheck) override;
  bool ShowsIgnored() const override { return checker_.options().show_ignored; }
  void AppendContextMenu(HMENU menu) override;
  bool PostCheck() override;
  void ResetSendCheck() override { send_check_ = SendCheck::kNone; }
  void SetSubjectPending(bool pending) override { subject_changed_ = pending; }

  const MessageMap& Messages() override;

 private:
  enum class SendCheck { kNone, kRunning, kFinished };
  // Where the selection was when a walk began.
  struct SavedSelection {
    SavedSelection(TextModel& text, TextRange range) : begin(text, range.begin), end(text, range.end) {}
    TextMark begin, end;
  };

  // view_spelling.cpp
  void Autocorrect(TextOffset typed);
  LanguageId LanguageAtCaret() const;
  void ShowLanguage();
  void SetSelectionLanguage(LanguageId language);
  std::optional<TextError> MarkedWordAtCaret();
  std::string Title() const;
  void SpellingOptions(HWND owner);
  void OnOptions();
  void OnLanguage();
  void OnWordCommand(UINT id);
  void OnUpdateCommand(CCmdUI& ui);

  // view_spelling_walk.cpp
  bool ChecksSubject() const;
  bool SubjectPending() const { return subject_changed_ && ChecksSubject(); }
  SpellDialog* OwnDialog() const;
  void OnCheckSpelling();
  void StartWalk(SpellWalk::Plan plan);
  bool SpellPass();
  void Continue();
  void SelectError(const TextError& error);
  void EndWalk();
  void ResetSpellWalk();
  bool IsCurrent() const;
  void ShowCheckedText() override;
  void ReplaceInSubject(TextRange range, const std::string& replacement);
  void ChangeFromDialog(const std::string& replacement, bool with_full_stop) override;
  void ChangeAllFromDialog(const std::string& replacement) override;
  void IgnoreFromDialog() override;
  void IgnoreAllFromDialog(const std::string& word) override;
  void AddFromDialog(const std::string& word, DictionaryId id) override;
  void OptionsFromDialog(HWND dialog) override;
  void ResumeFromDialog() override;
  void SpellDialogClosed() override;

  EView& view_;
  TextSpellChecker checker_;
  std::optional<LanguageId> pending_language_;  // For what is typed next.
  std::optional<TextOffset> typed_up_to_;       // While the caret stays behind what was typed last.
  std::optional<TextError> menu_error_;
  std::vector<std::string> menu_suggestions_;

  // These two exist from the first error that the dialog shows to the last, or until the user edits the text.
  std::optional<SpellWalk> walk_;
  std::optional<SavedSelection> saved_selection_;
  TextError error_;                          // The one that the dialog shows.
  SendCheck send_check_ = SendCheck::kNone;  // Of the message as it is now.
  bool subject_changed_ = true;              // Since it was last checked.
  bool is_subject_pass_ = false;             // The last walk went through the subject line only.
  bool in_pass_ = false;                     // The next error is being shown, which moves the focus and the caret.
};

}  // namespace mailapp
