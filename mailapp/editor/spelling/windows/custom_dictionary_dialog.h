// Edits the words of one custom dictionary, or a text's 'Ignore All' list. Nothing but a move happens before OK.
#pragma once

#include <string>

#include "mailapp/editor/spelling/custom_dictionaries.h"
#include "platform/dialogs/common_dialogs.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

inline constexpr DWORD kDictionarySaveFlags = OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_NOREADONLYRETURN;

class CustomDictionaryDialog : public uikit::XModalDialog {
 public:
  enum : unsigned { kDialog = 3590, kPath, kEntry, kWords, kAdd, kDelete, kMove, kLanguage };

  // Each runs the dialog, and returns whether the words or the language have changed.
  static bool EditDictionary(HWND owner, DictionaryId id);
  static bool EditIgnoreList(HWND owner, WordList& words);

  const MessageMap& Messages() override;

 private:
  CustomDictionaryDialog(HWND owner, DictionaryId id, const DictionaryFile& content);

  bool OnInitDialog() override;
  void OnOK() override;
  void OnLanguage();
  void OnAdd();
  void OnDelete();
  void OnMove();
  void ShowPath();
  void UpdateButtons();
  std::string NewEntry();
  bool IsChanged() const { return content_.words != read_.words || content_.language != read_.language; }

  const DictionaryId id_;  // kNoDictionary for the 'Ignore All' list.
  const DictionaryFile read_;
  DictionaryFile content_;
  uikit::XEdit entry_{*this, kEntry, {.limit = 255}};
  uikit::XListBox words_{*this, kWords, {.multiple = true}};
  uikit::XComboBox language_{*this, kLanguage};
};

}  // namespace mailapp
