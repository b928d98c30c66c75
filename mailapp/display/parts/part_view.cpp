/*
 * Keeps what parts in a text have in common while a view shows them: their buttons, size and
 * place. Remeasure renews the buttons and takes the size, SetLineValues adds the height of the
 * line, and PlaceAndDraw records where the part went on the screen. GetRect answers from that
 * place until HideIfOutside or Detach forgets it. A derived part supplies the measuring and
 * drawing, and RequestRelayout tells the model when its layout is out of date.
 */
#include "mailapp/display/parts/part_view.h"

#include <algorithm>
#include <limits>

#include "mailapp/display/part_host.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "mailapp/editor/view/view_document.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

// Negative, so that Windows takes it for the height of the characters and not of their cells. At
// 96 dots per inch 13 pixels are 9.75 points.
constexpr int kFontHeight = -13;  // 10 points

// Selects a font for as long as it lives. Without a font, or in print, it selects nothing, and the
// null in former_ tells the destructor to leave the context alone.
class SelectedFont {
 public:
  SelectedFont(uikit::DrawContext& context, HFONT font)
      : context_(context), former_(font && !context.IsPrinting() ? context.SelectObject(font) : nullptr) {}
  ~SelectedFont() {
    if (former_) context_.SelectObject(former_);
  }
  SelectedFont(const SelectedFont&) = delete;

 private:
  uikit::DrawContext& context_;
  HFONT former_;
};

}  // namespace

PartContext PartContext::Of(EView& view, UndoLog* undo) {
  // Shared by the views whose document is no PartHost, so that the reference in the context is
  // valid for them, too.
  static PartHost nobody;
  auto* const host = dynamic_cast<PartHost*>(&view.document());
  return {host ? *host : nobody, &view, undo};
}

HWND PartContext::owner() const { return view ? view->m_hWnd : 0; }

ButtonInfo::ButtonInfo(unsigned text_id, unsigned id, bool is_enabled)
    : ButtonInfo(LoadString(text_id), id, is_enabled) {}

PartView::PartView(ObjectType type) : InlineObject(type) {}
PartView::~PartView() = default;

void PartView::Attach(EView& view) {
  view_ = &view;
  for (const auto& button : buttons_) button->Attach(view_);
}

void PartView::Detach() {
  view_ = nullptr;
  place_.reset();
  for (const auto& button : buttons_) button->Attach(nullptr);
}

// The buttons stay as long as they are the same ones, since the editor may be following one that is pressed.
void PartView::RenewButtons() {
  const std::vector<ButtonInfo> wanted = GetButtons();
  // Commands and their order decide. A new caption or state goes into the existing button below,
  // and after this both lists have the same length.
  if (!std::ranges::equal(buttons_, wanted, [](const auto& button, const ButtonInfo& info) {
        return button->command() == info.command;
      })) {
    buttons_.clear();
    for (const ButtonInfo& info : wanted) buttons_.push_back(std::make_unique<PartButton>(info.caption, info.command));
  }
  for (std::size_t i = 0; i < wanted.size(); ++i) {
    buttons_[i]->SetCaption(wanted[i].caption);
    buttons_[i]->Enable(wanted[i].enabled, false);
    buttons_[i]->Attach(view_);
  }
}

void PartView::Remeasure(uikit::DrawContext& context) {
  // Before measuring, since Measure may use the buttons for the size.
  RenewButtons();
  const SelectedFont font(context, GetFont());
  size_ = Measure(context);
}

void PartView::SetLineValues(int height, int ascent) {
  line_height_ = height;
  line_base_ = ascent;
}

void PartView::PlaceAndDraw(EView*, uikit::DrawContext& context, POINT origin, bool selected) {
  // Positions on a printed page mean nothing to the mouse, so printing leaves the place on the
  // screen as it was.
  if (!context.IsPrinting()) place_ = origin;
  const SelectedFont font(context, GetFont());
  const int alignment = SetTextAlign(context.dc(), int{TA_LEFT} | TA_TOP);
  const int mode = SetBkMode(context.dc(), TRANSPARENT);
  Draw(context, origin, selected);
  SetBkMode(context.dc(), mode);
  SetTextAlign(context.dc(), alignment);
}

