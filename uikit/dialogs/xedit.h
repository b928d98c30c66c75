// An edit field that is bound to its dialog, takes only the characters it should, and knows the Edit menu's commands.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/frame/control_objects.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

enum EditFilter : unsigned {  // what may be typed or pasted
  kFilterDigits = 0x0001,
  kFilterPlus = 0x0002,
  kFilterMinus = 0x0004,
  kFilterSpace = 0x0008,
  kFilterPoint = 0x0010,
  kFilterComma = 0x0020,
  kFilterUpper = 0x0040,
  kFilterLower = 0x0080,
  kFilterAt = 0x0100,
  kFilterHexLetters = 0x0200,
  kFilterVisibleAscii = 0x0400,
  kFilterAboveAscii = 0x0800,
  kFilterExtra = 0x4000,   // the characters of `extra`
  kFilterInvert = 0x8000,  // everything but these
};
bool EditCharFilter(char character, unsigned filter, std::string_view extra);

struct EditOptions {
  int limit = 0;                // of characters; 0: none
  bool select_on_tab = true;    // Selects the text when the field is reached with Tab.
  bool grey_read_only = false;  // in the dialog's colour when it can't be changed
  bool is_list = false;         // Pasted lines are put behind one another with commas, instead of the first one alone.
  unsigned filter = 0;          // 0: everything may be typed
  std::string extra;
};

class XEdit : public CEdit, public ControlBinding {
 public:
  explicit XEdit(const EditOptions& options = {}) : options_(options) {}
  XEdit(FieldOwner& owner, unsigned id, const EditOptions& options = {})
      : ControlBinding(owner, id), options_(options) {}

  void SetText(std::string_view text);
  void Clear();
  const std::string& GetText();
  std::string GetCollapsedText();  // with single blanks, and none at the ends
  // Appends the text and keeps the user's selection. Line ends may be LF.
  void AppendText(std::string_view text, bool on_new_line = false);
  void SetLines(const std::vector<std::string>& lines, bool end_last = true);
  std::vector<std::string> GetLines(bool skip_empty = false) const;  // as they are shown, also wrapped ones
  std::vector<std::string> GetLinesFromText(bool skip_empty = false);
  void SetReadOnly(bool on = true);
  using ControlBinding::RequireNumber;
  void RequireNumber(InvalidField& invalid, const NumberRule& rule) {
    RequireNumber(invalid, rule, GetCollapsedText());
  }

  void Attach() override;
  void Exchange(CDataExchange* exchange) override;
  const MessageMap& Messages() override;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 protected:
  void OnChar(UINT character, UINT repeat, UINT flags);
  LRESULT OnGetDlgCode(WPARAM, LPARAM);

 private:
  bool Allows(char character) const { return EditCharFilter(character, options_.filter, options_.extra); }
  bool HasSelection() const;
  LRESULT OnPaste(WPARAM, LPARAM);
  void OnEditCopy() { SendMessage(WM_COPY); }
  void OnEditCut() { SendMessage(WM_CUT); }
  void OnEditPaste() { SendMessage(WM_PASTE); }
  void OnEditUndo() { SendMessage(EM_UNDO); }
  void OnEditSelectAll() { SetSel(0, -1); }
  void OnUpdateSelection(CCmdUI& ui) { ui.Enable(HasSelection()); }
  void OnUpdatePaste(CCmdUI& ui);
  void OnUpdateUndo(CCmdUI& ui) { ui.Enable(SendMessage(EM_CANUNDO)); }

  EditOptions options_;
  std::string text_;
  bool ends_line_ = true;  // the next line needs no line end before it
};

// The colours of a field that can't be changed.
HBRUSH UseButtonColors(HDC dc);

}  // namespace uikit
