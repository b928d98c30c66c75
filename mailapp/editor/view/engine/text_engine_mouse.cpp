// The mouse: placing the caret, dragging a selection, and handing clicks and commands to the inline objects.
#include "mailapp/editor/model/words.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "mailapp/editor/view/text_spelling.h"
#include "uikit/views/hold_within.h"

namespace mailapp {

namespace {
constexpr unsigned kAutoScrollMs = 50;
}

void TextEngine::ClickAt(POINT at, const InlineObject* object, bool extend) {
  // An object that refuses the caret gets it right behind it, at the next offset.
  MoveCaretByUser(object && !object->AcceptsCaret() ? LayoutPoint{object->offset() + 1} : layout().PositionAt(at),
                  extend);
}

void TextEngine::RunObjectAction(const std::function<void()>& action) {
  // The action may destroy this engine. The weak pointer is a local copy, so it can be asked
  // afterwards without touching any member.
  const std::weak_ptr<bool> life = life_;
  action();
  if (life.expired()) return;
  if (spelling_) spelling_->OnEdited();
  Refresh();
}

// ---- The left button

void TextEngine::OnLButtonDown(UINT keys, POINT at) {
  InlineObject* const object = text_.ObjectAt(at);
  PartButton* const button = object ? object->ButtonAt(at) : nullptr;
  // Away from buttons and clickable objects, the press places the caret and captures the mouse for
  // dragging a selection. With Shift it extends the selection that is there.
  if (!button && !(object && object->IsClickable())) {
    capture_.Capture();
    ClickAt(at, object, keys & MK_SHIFT);
    return Refresh();
  }

  ClickAt(at, object);
  if (!button) return RunObjectAction([&] { object->OnClick(view_); });
  // The button is remembered only if it takes the press. Moves and the release then go to it
  // instead of the selection.
  if (button->OnLButtonDown(keys, at, capture_)) {
    pressed_button_ = button;
    command_object_ = object;
  }
  Refresh();
}

void TextEngine::OnLButtonUp(POINT at) {
  // A release without the capture belongs to a press that started no drag here.
  if (!capture_.IsCaptured()) return;
  if (PartButton* const button = std::exchange(pressed_button_, nullptr)) return button->OnLButtonUp(at, capture_);
  ReleaseCapture();
  // Scrolls only if the caret's line has the ordinary height, so that a click beside a tall
  // picture doesn't make the view jump.
  if (layout().lines()[layout_.LineOf(caret_)].height == layout_.line_height()) Refresh(Reveal::kNearest);
}

void TextEngine::OnLButtonDblClk(UINT keys, POINT at) {
  InlineObject* const object = text_.ObjectAt(at);
  // The second press of a double click on a button counts as another single press.
  if (object && object->ButtonAt(at)) return OnLButtonDown(keys, at);
  ClickAt(at, object);
  if (object && object->IsDoubleClickable()) return RunObjectAction([&] { object->OnDoubleClick(view_); });
  if (object) return Refresh();
  SelectRange(WordAt(text_, caret_.offset), Reveal::kNo);
}

void TextEngine::OnMouseMove(UINT keys, POINT at) {
  if (!capture_.IsCaptured()) {
    const InlineObject* const object = text_.ObjectAt(at);
    return GetEditorShell().SetStatusText(object ? object->GetTarget() : "");
  }
  // The button was let go where no message reached the view, so the drag ends now.
  if (!(keys & MK_LBUTTON)) return ReleaseCapture();
  if (pressed_button_) return pressed_button_->OnMouseMove(at, capture_);

  const uikit::HeldPoint held = uikit::HoldWithin(view_.GetClientRectDoc(), at);
  // Kept in window coordinates, since the timer goes on using it while the document scrolls
  // beneath a resting mouse.
  drag_point_ = view_.DocToClient(held.point);
  // The first move onto an edge starts the timer and scrolls at once. Moves inside the window also
  // go through AutoScrollTick, which then only extends the selection.
  const bool was_scrolling = std::exchange(drag_edges_, held.edges) != 0;
  if (drag_edges_ && was_scrolling) return;  // The timer sets the pace, however much the mouse moves.
  if (drag_edges_) view_.SetTimer(kAutoScrollTimer, kAutoScrollMs);
  AutoScrollTick();
}

void TextEngine::AutoScrollTick() {
  if (!drag_edges_) view_.KillTimer(kAutoScrollTimer);
  if (!capture_.IsCaptured()) return;
  // Gives -1, 1 or 0 for each axis, so a corner scrolls both ways at once.
  const auto step = [&](int back, int forth) { return drag_edges_ & back ? -1 : drag_edges_ & forth ? 1 : 0; };
  view_.ScrollBy({step(uikit::kAtLeft, uikit::kAtRight) * scroll_.char_width(),
                  step(uikit::kAtTop, uikit::kAtBottom) * scroll_.row_height()});
  // A picture is selected by dragging beyond it, not by a shaky click on it.
  const POINT at = view_.ClientToDoc(drag_point_);
  ClickAt(at, drag_edges_ ? nullptr : text_.ObjectAt(at), true);
  Refresh();
}

void TextEngine::ReleaseCapture() {
  drag_edges_ = 0;
  view_.KillTimer(kAutoScrollTimer);
  // The pointer is emptied before the button is released, so nothing can reach the button through
  // it again.
  if (PartButton* const button = std::exchange(pressed_button_, nullptr)) {
    command_object_ = nullptr;
    button->Release(capture_);
  }
  capture_.Release();
}

void TextEngine::OnSetCursor(POINT at) {
  if (pressed_button_) return SetArrowCursor();
  // During a drag no object is asked, and the text cursor stays even over a picture.
  InlineObject* const object = capture_.IsCaptured() ? nullptr : text_.ObjectAt(at);
  if (!object || !object->SetCursor(at)) SetCursor(LoadCursor(IDC_IBEAM));
}

// ---- The right button, and the commands of objects

void TextEngine::OnRButtonDown(POINT at) {
  if (capture_.IsCaptured()) return;
  const TextOffset offset = layout().PositionAt(at).offset;
  // A right click on the selection, its ends included, leaves it alone so that the menu can act on
  // it.
  if (HasSelection() && offset >= selection().begin && offset <= selection().end) return;
  ClickAt(at, text_.ObjectAt(at));
  Refresh();
}

void TextEngine::AppendContextMenu(HMENU menu, std::optional<POINT> at) {
  // The object is remembered beyond the menu, because its commands are checked and run later. With
  // a selection, or without a point, no object is chosen and the spelling items take its place.
  command_object_ = at && !HasSelection() ? text_.ObjectAt(*at) : nullptr;
  if (command_object_) {
    for (const auto& [caption, command] : command_object_->GetContextMenu())
      AppendMenu(menu, caption.empty() ? MF_SEPARATOR : MF_STRING, command, caption);
  } else if (spelling_) {
    spelling_->AppendContextMenu(menu);
  }
}

bool TextEngine::IsObjectCommandEnabled(unsigned command) const {
  return command_object_ && command_object_->IsCommandEnabled(command);
}

void TextEngine::ObjectCommand(unsigned command) {
  if (!command_object_ || capture_.IsCaptured()) return;
  // Forgotten before the command runs, since the command may remove the object from the text.
  InlineObject* const object = std::exchange(command_object_, nullptr);
  // The undo log is passed on only if the text can be written, so an object can tell the two cases
  // apart.
  RunObjectAction([&] { object->OnCommand(command, view_, IsWritable() ? &undo_log() : nullptr); });
}

void TextEngine::GoToObject(const InlineObject& object, bool scroll_to_top) {
  MoveCaret({object.offset()});
  Refresh(scroll_to_top ? Reveal::kAtTop : Reveal::kWithMargin);
  // Moved only after the scroll, so that the object's own beginning is what comes into view.
  if (!object.AcceptsCaret()) MoveCaret({object.offset() + 1});
  Refresh();
}

}  // namespace mailapp
