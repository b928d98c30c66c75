/*
 * Keeps the one current drag, and turns mouse and keys into messages to windows. Begin makes a
 * drag current, MouseMove asks the window under the mouse, and Drop asks once more before it sends
 * a copy or move. The last answer and the keys together decide both the cursor and the effect. A
 * drop, a cancel or an end sets finished_, which stops later calls from acting while a target
 * still handles its message.
 */
#include "mailapp/drag/drag_data.h"

#include <utility>

#include "mailapp/drag/pictures.h"

namespace mailapp {
namespace {

// Whoever works on the drag holds it too, since a target may open windows that end it.
std::shared_ptr<DragData> current_drag;

}  // namespace

UINT DragDropMessage() {
  static const UINT message = RegisterWindowMessage("LarkmoorDragDrop");
  return message;
}

DragEffect ChooseDragEffect(LRESULT answer, UINT keys) {
  const LRESULT copy = answer & kCopyPreferred, move = answer & kMovePreferred;
  const bool has_key = keys & (MK_CONTROL | MK_SHIFT);
  // The bits for allowed lie within those for preferred, so the whole masked value is compared.
  // Answer 0xFF0F prefers a move and allows a copy: without keys it moves, with Ctrl it copies.
  const bool can_copy = copy == kCopyPreferred || (has_key && copy == kCopyAllowed);
  const bool can_move = move == kMovePreferred || (has_key && move == kMoveAllowed);
  const bool wants_move = (keys & (MK_CONTROL | MK_SHIFT)) == MK_SHIFT;
  // Copying wins when both are possible, unless Shift alone is held.
  if (can_move && (wants_move || !can_copy)) return DragEffect::kMove;
  return can_copy ? DragEffect::kCopy : DragEffect::kNone;
}

// ---- The current drag

DragData* GetCurrentDrag() { return current_drag && !current_drag->finished_ ? current_drag.get() : nullptr; }

void EndCurrentDrag() {
  const std::shared_ptr<DragData> drag = current_drag;
  if (!drag) return;
  drag->finished_ = true;
  drag->capture_.Release();
  // The drag is still current here, or FromMessage would refuse the message. Taking the source out
  // first means that it hears of the end only once.
  if (const HWND source = std::exchange(drag->source_, 0)) drag->Send(source, DragOperation::kEnd);
  // The source may have begun another drag in its answer, and that one must stay.
  if (current_drag == drag) current_drag.reset();
}

void DragData::Begin(std::shared_ptr<DragData> drag, const Start& start) {
  EndCurrentDrag();
  drag->source_ = start.source;
  // Without a source the rectangle is empty, so the first move already counts as having left it.
  drag->start_ = start.source ? MapWindowRect(start.source, 0, start.rect) : RECT{};
  drag->capture_window_ = start.capture;
  drag->capture_.SetOwner(start.capture);
  if (start.capture) drag->capture_.Capture();
  current_drag = std::move(drag);
}

DragData* DragData::FromMessage(LPARAM lparam) {
  DragData* drag = current_drag.get();
  // The number from the message is only compared, and never used as a pointer.
  return drag && LPARAM(drag) == lparam && drag->operation_ ? drag : nullptr;
}

LRESULT DragData::Send(HWND window, DragOperation operation) {
  if (!window || !IsWindow(window)) return 0;
  // Messages can nest when a target opens a window, so the outer operation is put back afterwards.
  const std::optional<DragOperation> outer = std::exchange(operation_, operation);
  const LRESULT result = SendMessage(window, DragDropMessage(), WPARAM(kind_), LPARAM(this));
  operation_ = outer;
  return result;
}

// ---- Mouse and keys

// Asks the window under the point. False while the mouse has not left the start.
bool DragData::Track(POINT screen) {
  // Once outside, the drag stays so, even if the mouse comes back to the start.
  if (!outside_ && PtInRect(start_, screen)) return false;
  outside_ = true;
  const HWND window = WindowFromPoint(screen);
  if (window != target_) Send(std::exchange(target_, window), DragOperation::kLeave);
  if (target_) target_point_ = ScreenToClient(target_, screen);
  answer_ = Send(target_, DragOperation::kQuery);
  return true;
}

unsigned DragData::CursorFor(DragEffect) const { return picture::kNoDropCursor; }

void DragData::ShowCursor(UINT keys) const {
  SetCursor(CreateIconCursor(LoadIcon(CursorFor(ChooseDragEffect(answer_, keys)))));
}

void DragData::MouseMove(POINT screen, UINT keys) {
  const std::shared_ptr<DragData> self = current_drag;
  if (!finished_ && Track(screen)) ShowCursor(keys);
}

void DragData::Drop(POINT screen, UINT keys) {
  const std::shared_ptr<DragData> self = current_drag;
  if (std::exchange(finished_, true)) return;
  if (Track(screen)) {
    capture_.Release();
    SetCursor(LoadCursor(IDC_ARROW));
    const DragEffect effect = ChooseDragEffect(answer_, keys);
    if (effect != DragEffect::kNone)
      Send(target_, effect == DragEffect::kCopy ? DragOperation::kCopy : DragOperation::kMove);
    OnDropped();
  }
  if (current_drag == self) EndCurrentDrag();
}

void DragData::OnKey(UINT key) {
  if (finished_) return;
  // A drag that has lost the mouse, as to an alert, would never see the button go up.
  if (key == VK_ESCAPE || GetCapture() != capture_window_) return Cancel();
  if (!outside_ || (key != VK_SHIFT && key != VK_CONTROL)) return;
  // A key message brings no mouse flags, so they are put together from the state of the keys.
  ShowCursor((GetKeyState(VK_SHIFT) < 0 ? MK_SHIFT : 0u) | (GetKeyState(VK_CONTROL) < 0 ? MK_CONTROL : 0u));
}

void DragData::Cancel() {
  const std::shared_ptr<DragData> self = current_drag;
  if (std::exchange(finished_, true)) return;
  outside_ = true;  // It is no click either.
  Send(target_, DragOperation::kLeave);
  SetCursor(LoadCursor(IDC_ARROW));
  if (current_drag == self) EndCurrentDrag();
}

}  // namespace mailapp
