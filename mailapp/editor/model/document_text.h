// The text of a reader or writer window: a text model with its margins and tab stops, which can be checked and posted.
#pragma once

#include <string>
#include <vector>

#include "mailapp/editor/model/ruler_format.h"
#include "mailapp/editor/model/text_model.h"
#include "message/posting/posting_converter.h"

namespace mailapp {

// What a text asks of the engine that shows it.
class TextPresenter {
 public:
  virtual ~TextPresenter() = default;
  // The offsets, in order, at which a display line begins although no record ended the one before. Those above
  // range.begin and up to range.end are wanted.
  virtual std::vector<TextOffset> SoftBreaks(TextRange range) = 0;
  virtual SIZE PrintPageSize() const { return {}; }
  virtual void OnRulerChanged() {}  // After SetRuler, also by undo.
};

class DocumentText : public TextModel {
 public:
  // Margins and columns count half average characters; a wrap column of 0 is none.
  struct Options {
    int left_margin = 0, right_margin = 144;
    int quoted_wrap_column = 0, wrap_column = 0;
    bool show_marks = false;  // Line ends and tabs are drawn.
    std::string quote_mark = ">";
  };
  DocumentText() : DocumentText(Options{}) {}
  explicit DocumentText(Options options);
  ~DocumentText() override;

  Options& options() { return options_; }
  const Options& options() const { return options_; }
  const std::string& quote_mark() const { return options_.quote_mark; }  // What a quotation mark record shows.
  void SetQuoteMark(std::string text);                                   // Does nothing once the text is shown.

  // Until the layout rescales it to its font, the ruler counts kUnmeasuredGrid to a character.
  static constexpr int kUnmeasuredGrid = 8;
  const RulerFormat& ruler() const { return ruler_; }
  void SetRuler(RulerFormat ruler);                // Tells the presenter.
  RulerFormat& mutable_ruler() { return ruler_; }  // For the layout itself.
  // The next tab stop after a column, in half characters.
  int NextTabColumn(int column) const;

  TextPresenter* presenter() const { return presenter_; }
  void set_presenter(TextPresenter* presenter) { presenter_ = presenter; }
  SIZE EnginePageSize() const { return presenter_ ? presenter_->PrintPageSize() : SIZE{}; }

  // False once its undo log has recorded anything. The engine calls set_unchanged(IsUnchanged()) before it ends its
  // log.
  bool IsUnchanged() const;
  void set_unchanged(bool unchanged) { unchanged_ = unchanged; }
  std::size_t change_count() const { return changes_.count; }  // Rises with every edit while the text is shown.
  bool IsAtLineStart(TextOffset offset) const;

  InlineObject* ObjectAt(POINT point) const;  // In document units.
  void ViewResized(int width, int height);
  void ForwardLowMemory(int percent);

  // Posting.
  message::PostingConverter::Format posting_format() const { return posting_format_; }
  void set_posting_format(message::PostingConverter::Format format) { posting_format_ = format; }
  // With MIME, only characters that ISO 8859-1 lacks are odd; without it, all above ASCII are.
  message::PostingConverter::Scan ScanForSending(bool with_mime) const;
  // The text with the line breaks of the window that shows it. It refers to the text's objects.
  message::WrittenText GetWrittenText() const;

 private:
  struct ChangeCounter : TextObserver {
    explicit ChangeCounter(const DocumentText& owner) : text(owner) {}
    void OnTextChanged(const TextChange& change) override;
    const DocumentText& text;
    std::size_t count = 0;
  };

  Options options_;
  RulerFormat ruler_;
  TextPresenter* presenter_ = nullptr;
  ChangeCounter changes_{*this};
  bool unchanged_ = true;
  message::PostingConverter::Format posting_format_ = message::PostingConverter::kPlain;
};

// The soft breaks of a text in the range; none unless it is a document's text that is shown.
std::vector<TextOffset> SoftBreaksOf(const TextModel& text, TextRange range);

}  // namespace mailapp
