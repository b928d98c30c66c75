// A part that opens a section of the message, which can be collapsed.
//
// While it is expanded, the section's text follows the part in the body, up to the next object with the same id: its
// SectionEnd, or the next entry of a digest. While it is collapsed, the part keeps that text to itself. A part that
// begins collapsed may make its text only when it is first shown.
#pragma once

#include "mailapp/display/parts/framed_part.h"

namespace message {
class PartData;
}

namespace mailapp {

class SectionPart : public FramedPart {
 public:
  ~SectionPart() override;

  bool IsExpanded() const { return is_expanded_; }
  int GetLevel() const override { return level_; }
  virtual unsigned GetEndIcon() const = 0;
  virtual std::string GetEndCaption() const;

  // While a text is built: the section's text is going to follow the part, and then its end.
  void BeginExpanded() { is_expanded_ = true; }
  void InsertEnd() const;  // at the cursor

  // Each is one step for undo. Expand returns false when there is nothing to show.
  bool Expand();
  void Collapse();

  bool RunCommand(unsigned command, const PartContext& context) override;  // Show and Hide
  void UndoChange(unsigned command, bool redo) override;
  void OnViewResized(int width, int height) override;
  int GetBaselineOffset() const override { return (GetSize().cy / 2 + 3) / 2; }

 protected:
  // Each kind of section has three glyphs that follow each other.
  static unsigned EndIconOf(unsigned first_icon) { return first_icon + 2; }
  unsigned IconOf(unsigned first_icon) const { return first_icon + is_expanded_; }

  SectionPart(ObjectType type, int level);  // collapsed

  // Makes the text of a section that has none yet. False when it can't.
  virtual bool Fill(TextModel&) const { return false; }
  virtual std::vector<std::string> GetHeaderLines() const { return {}; }

  Band GetBand() const override { return is_expanded_ ? Band::kOpening : Band::kClosed; }
  Places Layout(const Metrics& metrics) const override;
  int RightEdge() const;  // where its lines should end in the window; 0 without one

  // The section's text in the body, without its end; empty while it is collapsed.
  TextRange SectionRange() const;
  const TextModel* hidden_text() const { return hidden_.get(); }
  TextModel& MakeHiddenText(const TextModel& outer);
  // For a copy. The hidden text is left out when Fill can make it again.
  void CopySection(const SectionPart& source, const TextModel& target, bool keep_identity);
  void CopyHiddenText(const SectionPart& source);

  void RequestRelayout() const;  // of its end, too
  void RecordUndo(unsigned command) const;
  void ToggleHeaderLines();
  bool ShowsHeaderLines() const;
  // Copies an enclosed message as text, with its header. The text of an expanded section follows with the body.
  void ExportMessage(TextModel& target, const TextModel* hidden) const;
  bool IsInsideOtherSection() const;

  // Both delete the part with its section, as one step for undo.
  void ReplaceBy(std::unique_ptr<InlineObject> other);
  void ReplaceBy(TextModel& text);
  // A copy of the section's text, shown or not. Null when it has none.
  std::unique_ptr<TextModel> CopyOfText() const;

 private:
  const InlineObject* FindEnd() const;  // null unless the next object of its id is a SectionEnd
  const InlineObject* NextOfSameId() const;
  TextRange WholeRange() const;

  int level_;
  bool is_expanded_ = false;
  bool needs_end_ = true;  // false for an entry of a digest that reaches to the next one
  std::unique_ptr<TextModel> hidden_;
};

// Closes the section of the part before it that has the same id, and takes its looks from that part.
class SectionEnd : public FramedPart {
 public:
  explicit SectionEnd(std::uint32_t id);

  const SectionPart* FindOpening() const;
  Label GetLabel() const override;
  bool AcceptsCaret() const override { return false; }
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;

 private:
  Band GetBand() const override { return Band::kEnd; }
  int GetLevel() const override;
  Places Layout(const Metrics& metrics) const override;
};

}  // namespace mailapp
