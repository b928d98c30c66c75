// The state of a dialog beyond its window. Internal to platform/dialogs.
#pragma once

#include <memory>
#include <vector>

#include "platform/dialogs/dialog_table.h"

// From dialog units to pixels.
struct DialogUnits {
  SIZE base;  // of the font

  int Across(int units) const { return (units * base.cx + 2) / 4; }
  int Down(int units) const { return (units * base.cy + 4) / 8; }
  RECT Place(const RECT& units) const {
    return {Across(units.left), Down(units.top), Across(units.right), Down(units.bottom)};
  }
};

struct DialogState {
  DLGPROC procedure;

  HFONT font = nullptr, own_font = nullptr;
  const DialogTable* table = nullptr;  // what to lay it out by
  std::vector<HWND> items;             // in the template's order

  HWND focus = 0;           // of the dialog's controls, while another window is active
  unsigned default_id = 0;  // what Enter presses when no button has the focus; 0: none
  HWND shown_default = 0;   // the button with the thick frame

  bool ended = false;
  std::intptr_t result = 0;
};

// Null for a window that is no dialog, or no longer one.
std::shared_ptr<DialogState> StateOfDialog(HWND window);

void SelectDialogText(HWND control);
void FocusDialogControl(HWND control);  // with its text selected
// The default button follows the focus from button to button.
void ShowDefaultButton(HWND dialog);
// The dialog's controls in Tab's order, with those of the pages in it.
std::vector<HWND> DialogControls(HWND dialog);
