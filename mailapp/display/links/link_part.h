// A link within a line. In plain text it is a marker: a button with the URL's scheme, behind which the rest of the URL
// stays ordinary text. In formatted text it is an explicit link, with a text of its own and a target.
#pragma once

#include "mailapp/display/links/url_text.h"
#include "mailapp/display/parts/part_view.h"
#include "message/html/html_reader.h"

namespace mailapp {

class LinkPart : public PartView {
 public:
  LinkPart(std::string_view scheme, const UrlPrefix& prefix);  // a marker
  LinkPart(std::string_view shown, message::SharedLink target);

  bool IsExplicit() const { return is_explicit_; }
  bool IsBracketed() const { return is_bracketed_; }
  // Whether both are words of one explicit link.
  bool BelongsTo(const LinkPart& other) const;
  std::string GetUrl() const;  // of a marker: with what follows it in the text

  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;  // follows the link
  bool IsClickable() const override { return is_explicit_; }
  bool OnClick(EView& view) override;
  bool SetCursor(POINT point) override;
  std::optional<LinkState> GetLinkState() const override;
  std::string GetTarget() const override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override { target.InsertText(text_); }
  Text GetText() const override { return {text_}; }

 private:
  SIZE Measure(uikit::DrawContext& context) override;
  void Draw(uikit::DrawContext& context, POINT origin, bool selected) override;
  HFONT GetFont() const override { return nullptr; }
  bool IsFullWidth() const override { return false; }

  std::string text_;
  message::SharedLink target_;
  bool is_explicit_ = false, is_bracketed_ = false;
  LinkState state_;
  mutable std::size_t asked_objects_ = 0;  // how many there were when they were asked for the target
  mutable bool leads_to_part_ = false;
  int ascent_ = 0;
};

}  // namespace mailapp
