// A combo box that is bound to its dialog and can keep the texts that were used last, newest first.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/frame/control_objects.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

struct ComboOptions {
  int list_limit = 0;          // the most texts that AddRecent keeps, and rows that the open list shows; 0 for no limit
  int text_limit = 0;          // of characters; 0: none
  bool grey_disabled = false;  // in the dialog's colour when it can't be used
  bool fit_list = false;       // the open list is as wide and high as its texts need
};

class XComboBox : public CComboBox, public ControlBinding {
 public:
  explicit XComboBox(const ComboOptions& options = {}) : options_(options) {}
  XComboBox(FieldOwner& owner, unsigned id, const ComboOptions& options = {})
      : ControlBinding(owner, id), options_(options) {}

  struct Choice {
    std::string text;  // without trailing blanks
    LPARAM data = 0;   // of the chosen entry; 0 for a typed text
  };
  // `required` is the message that a missing text brings up.
  Choice GetText(unsigned required = 0);
  Choice GetTextAdded(unsigned required = 0);  // and puts it first in the list

  // The entry comes first and is selected; a known text keeps its data.
  void AddRecent(std::string_view text, LPARAM data = 0);
  int SelectString(std::string_view text, LPARAM data = 0);  // added at the end when it is new
  void FillFromStrings(unsigned first, unsigned last, std::string_view selected = {});
  std::vector<std::string> GetAllTexts() const;  // Returns the non-empty texts.

  void Attach() override;
  void Exchange(CDataExchange* exchange) override { DDX_Control(exchange, id(), *this); }
  const MessageMap& Messages() override;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 private:
  void InsertFirst(const std::string& text, LPARAM data);
  void SizeList();
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind);

  ComboOptions options_;
  Choice last_;
};

}  // namespace uikit
