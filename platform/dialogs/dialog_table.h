// Dialogs as tables of rows and controls. The layout follows from the font and the texts, so nobody counts units.
//
//   using namespace layout;
//
//   const DialogTable kSignOn{
//       1012,
//       "Sign on",
//       Row{Label{"&Name"}, Edit{301}.Width(24)},
//       Row{Label{"&Password"}, Edit{302}.Width(24).Password()},
//       Check{303, "&Remember me"},
//       Buttons{IDOK, IDCANCEL, ID_HELP},
//   };
//   ...
//   DialogBox(1012, owner, procedure);
//
// What stands in the table stands in the dialog, from top to bottom, and Tab follows it. Labels that begin rows make a
// column of their own. Fields without a width reach to the right edge. Radio buttons that follow each other are one
// group. The first of the last Buttons is what Enter presses.
#pragma once

#include <concepts>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"

namespace layout {

// One entry of a table; the types below make it.
struct Part {
  enum class Kind { kControl, kRow, kColumn, kGroup, kButtons, kSpace };

  Kind kind = Kind::kControl;
  unsigned id = 0xFFFF;
  std::string text;
  unsigned usual_text = 0;  // the number of a standard text, used instead of `text`
  std::string_view class_name;
  DWORD style = WS_VISIBLE, ex_style = 0;
  unsigned picture = 0;
  int width = 0, lines = 0;   // in characters and in lines of text
  bool grows_across = false;  // takes the width that is left
  bool grows_down = false;    // takes the height that is left
  bool new_group = false, stacked = false, centered = false;
  std::optional<RECT> fixed;  // a place of its own, in dialog units
  std::vector<Part> parts;
};

template <class T>
concept IsPart = std::derived_from<T, Part>;

// The options that every control has.
template <class Self>
struct Control : Part {
  Self&& Width(int characters) && {
    width = characters;
    grows_across = false;
    return Me();
  }
  Self&& Grow() && {  // takes the width that is left in its row
    grows_across = true;
    return Me();
  }
  Self&& Hidden() && { return Without(WS_VISIBLE); }
  Self&& Disabled() && { return With(WS_DISABLED); }
  Self&& NoTab() && { return Without(WS_TABSTOP); }
  Self&& Style(DWORD added) && { return With(added); }
  Self&& At(int x, int y, int cx, int cy) && {  // a fixed place, in dialog units
    fixed = RECT{x, y, x + cx, y + cy};
    return Me();
  }

