// What stands in a window, from which the places follow. "outside/skin/skin.h" shows how to write one.
//
// Tab goes through the controls in the order in which they are written.
#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "outside/skin/controls/control.h"

namespace skin {

// A text by its number, which is read in the player's language, or as it stands.
struct Caption {
  Caption() = default;
  Caption(unsigned number) : id(number) {}                // NOLINT: a plain number is meant to do
  Caption(std::string words) : text(std::move(words)) {}  // NOLINT
  Caption(const char* words) : text(words) {}             // NOLINT
  bool IsEmpty() const { return !id && text.empty(); }

  unsigned id = 0;
  std::string text;
};

// A control or a group of them; the functions below make it.
struct Item {
  enum class Kind { kControl, kRow, kColumn, kField, kButtons, kStack, kFrame, kSpace };

  Item() = default;
  Item(Control& member) : control(&member) {}  // NOLINT: a control that needs neither id nor caption

  // In pixels. Without a size of their own, lists and fields take the room that is left.
  Item Width(int pixels) &&;
  Item Height(int pixels) &&;
  Item Size(SIZE pixels) &&;
  Item Grow(int share = 1) &&;      // takes so many shares of the width that is left in its row
  Item GrowDown(int share = 1) &&;  // Likewise of the height that is left in its column.
  Item Gap(int pixels) &&;          // between the parts of a row or column, instead of the usual gap
  Item Centre() &&;                 // a row or buttons in the middle instead of at the left
  Item Right() &&;
  Item At(int x, int y) &&;  // outside the flow, at this place of the window
  Item Hidden() &&;          // It keeps its place.
  Item Disabled() &&;
  Item Default() &&;  // the amber button, which Enter presses
  Item Focused() &&;  // has the focus first
  Item Tip(Caption text) &&;

  Kind kind = Kind::kControl;
  Control* control = nullptr;
  std::shared_ptr<Control> owned;
  unsigned id = 0;
  Caption caption, tip;
  std::vector<Item> parts;
  int width = 0, height = 0, share_across = 0, share_down = 0;
  std::optional<int> gap;
  unsigned align = DT_LEFT;
  std::optional<POINT> at;
  bool hidden = false, disabled = false, is_default = false, focused = false;
};
using Items = std::vector<Item>;

// ---- Controls

Item Put(Control& member, unsigned id = 0, Caption caption = {});
// These need no member. Dialog::Find reaches those with an id.
Item Title(Caption caption, unsigned id = 0);
Item Label(Caption caption, unsigned id = 0);  // one bold line
Item Note(Caption caption, unsigned id = 0);   // plain text, broken into lines
Item Button(unsigned id, Caption caption);
Item Picture(unsigned picture, int size);  // of "outside/skin/pictures.h"

// ---- Groups

Item Row(Items parts);
Item Column(Items parts);
Item Field(Caption label, Item value);  // side by side; the labels of a column's fields are equally wide
Item Field(Item label, Item value);
Item Above(Caption label, Item value);
Item Buttons(Items buttons);          // equally wide
Item Stack(Items parts);              // all in one place, for parts that are shown in turn
Item Group(Items parts);              // a column in an outline
Item Group(Item frame, Items parts);  // the same, with a CTSFrame that can be hidden
Item Space();                         // pushes what follows to the far end

// ---- Windows

struct Form {
  enum class Shape {
    kLobby,  // its lower right corner is cut away for the toolbar
    kPage,   // a child of its parent, whatever its style
    kPopup,
    kPlain,  // a rectangle that paints itself, such as the main window
  };
  Shape shape = Shape::kPopup;
  SIZE size;  // a pop-up grows when its contents need more
  Item body;
};

// Title top left, details left, lists right, buttons below. Without details the lists have the whole width.
// A title is Title(caption), Put(a CTSText), or a Row that begins with one.
Form LobbyPanel(Item title, Items details, Items lists, Items buttons);
Form SetupPage(Item title, Items parts);
// A title, the parts, and the buttons at the lower right.
Form Popup(Item title, Items parts, Items buttons, SIZE least = {kMessageBox.cx, 0});
Form PlainWindow(SIZE size, Items parts);

std::string GetTitle(const Form& form);  // empty for a message box, which has none

}  // namespace skin
