// The list box of the mail programs' dialogs: columns at tab stops, a glyph before each row where wanted, and what the
// buttons beside a list do with its entries.
//
//   XListBox boxes_{*this, 301, {.multiple = true}};
//
// It draws its rows when the control has LBS_OWNERDRAWFIXED | LBS_HASSTRINGS.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/frame/control_objects.h"
#include "uikit/dialogs/control_binding.h"
#include "uikit/draw/tab_stops.h"
#include "uikit/kit_query.h"

namespace uikit {

struct ListBoxOptions {
  bool multiple = false;   // several entries can be selected
  bool grey_look = false;  // can be shown in the dialog's colour; it begins so with LBS_EXTENDEDSEL
};

class XListBox : public CListBox, public ControlBinding {
 public:
  explicit XListBox(const ListBoxOptions& options = {}) : options_(options) {}
  XListBox(FieldOwner& owner, unsigned id, const ListBoxOptions& options = {})
      : ControlBinding(owner, id), options_(options) {}

  // ---- Entries. Where nothing else is said, false means that the list refused.

  bool AddUnique(const std::string& text, LPARAM data);  // unless text and data are there already
  bool AddUniquePair(const std::string& text, unsigned low, unsigned high) {
    return AddUnique(text, LPARAM(high) << 16 | LPARAM(low & 0xFFFF));
  }
  bool CopyFrom(const XListBox& source);
  // Appends the entry and selects it. A full list is reported to the user; any other failure sets `failed`.
  bool AddAndSelect(HWND alert_owner, const std::string& text, LPARAM data, bool* failed);
  // Like AddAndSelect, but it also reports a failure and cancels the dialog.
  bool AddAndSelectInDialog(HWND dialog, const std::string& text, LPARAM data);
  std::optional<LPARAM> TakeCurrent();  // deletes the selected entry; its data
  bool DeleteSelected();
  bool ReplaceAt(int index, const std::string& text, LPARAM data);
  void MoveUp();  // the selected block
  void MoveDown();
  struct Block {
    int first, last;
  };
  std::optional<Block> GetSelectedBlock() const;  // nothing when it has gaps
  void ShowString(const std::string& text);       // scrolls there and selects nothing
  std::vector<int> GetSelection() const;

  // ---- Looks

  TabStops& tab_stops() { return tab_stops_; }
  // From now on, each entry has the glyph that the low word of its data names. The id given is one of them, for their
  // size.
  void SetGlyphs(unsigned id);
  bool SetItemGlyph(int index, unsigned id);
  static unsigned GetItemGlyph(LPARAM data) { return LOWORD(data); }
  void MeasureFont();

  // ---- For the buttons beside the list

  void OnUpdateMoveUp(CCmdUI& ui);
  void OnUpdateMoveDown(CCmdUI& ui);
  void OnUpdateSingleSelection(CCmdUI& ui);
  void OnUpdateSelection(CCmdUI& ui);

  void Exchange(CDataExchange* exchange) override;
  const MessageMap& Messages() override;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 protected:
  virtual LRESULT AnswerHover(KitQuery&) { return 0; }  // kTakesPart where resting the mouse selects
  virtual LRESULT AnswerClick(KitQuery&) { return 0; }
  virtual void HitTestRow(POINT point);  // makes the row under it hot
  virtual void DrawItem(const DRAWITEMSTRUCT& item) { DrawRow(item, true); }
  void DrawRow(const DRAWITEMSTRUCT& item, bool normal);  // Draws in grey unless `normal` is set.

  void ClearSelection();
  int GetTopIndex() const { return int(SendMessage(LB_GETTOPINDEX)); }
  void SetTopIndex(int index) { SendMessage(LB_SETTOPINDEX, WPARAM(index)); }

  ListBoxOptions options_;
  int item_height_ = 0;
  int text_left_ = 0;
  bool glyphs_on_ = false;
  RECT glyph_box_;  // in a row
  int hot_index_ = 0;
  RECT hot_rect_;
  bool hot_ = false;

 private:
  LRESULT OnHoverQuery(WPARAM, LPARAM query) { return AnswerHover(*reinterpret_cast<KitQuery*>(query)); }
  LRESULT OnClickQuery(WPARAM, LPARAM query) { return AnswerClick(*reinterpret_cast<KitQuery*>(query)); }
  bool HasText(int index) const { return SendMessage(LB_GETTEXTLEN, WPARAM(index)) > 0; }

  TabStops tab_stops_;
  bool grey_ = false;
};

}  // namespace uikit
