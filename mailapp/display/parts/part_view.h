// The base of everything in a shown message that isn't text: attachments, enclosed messages, pictures, links.
//
// A part doesn't keep its buttons up to date by hand. It says in GetButtons which ones it has now, and calls
// RequestRelayout when that or its size may have changed.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "mailapp/editor/model/text_model.h"
#include "platform/draw/gdi.h"

namespace mailapp {

class PartHost;

// What a command runs in.
struct PartContext {
  PartHost& host;
  EView* view = nullptr;
  UndoLog* undo = nullptr;  // none in a text that is read-only

  static PartContext Of(EView& view, UndoLog* undo = nullptr);
  HWND owner() const;  // for dialogs
};

struct ButtonInfo {
  ButtonInfo(std::string text, unsigned id, bool is_enabled = true)
      : caption(std::move(text)), command(id), enabled(is_enabled) {}
  ButtonInfo(unsigned text_id, unsigned id, bool is_enabled = true);

  std::string caption;
  unsigned command;
  bool enabled;
};

class PartView : public InlineObject {
 public:
  ~PartView() override;

  virtual std::vector<ButtonInfo> GetButtons() const { return {}; }
  // Returns whether the text or the part changed. The part may be gone afterwards.
  virtual bool RunCommand(unsigned /*command*/, const PartContext&) { return false; }

  void Attach(EView& view) override;
  void Detach() override;
  void Remeasure(uikit::DrawContext& context) final;
  SIZE GetSize() const final { return size_; }
  void SetLineValues(int height, int ascent) final;
  void PlaceAndDraw(EView* view, uikit::DrawContext& context, POINT origin, bool selected) final;
  void HideIfOutside(int top, int bottom, int painted_top, int painted_bottom) final;
  std::optional<RECT> GetRect() const final;
  PartButton* ButtonAt(POINT point) final;
  bool SetCursor(POINT point) override;
  bool OnCommand(unsigned command, EView& view, UndoLog* undo) final;

 protected:
  explicit PartView(ObjectType type);

  // Both are called with the part's font selected, unless it is printed.
  virtual SIZE Measure(uikit::DrawContext& context) = 0;
  virtual void Draw(uikit::DrawContext& context, POINT origin, bool selected) = 0;
  virtual HFONT GetFont() const;  // null: that of the text
  virtual bool IsFullWidth() const { return true; }

  void RequestRelayout() const;
  bool IsInWriter() const { return model() && model()->settings().writer_text; }
  bool IsEditable() const { return IsInWriter() && !model()->settings().read_only; }
  bool IsSentAsMime() const { return model() && model()->settings().is_mime; }
  // A copy keeps the id, but not on its way through the clipboard.
  void TakeIdentity(const PartView& source, const TextModel& target, bool keep_identity);
  // The objects of its text before it and behind it, in the order of the text.
  std::span<const std::unique_ptr<InlineObject>> ObjectsBefore() const;
  std::span<const std::unique_ptr<InlineObject>> ObjectsAfter() const;

  EView* view() const { return view_; }
  int line_base() const { return line_base_; }
  const std::vector<std::unique_ptr<PartButton>>& buttons() const { return buttons_; }

 private:
  void RenewButtons();
  std::size_t IndexInText() const;

  EView* view_ = nullptr;
  std::vector<std::unique_ptr<PartButton>> buttons_;
  SIZE size_;
  int line_height_ = 0, line_base_ = 0;
  std::optional<POINT> place_;  // where it was last drawn, while it is in sight
};

// Inserts the part at the cursor as ordinary text, whatever kind the text before it has.
InlineObject& InsertPartObject(TextModel& text, std::unique_ptr<InlineObject> part, RecordType type);
template <class Part>
Part& InsertPart(TextModel& text, std::unique_ptr<Part> part, RecordType type = RecordType::kLineObject) {
  return static_cast<Part&>(InsertPartObject(text, std::move(part), type));
}

// An empty text for what a part keeps out of sight, with the settings of the text that the part stands in.
std::unique_ptr<TextModel> MakeInnerModel(const TextModel& outer);

}  // namespace mailapp
