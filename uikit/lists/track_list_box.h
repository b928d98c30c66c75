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
  // With `id_in_data`, an entry's data holds the check box's glyph in its low word and a 16-bit value above it.
  TrackListBox(FieldOwner& owner, unsigned id, const ListBoxOptions& options = {}, bool id_in_data = true)
      : XListBox(owner, id, options), id_in_data_(id_in_data) {}

  bool AddItem(const std::string& text, unsigned value, bool ticked);
  bool AppendItem(const std::string& text, bool ticked);  // for long lists: it doesn't look for an equal entry
  bool IsChecked(int index) const;

  void Attach() override;
  const MessageMap& Messages() override;

 private:
  void OnChar(UINT character, UINT repeat, UINT flags);
  void OnLButtonDown(UINT keys, POINT point);
  void OnMouseMove(UINT keys, POINT point);
  void OnLButtonUp(UINT keys, POINT point);
  void OnCaptureChanged(HWND to);
  RECT GetBox(int index) const;  // empty without an entry
  void Track(POINT point);
  void SetGlyph(int index, unsigned glyph);

  const bool id_in_data_;
  MouseCapture capture_;
};

}  // namespace uikit