// A part within the painted band may have moved. It gets its place again when it is drawn.
void PartView::HideIfOutside(int top, int bottom, int painted_top, int painted_bottom) {
  const std::optional<RECT> rect = GetRect();
  // The band test looks at the top edge alone. With 0 to 400 in sight and 100 to 200 painted, a
  // part from 150 to 180 loses its place, while one from 50 to 120 keeps it.
  if (rect && (rect->bottom <= top || rect->top >= bottom || (rect->top >= painted_top && rect->top < painted_bottom)))
    place_.reset();
}

std::optional<RECT> PartView::GetRect() const {
  if (!place_) return std::nullopt;
  const int bottom = place_->y + std::max(line_height_, size_.cy);
  // The right edge has no real limit, so whoever walks over the rectangle has to clip it to the
  // window.
  if (IsFullWidth()) return RECT{0, place_->y, std::numeric_limits<int>::max(), bottom};
  return RECT{place_->x, place_->y, place_->x + size_.cx, bottom};
}

PartButton* PartView::ButtonAt(POINT point) {
  for (const auto& button : buttons_)
    if (button->HitTest(point)) return button.get();
  return nullptr;
}

bool PartView::SetCursor(POINT point) {
  if (!ButtonAt(point)) return false;
  SetArrowCursor();
  return true;
}

bool PartView::OnCommand(unsigned command, EView& view, UndoLog* undo) {
  // Nothing of the part is used after the call, because the command may have removed it.
  return RunCommand(command, PartContext::Of(view, undo));
}

HFONT PartView::GetFont() const {
  // Made once and shared by the parts that don't override this, so no user of it may delete it.
  static const HFONT font = CreateFontIndirect({.lfHeight = kFontHeight, .lfFaceName = "Arial"});
  return font;
}

void PartView::RequestRelayout() const {
  if (model()) model()->Invalidate(*this);
}

void PartView::TakeIdentity(const PartView& source, const TextModel& target, bool keep_identity) {
  const bool from_clipboard = source.model() && source.model()->settings().is_clipboard;
  if (keep_identity && !from_clipboard && !target.settings().is_clipboard) set_id(source.id());
}

std::size_t PartView::IndexInText() const {
  const auto objects = model()->objects();
  // A binary search, which needs the objects in the order of their offsets and this part among
  // them. The callers have checked that there is a model.
  return std::size_t(std::ranges::lower_bound(objects, offset(), {}, &InlineObject::offset) - objects.begin());
}

std::span<const std::unique_ptr<InlineObject>> PartView::ObjectsBefore() const {
  if (!model()) return {};
  return model()->objects().first(IndexInText());
}

std::span<const std::unique_ptr<InlineObject>> PartView::ObjectsAfter() const {
  if (!model()) return {};
  // Skips the part itself. For the last of three the index is 2, and subspan(3) is empty.
  return model()->objects().subspan(IndexInText() + 1);
}

InlineObject& InsertPartObject(TextModel& text, std::unique_ptr<InlineObject> part, RecordType type) {
  const BlockKind kind = text.kind();
  text.set_kind(BlockKind::kPlain);
  InlineObject& inserted = text.InsertObject(std::move(part), type);
  // Puts the kind back, so that text inserted next goes on as before the part.
  text.set_kind(kind);
  return inserted;
}

std::unique_ptr<TextModel> MakeInnerModel(const TextModel& outer) {
  auto inner = std::make_unique<TextModel>(&outer);
  // The outer text may be one for the clipboard. With that setting the inner parts would lose
  // their ids in TakeIdentity.
  inner->settings().is_clipboard = false;
  if (inner->TakesViews()) inner->set_kind(BlockKind::kPlain);
  return inner;
}

}  // namespace mailapp
