// The menus of the right mouse button. They all come from one table, whose entries say where they apply.
//
//   ShowContextMenu(MenuContext::kBoxRow, *this, screen);
#pragma once

#include "platform/menus/menu.h"

namespace mailapp {

// What was clicked. "Row" is a single selected row; "Rows" are several; "List" is a list beside its rows, and its bars.
enum class MenuContext {
  kNone,
  kDesk,
  kAddressBook,

  kBoxList,
  kBoxRow,
  kBoxRows,
  kFiledList,
  kFiledRow,
  kFiledRows,
  kFiledBars,
  kOutTrayList,
  kOutTrayRow,
  kOutTrayRows,
  kWasteList,
  kWasteRow,
  kWasteRows,

  kStandList,
  kStandRow,
  kStandRows,
  kGroupList,
  kGroupThread,  // a collapsed one
  kGroupRow,
  kGroupRows,

  kMailReaderText,
  kBoxReaderBars,   // of a reader that was opened from a mail box
  kTrayReaderBars,  // from any other tray
  kNewsReaderText,
  kNewsReaderBars,
  kMailWriterText,
  kMailWriterBars,
  kNewsWriterText,
  kNewsWriterBars,
};

// Appends the entries for the context, behind a separator if the menu has items already.
void AppendMenuTable(HMENU menu, MenuContext context);

// Where a menu opens. For the menu key, whose point is (-1, -1): at the mouse if that is over the window, else in the
// window's middle.
POINT GetContextMenuPoint(HWND window, POINT screen);

// Shows the menu unless it is empty or the mouse is captured. The chosen command goes to the main window, which offers
// it to the active document window first.
void ShowContextMenu(MenuContext context, HWND clicked, POINT screen);

}  // namespace mailapp