 protected:
  Control(std::string_view control_class, unsigned control_id, std::string_view control_text, DWORD styles) {
    class_name = control_class;
    id = control_id;
    text = control_text;
    style |= styles;
  }
  Self&& Me() { return static_cast<Self&&>(*this); }
  Self&& With(DWORD styles) {
    style |= styles;
    return Me();
  }
  Self&& Without(DWORD styles) {
    style &= ~styles;
    return Me();
  }
};

// Text. Its "&" letter leads to the control after it. A long one is broken into lines.
struct Label : Control<Label> {
  explicit Label(std::string_view text) : Label(0xFFFF, text) {}
  Label(unsigned id, std::string_view text) : Control("Static", id, text, SS_LEFT | WS_GROUP) {}
  Label&& Right() && { return With(SS_RIGHT); }
  Label&& Center() && { return With(SS_CENTER); }
  Label&& Plain() && { return With(SS_NOPREFIX); }  // "&" is an ordinary character
  Label&& Lines(int count) && {                     // room for a text that comes later
    lines = count;
    return Me();
  }
};

struct Edit : Control<Edit> {
  explicit Edit(unsigned id) : Control("Edit", id, {}, WS_TABSTOP | ES_AUTOHSCROLL) {
    ex_style = WS_EX_CLIENTEDGE;
    grows_across = true;
  }
  Edit&& Password() && { return With(ES_PASSWORD); }
  Edit&& ReadOnly() && { return With(ES_READONLY); }
  Edit&& Right() && { return With(ES_RIGHT); }
  Edit&& Lines(int count) && {  // of so many lines, with a scroll bar
    lines = count;
    grows_down = true;
    style &= ~DWORD{ES_AUTOHSCROLL};
    return With(ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN | WS_VSCROLL);
  }
};

struct Button : Control<Button> {
  Button(unsigned id, std::string_view text) : Control("Button", id, text, WS_TABSTOP | BS_PUSHBUTTON) {}
  Button&& Default() && { return With(BS_DEFPUSHBUTTON); }
  Button&& OwnerDrawn() && { return With(BS_OWNERDRAW); }
};

struct Check : Control<Check> {
  Check(unsigned id, std::string_view text) : Control("Button", id, text, WS_TABSTOP | BS_AUTOCHECKBOX) {}
};

struct Radio : Control<Radio> {
  Radio(unsigned id, std::string_view text) : Control("Button", id, text, BS_AUTORADIOBUTTON) {}
  Radio&& NewGroup() && {  // though it follows another
    new_group = true;
    return Me();
  }
};

struct Combo : Control<Combo> {
  explicit Combo(unsigned id) : Control("ComboBox", id, {}, WS_TABSTOP | CBS_DROPDOWNLIST) {
    grows_across = true;
    lines = 8;
  }
  Combo&& Editable() && {
    style &= ~DWORD{CBS_TYPEMASK};
    return With(CBS_DROPDOWN | CBS_AUTOHSCROLL);
  }
  Combo&& Sorted() && { return With(CBS_SORT); }
  Combo&& Lines(int count) && {  // of the list when it is open
    lines = count;
    return Me();
  }
};

// The base of controls that show many lines.
template <class Self>
struct Listing : Control<Self> {
  Self&& Lines(int count) && {
    this->lines = count;
    return this->Me();
  }

 protected:
  Listing(std::string_view control_class, unsigned id, DWORD styles)
      : Control<Self>(control_class, id, {}, WS_TABSTOP | styles) {
    this->ex_style = WS_EX_CLIENTEDGE;
    this->grows_across = this->grows_down = true;
    this->lines = 6;
  }
};

struct List : Listing<List> {
  explicit List(unsigned id) : Listing("ListBox", id, WS_VSCROLL | LBS_NOTIFY | LBS_HASSTRINGS) {}
  List&& Sorted() && { return With(LBS_SORT); }
  List&& Multiple() && { return With(LBS_EXTENDEDSEL); }
};

struct Tree : Listing<Tree> {
  explicit Tree(unsigned id) : Listing("SysTreeView32", id, TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT) {}
};

struct ListView : Listing<ListView> {
  explicit ListView(unsigned id) : Listing("SysListView32", id, LVS_REPORT) {}
};

struct Tabs : Listing<Tabs> {
  explicit Tabs(unsigned id) : Listing("SysTabControl32", id, 0) { ex_style = 0; }
};

struct Progress : Control<Progress> {
  explicit Progress(unsigned id) : Control("msctls_progress32", id, {}, 0) { grows_across = true; }
};

struct Icon : Control<Icon> {
  explicit Icon(unsigned picture) : Icon(0xFFFF, picture) {}
  Icon(unsigned id, unsigned number) : Control("Static", id, {}, SS_ICON) { picture = number; }
};

struct Picture : Control<Picture> {
  Picture(unsigned id, unsigned number) : Control("Static", id, {}, SS_BITMAP) { picture = number; }
};

// A control of any other class.
struct Custom : Control<Custom> {
  Custom(unsigned id, std::string_view class_name, std::string_view text = {}, DWORD styles = WS_TABSTOP)
      : Control(class_name, id, text, styles) {}
  Custom&& Lines(int count) && {
    lines = count;
    return Me();
  }
};

// A dividing line.
struct Line : Control<Line> {
  Line() : Control("Static", 0xFFFF, {}, SS_ETCHEDHORZ) { grows_across = true; }
};

// Room that pushes what follows to the far edge.
struct Space : Part {
  Space() {
    kind = Kind::kSpace;
    grows_across = true;
  }
};

// Side by side, or below each other.
struct Row : Part {
  Row(std::initializer_list<Part> row) {
    kind = Kind::kRow;
    parts = row;
  }
};
struct Column : Part {
  Column(std::initializer_list<Part> column) {
    kind = Kind::kColumn;
    parts = column;
  }
};

// Below each other in a frame with a title.
struct Group : Control<Group> {
  template <IsPart... Parts>
  explicit Group(std::string_view title, Parts... column) : Group(0xFFFF, title, std::move(column)...) {}
  template <IsPart... Parts>
  Group(unsigned id, std::string_view title, Parts... column) : Control("Button", id, title, BS_GROUPBOX | WS_GROUP) {
    kind = Kind::kGroup;
    grows_across = true;
    parts = {std::move(column)...};
  }
};

// The dialog's buttons, all of one width: standard ones by their id (IDOK, IDCANCEL, IDYES, ID_HELP...), others as
// Button{id, "text"}. They stand at the right below everything else or, if stacked, where the table has them.
struct Buttons : Part {
  struct Answer : Part {
    Answer(unsigned usual_id);  // NOLINT: the implicit conversion is intended
    Answer(Button button) : Part(std::move(button)) {}
  };
  Buttons(std::initializer_list<Answer> answers) {
    kind = Kind::kButtons;
    parts.assign(answers.begin(), answers.end());
  }
  Buttons&& Stacked() && {
    stacked = true;
    return std::move(*this);
  }
  Buttons&& Centered() && {
    centered = true;
    return std::move(*this);
  }
};

}  // namespace layout

