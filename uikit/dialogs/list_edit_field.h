// The editor for a list of short entries: a line to type in, the list below it or opening from it, and small buttons to
// add, remove and open. An entry has one text, or two side by side.
//
//   const DialogTable kPeople{1100, "People", layout::Row{layout::Label{310, "&To:"}, layout::Edit{301}}, ...};
//   ...
//   to_.Create(m_hWnd, 301, {.drop_down = true, .label = 310});  // in OnInitDialog; takes the place of control 301
//
// The user edits the current entry in place; it goes back into the list when the user moves on.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/dialogs/xedit.h"

namespace uikit {

struct ListFieldOptions {
  bool drop_down = false, sorted = false;
  bool unique = false;    // with `sorted`
  int second_column = 0;  // where it begins, in dialog units; 0: there is none
  unsigned label = 0;     // of the control that also shows how many entries there are
  int rows = 8;           // of an open drop-down list
};

class ListEditField : public XEdit {
 public:
  explicit ListEditField(const EditOptions& options = {});
  ~ListEditField() override;

  bool Create(HWND dialog, unsigned id, const ListFieldOptions& options);

  int AddEntry(const std::string& first, const std::string& second = {});
  bool SelectEntry(int index);  // Commits the edited entry first. Returns false if that is invalid.
  void DeleteEntry(int index);
  void ResetContent();
  std::vector<std::string> GetEntries();  // Returns the non-empty texts of the first column.
  std::string TextOf(int index, int column = 0) const;
  int GetCount() const;
  int GetCurrent() const { return current_; }  // -1: none
  void SetItemData(int index, LPARAM data);
  LPARAM GetItemData(int index) const;
  void ShowField(bool show);
  void PlaceLine(const RECT& place);  // moves a drop-down field of one column, with its buttons

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 protected:
  // Hooks for derived classes.
  virtual void EntryChosen() {}
  virtual bool CommitEdit(bool validate);
  virtual bool ValidateEntry(const std::string&, const std::string&) { return true; }
  virtual int MapIndex(int index) { return index; }
  virtual void BeforeDelete(int) {}
  virtual void AfterDelete() {}
  virtual void OnEditStart() {}
  virtual void OnEditStarted() {}
  virtual int CompareEntry(const std::string& first, const std::string& second, int index) const;
  virtual void OnNewEntryTyped() {}
  virtual void UpdateCounter();
  virtual int InsertEntry(const std::string& first, const std::string& second, int index);
  void SetCounterText(const std::string& text);
  // `split` is where the second column begins.
  void MakeLists(HWND dialog, const RECT& area, int split, HFONT font);
  void UpdateParts();

 private:
  struct Column;
  struct List;
  struct GlyphButton;
  enum class Glyph { kPlus, kMinus, kArrow };
  struct Parts;

  bool HasSecond() const { return options_.second_column > 0; }
  bool IsPart(HWND window) const;
  void SetEditTexts(const std::string& first, const std::string& second);
  void ClearEdit();
  void SelectInLists(int index);
  void DeleteFromLists(int index);

  void OnButton(Glyph glyph);
  void NewEntry();
  void RemoveEntry();
  void OnEditChange();
  bool OnKey(UINT key);
  bool OnArrowKey(bool down);
  bool OnEnter();
  bool OnEscape();
  void OnKillFocus(HWND to);
  void LeaveEdit(HWND to);
  void OnDestroy();
  LRESULT OnCloseDropDown(WPARAM, LPARAM);

  bool IsDropped() const;
  void Drop(bool open);
  void StartTracking(List& list);
  void TrackPoint(POINT screen);
  void StopTracking(bool choose);
  void AutoScroll();

  std::unique_ptr<Parts> parts_;
  ListFieldOptions options_;
  std::string label_text_;
  int shown_count_ = -1;
  int current_ = -1;
  std::optional<int> before_keys_;  // where Escape returns to
  bool created_ = false;
  bool editing_ = false, modified_ = false, new_entry_ = false;
  bool setting_text_ = false, tracking_ = false;
};

}  // namespace uikit
