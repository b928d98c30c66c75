// A list whose entries can be ticked, with a check box before each text.
//
//   TrackListBox folders_{*this, 301};
//   folders_.AddItem("Sent letters", 12, true);
//
// The parent gets WM_COMMAND with the list's id and code 0 when the user ticks an entry, by a click or with Space.
#pragma once

#include "uikit/draw/mouse_capture.h"
#include "uikit/lists/xlist_box.h"

namespace uikit {

class TrackListBox : public XListBox {
 public:
  TrackListBox(FieldOwner& owner, unsigned id) : XListBox(owner, id) {}

  // An entry's data holds the check box's glyph in its low word and this 16-bit value above it.
  bool AddItem(const std::string& text, unsigned value, bool ticked);
  bool AppendItem(const std::string& text, bool ticked);  // for long lists: it doesn't look for an equal entry
  bool IsChecked(int index) const;

  void Attach() override;
  const MessageMap& Messages() override;

 private:
  struct CheckBox {
    bool is_ticked = false, is_pressed = false;
  };
  static unsigned GlyphOf(CheckBox box);

  void OnChar(UINT character, UINT repeat, UINT flags);
  void OnLButtonDown(UINT keys, POINT point);
  void OnMouseMove(UINT keys, POINT point);
  void OnLButtonUp(UINT keys, POINT point);
  void OnCaptureChanged(HWND to);
  RECT GetBoxPlace(int index) const;  // empty without an entry
  void Track(POINT point);
  CheckBox GetCheckBox(int index) const;
  void SetCheckBox(int index, CheckBox box);

  MouseCapture capture_;
};

}  // namespace uikit
