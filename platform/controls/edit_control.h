// A field for text, of one line or many.
#pragma once

#include <optional>

#include "platform/controls/control.h"
#include "platform/controls/edit_lines.h"
#include "platform/controls/edit_text.h"

class EditControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;
  void Arrange() override;
  void FontChanged() override { Lay(); }

 private:
  bool MultiLine() const { return Has(ES_MULTILINE); }
  bool Writable() const { return !Has(ES_READONLY); }
  bool Masked() const { return password_ != 0 && !MultiLine(); }

  // Layout.
  std::string_view Shown() const { return Masked() ? std::string_view(mask_) : std::string_view(text_.Text()); }
  std::string_view ShownLine(int line) const;
  RECT TextArea();
  int PageLines();
  int LineLeft(int line);  // in the client area
  POINT PointOf(size_t position);
  size_t PositionAt(POINT point);

  // Lays the lines out after a change of font, size or text. The text up to `unchanged` is as before.
  void Lay(size_t unchanged = 0);
  void ScrollTo(int top, int left);
  void ScrollToCaret();
  void PlaceCaret();

  void SetText(std::string_view text);
  void Insert(std::string_view text, EditText::Step step);
  void Changed(size_t from, bool follow);
  void UndoOrRedo(bool undo);
  void Delete(size_t to);  // Deletes the selection, or else from the caret to `to`.
  void MoveCaret(size_t position, bool extend);
  void MoveLines(int lines, bool extend);

  bool Key(int key);
  void Type(char character);
  void Press(POINT point, bool double_click);
  void Drag(POINT point);
  void OpenMenu(POINT screen);
  bool RunMenuCommand(UINT command);  // Returns false for a command that the menu doesn't have.
  void Copy();
  void Paste();

  // Messages that Handle doesn't take go to these, in this order.
  LRESULT HandleInput(UINT message, WPARAM wparam, LPARAM lparam);    // keys, mouse and menu
  LRESULT HandleEditing(UINT message, WPARAM wparam, LPARAM lparam);  // clipboard, selection and options
  LRESULT HandleLines(UINT message, WPARAM wparam, LPARAM lparam);    // lines and positions

  // Each of these returns its message's result.
  LRESULT OnCreate(const CREATESTRUCT& create);
  LRESULT OnGetDlgCode(const MSG* asked);
  LRESULT OnSetFocus();
  LRESULT OnKillFocus();
  LRESULT OnCaptureChanged(HWND gainer);
  LRESULT OnContextMenu(LPARAM where);
  LRESULT OnVScroll(WPARAM request);
  LRESULT OnHScroll(WPARAM request);
  LRESULT OnCut();
  LRESULT OnClear();
  LRESULT OnUndo();
  LRESULT OnGetSel(int* start, int* end);
  LRESULT OnSetSel(int start, int end);
  LRESULT OnSetReadOnly(bool on);
  LRESULT OnSetPasswordChar(char mask);

  EditText text_;
  EditLines lines_;
  std::string mask_;  // what a password field shows
  char password_ = 0;
  size_t limit_ = 0;  // 0: none
  bool modified_ = false;
  int top_ = 0, left_ = 0;  // first line shown, pixels scrolled to the left
  int column_ = -1;         // where the caret wants to go when it moves up and down

  bool selecting_ = false;
  POINT mouse_;
  std::optional<TextRange> unit_;  // the word or line in which a selection by words or lines began
  DWORD double_click_time_ = 0;
};
