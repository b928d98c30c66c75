// A list with columns, and the buttons beside it that add, alter, remove and move its rows. What the rows are is left
// to a ListContents. The dialog or page passes its commands on:
//
//   bool OnCmdMsg(const Command& command) override { return list_.OnCmdMsg(command) || Base::OnCmdMsg(command); }
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

class ListContents {
 public:
  virtual ~ListContents() = default;

  // Returns the rows, with tabs between their columns. Called after each change; `row` below counts in its last answer.
  virtual std::vector<std::string> ReadRows() = 0;
  virtual void Add(HWND owner) = 0;
  virtual void Alter(HWND owner, std::size_t row) = 0;
  virtual void Remove(HWND owner, std::size_t row) = 0;
  virtual void Swap(std::size_t, std::size_t) {}

  virtual bool MayAdd() const { return true; }
  virtual bool MayAlter(std::size_t) const { return true; }
  virtual bool MayRemove(std::size_t row) const { return MayAlter(row); }
};

struct ListHeading {
  std::string_view text;
  int width;  // in characters
};
enum class ListButtons {
  kEntries,  // New, Alter, Remove
  kOrdered,  // Add, Alter, Remove, Move Up, Move Down
};
// The list with its headings and buttons, for a dialog's table. It takes the ten ids from `id` on.
layout::Part ButtonListFields(unsigned id, std::initializer_list<ListHeading> headings, ListButtons buttons,
                              int lines = 8);

class ButtonList : public uikit::XListBox {
 public:
  enum Offset : unsigned { kAdd = 1, kAlter, kRemove, kMoveUp, kMoveDown, kFirstHeading };  // from the list's id

  ButtonList(uikit::FieldOwner& owner, unsigned id, ListContents& contents)
      : XListBox(owner, id), contents_(contents) {}

  void Attach() override;
  bool OnCmdMsg(const Command& command) override;

 private:
  void Press(unsigned button);
  void Refill(int selected);
  void EnableButtons();
  bool IsEnabled(unsigned button) const;

  ListContents& contents_;
  std::vector<std::string> rows_;
};

// A dialog that has nothing but such a list.
class ButtonListDialog : public uikit::XModalDialog {
 public:
  ButtonListDialog(unsigned number, HWND owner, unsigned list, ListContents& contents)
      : XModalDialog(number, owner), list_(*this, list, contents) {}

  bool OnCmdMsg(const Command& command) override { return list_.OnCmdMsg(command) || XModalDialog::OnCmdMsg(command); }

 private:
  ButtonList list_;
};

}  // namespace mailapp
