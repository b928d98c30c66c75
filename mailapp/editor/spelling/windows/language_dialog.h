// Asks for the language of the selected text.
#pragma once

#include "mailapp/editor/model/text_record.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

class LanguageDialog : public uikit::XModalDialog {
 public:
  enum : unsigned { kDialog = 3570, kLanguages = 3571 };

  LanguageDialog(HWND owner, LanguageId language) : XModalDialog(kDialog, owner), language_(language) {}
  // Can be called after the window has closed, since it reads a member and not the list.
  LanguageId language() const { return language_; }

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnOK() override;

  uikit::XListBox languages_{*this, kLanguages};
  // First the entry to select, then the chosen one; after construction only OnOK changes it.
  LanguageId language_;
};

}  // namespace mailapp