struct DialogOptions {
  bool resizable = false;  // with a sizing border; growing parts follow
  bool page = false;       // a child without a frame, for tabs and property sheets
  bool caption = true;
  DWORD styles = 0, ex_styles = 0;  // added to the usual ones
  int width = 0, height = 0;        // of the client area in dialog units; 0: as its contents need
  int points = 8;
  std::string_view face = "MS Sans Serif";
};

class DialogTable {
 public:
  template <layout::IsPart... Parts>
  DialogTable(unsigned number, std::string_view title, Parts... parts)
      : DialogTable(number, title, {}, std::vector<layout::Part>{std::move(parts)...}) {}
  template <layout::IsPart... Parts>
  DialogTable(unsigned number, std::string_view title, const DialogOptions& options, Parts... parts)
      : DialogTable(number, title, options, std::vector<layout::Part>{std::move(parts)...}) {}
  DialogTable(unsigned number, std::string_view title, const DialogOptions& options, std::vector<layout::Part> parts);
  ~DialogTable();
  DialogTable(const DialogTable&) = delete;
  DialogTable& operator=(const DialogTable&) = delete;

  static const DialogTable* Find(unsigned number);  // null: the program has none of that number
  static std::vector<const DialogTable*> All();     // those with a number
  unsigned Number() const { return number_; }

  const DialogOptions& Options() const { return options_; }
  DialogTemplate Template() const;

  // The places of the template's items, in pixels, for a client area of at least that size.
  struct Layout {
    SIZE client;
    std::vector<RECT> places;
  };
  Layout Arrange(HFONT font, SIZE client = {}) const;

 private:
  unsigned number_;
  std::string title_;
  DialogOptions options_;
  layout::Part body_;
};

// Like the calls of the same names in dialog.h. Give a temporary table the number 0, so that it isn't registered.
HWND CreateDialog(const DialogTable& table, HWND owner, DLGPROC procedure, LPARAM parameter = 0);
std::intptr_t DialogBox(const DialogTable& table, HWND owner, DLGPROC procedure, LPARAM parameter = 0);

// Lays the dialog out again for its size. Resizable dialogs do so by themselves.
void ArrangeDialog(HWND dialog);
