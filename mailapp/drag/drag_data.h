// The program's own drag and drop. One drag exists at a time. It talks to windows through the registered message
// "LarkmoorDragDrop": wParam is its kind, lParam the drag itself, and operation() says what is asked.
//
//   LRESULT Target::OnDragDrop(WPARAM, LPARAM lparam) {
//     DragData* drag = DragData::FromMessage(lparam);
//     if (!drag) return 0;
//     if (drag->operation() == DragOperation::kQuery) return kCopyPreferred;
//     if (drag->operation() == DragOperation::kCopy) Insert(drag->GetText(), drag->target_point());
//     return 0;
//   }
//
// The main frame holds the mouse during a drag, and passes mouse and keys on to GetCurrentDrag().
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "uikit/draw/mouse_capture.h"

namespace mailapp {

struct CopiedItems;

UINT DragDropMessage();

enum class DragKind : WPARAM { kFiles = 0x01, kArticles = 0x14, kMessages = 0x15 };

enum class DragOperation {
  kEnd,    // To the source: the drag is over.
  kQuery,  // To the window under the mouse, which returns DragAnswer bits.
  kCopy,   // To the target: dropped.
  kMove,
  kLeave,  // To the former target: the mouse has left it, or the drag was cancelled.
};

// A preferred effect needs no key. One that is only allowed needs Ctrl (copy) or Shift (move).
enum DragAnswer : LRESULT {
  kCopyAllowed = 0x000F,
  kCopyPreferred = 0x00FF,
  kMoveAllowed = 0x0F00,
  kMovePreferred = 0xFF00,
  kStartsMessage = 0x10000,  // The copy opens a writer window; this only changes the cursor.
};

enum class DragEffect { kNone, kCopy, kMove };
DragEffect ChooseDragEffect(LRESULT answer, UINT keys);  // MK_CONTROL and MK_SHIFT

class DragData {
 public:
  virtual ~DragData() = default;
  DragData(const DragData&) = delete;
  DragData& operator=(const DragData&) = delete;

  // The drag of a message. Any program can post that message, so the result is null unless lParam is the current drag
  // and that is sending right now.
  static DragData* FromMessage(LPARAM lparam);

  // ---- For targets

  DragKind kind() const { return kind_; }
  DragOperation operation() const { return operation_.value_or(DragOperation::kEnd); }
  POINT target_point() const { return target_point_; }  // in the target's client area
  HWND source() const { return source_; }
  bool HasLeftStart() const { return outside_; }  // If it hasn't, the press was a click.

  // The dropped file, for the first who asks. Several files are refused with a warning.
  virtual std::optional<std::string> GetSingleFile() { return std::nullopt; }
  // The text of the dragged messages or articles; null when there is none.
  virtual const CopiedItems* GetText() { return nullptr; }

  // ---- For the window that holds the mouse. Points are on the screen; the last three may end and delete the drag.

  void MouseMove(POINT screen, UINT keys);
  void Drop(POINT screen, UINT keys);
  void OnKey(UINT key);  // pressed or released
  void Cancel();

  struct Start {
    HWND capture = 0;  // gets the mouse
    HWND source = 0;
    RECT rect;  // in the source's client area; the drag begins when the mouse leaves it
  };
  // Ends the current drag, and makes this one current.
  static void Begin(std::shared_ptr<DragData> drag, const Start& start);

 protected:
  explicit DragData(DragKind kind) : kind_(kind) {}

  virtual unsigned CursorFor(DragEffect effect) const;  // the number of a picture
  virtual void OnDropped() {}                           // after the target, if any, has had its turn

  LRESULT Send(HWND window, DragOperation operation);
  LRESULT answer() const { return answer_; }
  bool IsOverSource() const { return target_ && target_ == source_; }

 private:
  friend void EndCurrentDrag();
  friend DragData* GetCurrentDrag();

  bool Track(POINT screen);
  void ShowCursor(UINT keys) const;

  const DragKind kind_;
  HWND capture_window_ = 0, source_ = 0, target_ = 0;
  uikit::MouseCapture capture_;
  RECT start_;  // on the screen
  POINT target_point_;
  LRESULT answer_ = 0;
  std::optional<DragOperation> operation_;  // while a message is being sent
  bool outside_ = false, finished_ = false;
};

DragData* GetCurrentDrag();  // null unless one is under way
void EndCurrentDrag();

}  // namespace mailapp
