// The program's one spelling dialog. It shows an error that a walk has found, and stays open beside the text.
#pragma once

#include <string>
#include <string_view>

#include "mailapp/editor/spelling/text_spell_checker.h"
#include "uikit/dialogs/typing_guard.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

// Carries out what the user chooses, and goes on to the next error. Each call may end the dialog.
class SpellDialogClient {
 public:
  virtual ~SpellDialogClient() = default;
  virtual TextSpellChecker& checker() = 0;
  virtual void ShowCheckedText() = 0;  // The user has turned to the dialog, perhaps from another window.
  virtual void ChangeFromDialog(const std::string& replacement, bool with_full_stop) = 0;
  virtual void ChangeAllFromDialog(const std::string& replacement) = 0;
  virtual void IgnoreFromDialog() = 0;
  virtual void IgnoreAllFromDialog(const std::string& word) = 0;
  virtual void AddFromDialog(const std::string& word, DictionaryId id) = 0;
  virtual void OptionsFromDialog(HWND dialog) = 0;
  virtual void ResumeFromDialog() = 0;
  virtual void SpellDialogClosed() = 0;  // By the user.
};

class SpellDialog : public uikit::XModelessDialog {
 public:
  enum : unsigned {
    kDialog = 3500,
    kChangeTo = 3501,
    kChange = 3503,
    kChangeAll = 3504,
    kIgnore = 3505,
    kIgnoreAll = 3506,
    kAdd = 3507,
    kOptions = 3509,
    kError = 3510,
    kDictionaries = 3511,
    kKindLabel = 3513,
    kVerdict = 3514,
    kResume = 3517,
    kFullStop = 3518,
  };

  static SpellDialog* Current();         // Null while none is open.
  static SpellDialog* Open(HWND owner);  // The current one, or a new one that is still hidden.
  ~SpellDialog() override;

  // The client must stay until the dialog ends or gets another.
  SpellDialogClient* client() const { return client_; }
  // `before_posting`: the user has not asked for the check, but wants to post.
  void ShowError(SpellDialogClient& client, const TextError& error, std::string_view text_name, bool before_posting);
  void FocusChangeTo();
  // Off when the text has changed under the dialog: the user can then only resume.
  void EnableButtons(bool on);

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 private:
  // Works like a button: a click copies the error into "Change to".
  class ErrorField : public uikit::XEdit {
   public:
    explicit ErrorField(SpellDialog& dialog);
    const MessageMap& Messages() override;
    bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

   private:
    void OnLButtonDown(UINT, POINT at);
    void OnMouseMove(UINT, POINT at);
    void OnLButtonUp(UINT, POINT at);
    void Highlight(bool on);

    SpellDialog& dialog_;
    bool is_highlighted_ = false;
  };

  SpellDialog() = default;
  void OnOK() override;
  void OnCancel() override;
  void OnSetFocus(HWND former);
  void OnDrawItem(UINT id, DRAWITEMSTRUCT& item);
  void OnTimer(UINT id);
  void OnButton(UINT id);
  void OnEdited();
  void OnSuggestionChosen();
  void OnDictionaryChosen();
  void OnFullStop();
  void OnSuggestionDoubleClick();
  void Propose();
  void ListSuggestions(const std::vector<std::string>& suggestions);
  void ShowVerdict(bool is_right);
  void Judge(const std::string& replacement);
  bool WithFullStop() { return full_stop_.GetCheck() != 0; }
  std::string ErrorText() { return error_.word + (WithFullStop() ? "." : ""); }

  SpellDialogClient* client_ = nullptr;
  TextError error_;
  std::string proposal_;                // The first suggestion.
  DWORD opened_at_ = 0, surprise_ = 0;  // how long it takes to see which box this is
  uikit::TypingGuard typing_;
  bool is_right_ = true, was_edited_ = false;
  ErrorField error_field_{*this};
  uikit::XComboBox change_to_{*this, kChangeTo};
  uikit::XComboBox dictionaries_{*this, kDictionaries};
  uikit::XCheckBox full_stop_{*this, kFullStop};
};

}  // namespace mailapp
