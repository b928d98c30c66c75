/*
 * Lets the user pick a language from a list that starts at language_, and stores the choice there
 * only on OK, so a cancelled dialog still holds the language it was given.
 */
#include "mailapp/editor/spelling/windows/language_dialog.h"

#include "mailapp/editor/spelling/windows/choice_lists.h"

namespace mailapp {
namespace {

using namespace layout;

const DialogTable kTable{
    LanguageDialog::kDialog,
    "Language",
    Row{Column{Label{"&Mark selected text as:"}, List{LanguageDialog::kLanguages}.Sorted().Width(30).Lines(8)},
        Buttons{IDOK, IDCANCEL, ID_HELP}.Stacked()},
};

}  // namespace

const MessageMap& LanguageDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(), {OnControl(kLanguages, LBN_DBLCLK, &LanguageDialog::OnOK)}};
  return map;
}

bool LanguageDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  CenterWindow();
  FillLanguageList(languages_, language_, LanguageOf::kText);
  return true;
}

void LanguageDialog::OnOK() {
  // Must be read before the base class closes the window. Without a selection, language_ keeps its
  // value.
  language_ = SelectedId(languages_, language_);
  XModalDialog::OnOK();
}

}  // namespace mailapp
