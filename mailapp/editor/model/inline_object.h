// Something other than text that stands in a text and counts as one character: an attachment, a picture, a link.
//
// The text owns it and keeps model() and offset() right, also when the object moves to another text or is deleted and
// brought back by undo. The editor lays it out, draws it and hands it the mouse through this interface.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/text_record.h"
#include "message/posting/posting_converter.h"
#include "platform/base/types.h"

namespace uikit {
class DrawContext;
}

namespace mailapp {

class EView;
class PartButton;
class TextModel;
class UndoLog;

enum class ObjectType : std::uint16_t {
  kLine = 0,
  kFile = 3,  // Opens a section.
  kMultipart = 4,
  kTextLine = 5,
  kExternalBody = 6,
  kLink = 7,
  kSectionEnd = 8,  // Closes the section of the object with the same id.
  kMessage = 9,     // Opens a section.
  kTextSection = 10,
  kFormfeed = 11,
  kPgp = 12,
  kBodyNotPresent = 13,
  kPicture = 14,
};

class InlineObject {
 public:
  virtual ~InlineObject() = default;
  InlineObject(const InlineObject&) = delete;
  InlineObject& operator=(const InlineObject&) = delete;

  ObjectType type() const { return type_; }
  std::uint32_t id() const { return id_; }
  // The text that holds it; null until it is inserted.
  TextModel* model() const { return model_; }
  TextOffset offset() const { return offset_; }

  // Showing. The text calls Attach and Detach as the object enters and leaves a text that is shown.
  virtual void Attach(EView&) {}
  virtual void Detach() {}
  virtual void OnViewResized(int /*width*/, int /*height*/) {}
  virtual void OnLowMemory(int /*percent*/) {}
  // The layout calls this before GetSize: at first, after a change of font or device, and after TextModel::Invalidate.
  virtual void Remeasure(uikit::DrawContext&) {}
  virtual SIZE GetSize() const { return {}; }
  // The height and the ascent of the line that it stands on.
  virtual void SetLineValues(int /*height*/, int /*ascent*/) {}
  // The origin is its left edge and the top of its line, in document units. There is no view while a list is printed.
  virtual void PlaceAndDraw(EView*, uikit::DrawContext&, POINT /*origin*/, bool /*selected*/) {}
  // Before each painting: the visible band, and the band that is painted anew.
  virtual void HideIfOutside(int /*top*/, int /*bottom*/, int /*painted_top*/, int /*painted_bottom*/) {}
  // Where it was last drawn; none while it is out of sight.
  virtual std::optional<RECT> GetRect() const { return {}; }
  virtual bool IsOpaque() const { return false; }  // It paints its whole line itself.
  virtual bool AcceptsCaret() const { return true; }
  virtual int GetBaselineOffset() const { return 0; }
  virtual bool BreaksPrintedPage() const { return false; }  // It is printed across a page of its own.
  struct LinkState {
    bool anchor = false, unresolved = false, visited = false;
  };
  virtual std::optional<LinkState> GetLinkState() const { return {}; }  // Only an explicit link has one.

  // The mouse and commands; points are in document units. The actions return true when the view must be refreshed.
  virtual PartButton* ButtonAt(POINT) { return nullptr; }
  virtual bool SetCursor(POINT) { return false; }
  virtual std::string GetTarget() const { return {}; }  // For the status bar.
  virtual bool IsClickable() const { return false; }
  virtual bool IsDoubleClickable() const { return false; }
  virtual bool OnClick(EView&) { return false; }
  virtual bool OnDoubleClick(EView&) { return false; }
  struct MenuEntry {
    std::string caption;  // Empty for a separator.
    unsigned command = 0;
  };
  virtual std::vector<MenuEntry> GetContextMenu() const { return {}; }
  virtual bool IsCommandEnabled(unsigned /*command*/) const { return false; }
  // A read-only text has no undo log. The object may delete itself here.
  virtual bool OnCommand(unsigned /*command*/, EView&, UndoLog*) { return false; }
  // Takes back (or repeats) a change that was recorded with UndoLog::AddObjectChange.
  virtual void UndoChange(unsigned /*command*/, bool /*redo*/) {}
  // Whether it is what a link refers to; with `activate` it then shows itself.
  virtual bool FindByReference(std::string_view /*reference*/, bool /*by_content_id*/, bool /*activate*/) {
    return false;
  }

  // Sections. Whether one follows it now, up to its section end, that can't be edited.
  virtual bool GuardsSection() const { return false; }
  virtual bool ShowsImage() const { return false; }  // The section is a picture, not text under inspection.

  // Copying. Without a clone, ExportText writes what stands for the object at the target's cursor.
  virtual std::unique_ptr<InlineObject> Clone(TextModel& /*target*/, bool /*keep_identity*/) const { return nullptr; }
  virtual void ExportText(TextModel& /*target*/) const {}
  struct Text {
    std::string text;
    bool on_own_lines = false;  // Other programs get a line end before and after it.
  };
  virtual Text GetText() const { return {}; }

  // Posting.
  virtual std::optional<std::string> GetPostingWarning(bool /*with_mime*/) const { return {}; }
  virtual bool IsPostable() const { return true; }
  virtual message::PostingConverter::Transfer GetEncodingLevel(bool /*with_mime*/) const {
    return message::PostingConverter::k7Bit;
  }
  // An object that writes itself into a message. Its section, if it is open, is not posted.
  virtual message::PostedPart* GetPostedPart() { return nullptr; }

 protected:
  explicit InlineObject(ObjectType type = ObjectType::kLine);  // Takes a new id.
  void set_id(std::uint32_t id) { id_ = id; }

 private:
  friend class TextModel;

  ObjectType type_;
  std::uint32_t id_;
  TextModel* model_ = nullptr;
  TextOffset offset_ = 0;
};

}  // namespace mailapp
