// For tests: shows a message as one string. A part view stands in brackets, with its text in braces:
//
//   Hello
//   [attachment image/gif "cat.gif" 43 bytes]
//   [enclosed message from Ann <ann@example.com>: {Lunch?
//   }]
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "core/base/testing/scripted_prompts.h"
#include "core/base/text.h"
#include "message/html/html_reader.h"
#include "message/mime/mime_message.h"

namespace message {

// Seeks first, so data that was read before can be read again, and checks that the read gives as
// many bytes as size() says.
inline std::string ReadAll(PartData& data) {
  std::string bytes(data.size(), 0);
  data.Seek(0);
  EXPECT_EQ(data.Read(bytes.data(), bytes.size()), bytes.size());
  return bytes;
}

// Every view is one character, as in a window.
class RecordedText : public DisplayText {
 public:
  std::size_t Position() const override { return text_.size(); }
  // A view that stands right at the position goes as well. A position beyond the end must not get
  // through: resize would fill up with zeros, which Shown takes for views that aren't in the map.
  void DropFrom(std::size_t position) override {
    ASSERT_LE(position, text_.size());
    text_.resize(position);
    views_.erase(views_.lower_bound(position), views_.end());
  }
  void SetKind(Kind kind) override { kind_ = kind; }
  // Returns how many characters could not be shown. The converter sees each character first and
  // may take it in; text that it gives out goes in before the character itself.
  std::size_t AddText(std::string_view text, int charset, CharsetConverter& converter) override {
    std::size_t missing = 0;
    CharsetConverter::Converted converted;
    for (char c : text) {
      const bool is_taken = converter.Step(c, charset, CharsetConverter::kScreen, converted);
      Add(converted.text);
      missing += !converted.clean;
      converted = {};
      if (is_taken || c == '\r') continue;
      const bool is_line_end = c == '\n';
      // Decided for the whole text of this call: "a\r\nb\n" keeps both line ends because it has
      // one CRLF, while "a\n" becomes "a ".
      if (is_line_end && text.find("\r\n") == text.npos) c = ' ';  // A window shows a bare LF as a blank.
      // A character that the screen lacks is counted but still added as it came. Line ends are
      // exempt, even if they became a blank.
      if (!is_line_end &&
          CharsetConverter::MapChar(c, charset, CharsetConverter::kScreen) >= CharsetConverter::kMissing)
        ++missing;
      Add({&c, 1});
    }
    return missing;
  }
  void AddRun(const HtmlRun& run) override { Add(run.format.kind() == TextFormat::kLineEnd ? "\n" : run.text); }
  void AddHeaderLines(std::span<const std::string> lines, bool) override {
    for (const std::string& line : lines) Add(line + "\n");
  }
  // The function is called by Shown, not here, so a view can be added first and its text filled in
  // later. The map entry is made before the zero is appended, because the length at that time is
  // the index of the zero.
  void AddView(std::function<std::string()> view, std::shared_ptr<PartData> data = nullptr) {
    views_[text_.size()] = {std::move(view), std::move(data)};
    text_ += char(0);
  }

  // A zero in the text stands for a view. Add turns real zeros into blanks, so a zero found here
  // has its entry in the map.
  std::string Shown() const {
    std::string shown;
    for (std::size_t i = 0; i < text_.size(); ++i) shown += text_[i] ? std::string(1, text_[i]) : views_.at(i).show();
    return shown;
  }
  // What its views hold.
  std::string Data() const {
    std::string all;
    for (const auto& [position, view] : views_)
      if (view.data) all += ReadAll(*view.data);
    return all;
  }
  const std::string& text() const { return text_; }
  std::string quoted;  // the lines shown as quotations

 private:
  void Add(std::string_view text) {
    for (char c : text) text_ += c ? c : ' ';
    if (kind_ == kQuoted) quoted += text;
  }

  std::string text_;
  struct View {
    std::function<std::string()> show;
    std::shared_ptr<PartData> data;
  };
  std::map<std::size_t, View> views_;
  Kind kind_ = kPlain;
};

class RecordedParts : public PartFactory {
 public:
  std::vector<AttachmentInfo> attachments;
  std::vector<EncodedFileInfo> files;
  std::vector<ForwardedInfo> forwarded;
  std::vector<ExternalBodyInfo> external_bodies;
  std::vector<TextPartInfo> boxes;
  // In the order in which the boxes are finished, which differs from that of boxes if one is
  // finished inside another.
  std::vector<TextPartResult> box_results;
  std::vector<HeaderInfo> headers;
  std::vector<LineRange> enclosed;
  std::vector<std::shared_ptr<PgpBlock>> pgp_blocks;
  std::vector<std::string> multiparts;

  // The subtype is compared without regard to case. Alternatives get a text each, so that a test
  // can tell them apart; other kinds are left to the base class.
  std::unique_ptr<MultipartView> MakeMultipart(DisplayText& text, const MultipartInfo& info) override {
    multiparts.push_back(info.subtype);
    if (EqualsNoCase(info.subtype, "alternative")) return std::make_unique<Alternatives>(text);
    return std::make_unique<MultipartView>(text);
  }
  void AddAttachment(DisplayText& text, const AttachmentInfo& info) override {
    attachments.push_back(info);
    Add(text, "[attachment " + info.type + "/" + info.subtype + Quote(info.file_name) + Quote(info.caption) + " " +
                  std::to_string(info.data->size()) + " bytes]");
  }
  // The string is made at once, so the view shows the size of this moment; without a name it reads
  // "[file 225 bytes]". The data goes along for Data().
  void AddEncodedFile(DisplayText& text, const EncodedFileInfo& info) override {
    files.push_back(info);
    const std::string view = "[file" + Quote(info.file.name) + " " + std::to_string(info.file.data->size()) + " bytes]";
    Recorded(text).AddView([view] { return view; }, info.file.data);
  }
  void AddForwarded(DisplayText& text, const ForwardedInfo& info) override {
    forwarded.push_back(info);
    Add(text, "[forwarded " + std::to_string(info.data->size()) + " bytes]");
  }
  void AddExternalBody(DisplayText& text, const ExternalBodyInfo& info) override {
    external_bodies.push_back(info);
    Add(text, "[external body]");
  }
  void AddPgpKey(DisplayText& text, const std::shared_ptr<PartData>& data) override {
    Add(text, "[PGP key " + std::to_string(data->size()) + " bytes]");
  }
  void AddBodyMissing(DisplayText& text) override { Add(text, "[no body]"); }

  TextPartView* AddTextPart(DisplayText& text, const TextPartInfo& info) override {
    boxes.push_back(info);
    return &Keep(
        new Box(*this, Recorded(text),
                std::string(info.is_closed ? "closed " : "") + info.type + "/" + info.subtype + Quote(info.file_name)));
  }
  // What follows is written into the same text until Finish adds the closing brace. So an enclosed
  // message takes up positions for its characters, while a box takes one for its whole content.
  HeaderView* AddHeader(DisplayText& text, const HeaderInfo& info) override {
    headers.push_back(info);
    Add(text, "[" + info.caption + " from " + info.sender + ": {");
    return &Keep(new Header(*this, Recorded(text)));
  }
  PgpView* AddPgpBlock(DisplayText& text, const std::shared_ptr<PgpBlock>& block, int, bool) override {
    pgp_blocks.push_back(block);
    Recorded(text).AddView([kind = block->kind] { return "[PGP " + std::to_string(kind) + ": {"; }, block->text);
    return &Keep(new Pgp(Recorded(text)));
  }

 private:
  // Throws std::bad_cast for another kind of text, so the texts that views give out for their
  // content have to be RecordedText too.
  static RecordedText& Recorded(DisplayText& text) { return dynamic_cast<RecordedText&>(text); }
  static void Add(DisplayText& text, const std::string& view) {
    Recorded(text).AddView([view] { return view; });
  }
  static std::string Quote(const std::string& text) { return text.empty() ? text : " \"" + text + "\""; }
  // Holds views of unlike classes in one list. A void pointer can't be deleted as such, so the
  // deleter casts back to the class. The caller gets a plain pointer, valid as long as this object
  // lives.
  template <class T>
  T& Keep(T* view) {
    views_.emplace_back(view, [](void* p) { delete static_cast<T*>(p); });
    return *view;
  }

  class Alternatives : public MultipartView {
   public:
    using MultipartView::MultipartView;
    DisplayText* AddChild(const std::string&, const std::string&, const std::string&, const std::string&) override {
      texts_.push_back(std::make_shared<RecordedText>());
      return texts_.back().get();
    }
    // Until now the alternatives were not in the outer text; here they enter it as one view, such
    // as "[alternatives: {a} {b}]". The lambda shares the texts, so they outlive this object.
    std::optional<std::size_t> Finish() override {
      Recorded(text_).AddView([texts = texts_] {
        std::string shown = "[alternatives:";
        for (const auto& text : texts) shown += " {" + text->Shown() + "}";
        return shown + "]";
      });
      return {};
    }

   private:
    std::vector<std::shared_ptr<RecordedText>> texts_;
  };

  class Box : public TextPartView {
   public:
    // The start is taken before the view is added, so it is the view's own position, and Remove
    // drops the box with whatever follows it. The lambda shares the text, which is still empty now
    // and read by Shown later.
    Box(RecordedParts& parts, RecordedText& outer, const std::string& title)
        : parts_(parts), outer_(outer), start_(outer.Position()) {
      outer.AddView([title, text = text_] { return "[" + title + ": {" + text->Shown() + "}]"; });
    }
    DisplayText& text() override { return *text_; }
    void Finish(const TextPartResult& result) override { parts_.box_results.push_back(result); }
    void Remove() override { outer_.DropFrom(start_); }

   private:
    RecordedParts& parts_;
    RecordedText& outer_;
    std::size_t start_;
    std::shared_ptr<RecordedText> text_ = std::make_shared<RecordedText>();
  };

  class Header : public HeaderView {
   public:
    Header(RecordedParts& parts, RecordedText& text) : parts_(parts), text_(text) {}
    void Finish(LineRange lines) override {
      parts_.enclosed.push_back(lines);
      Add(text_, "}]");
    }

   private:
    RecordedParts& parts_;
    RecordedText& text_;
  };

  class Pgp : public PgpView {
   public:
    explicit Pgp(RecordedText& text) : text_(text) {}
    void AddSignature() override { Add(text_, "[signature]"); }
    void Finish() override { Add(text_, "}]"); }

   private:
    RecordedText& text_;
  };

  std::vector<std::shared_ptr<void>> views_;
};

class RecordedDocument : public MimeDocument {
 public:
  explicit RecordedDocument(ReadPurpose purpose) : purpose_(purpose) {}
  ReadPurpose Purpose() const override { return purpose_; }
  bool IsMimeProcessing() const override { return shows_mime; }
  bool IsNewsReader() const override { return is_news; }
  void SetHeaderLines(const std::vector<std::string>& lines) override { header_lines = lines; }
  // A test sets the answer in advance; the header isn't looked at.
  Answer FillHeaderSummary(const MessageHeader&) override { return answer; }
  DisplayText::Kind StyleForLine(std::string_view line, bool in_signature) override {
    return line.starts_with('>') && !in_signature ? DisplayText::kQuoted : DisplayText::kPlain;
  }
  // Back at 0 once every start has had its end.
  void SetBusy(bool is_busy) override { busy += is_busy ? 1 : -1; }
  void TakeBuildLists(const Mailboxes& list) override { people = list; }
  void UseWideLines() override { wide = true; }
  void SetSignature(std::optional<std::size_t> position) override { signature = position; }

  bool shows_mime = true, is_news = false;
  Answer answer = Answer::kAccepted;
  int busy = 0;
  std::vector<std::string> header_lines;
  Mailboxes people;
  bool wide = false;
  std::optional<std::size_t> signature;

 private:
  ReadPurpose purpose_;
};

// One message, read for one purpose.
struct ReadMessage {
  // Reads at once. The reader over the lines is local, while what a test checks afterwards stays
  // in the members. The prepare function runs before the MimeMessage is made, so it can still
  // change the stored message and the document.
  explicit ReadMessage(std::string_view message, ReadPurpose purpose = ReadPurpose::kReading,
                       const std::function<void(StoredMessage&, RecordedDocument&)>& prepare = {})
      : document(purpose) {
    while (!message.empty()) {
      // With no LF left, the rest is the last line: "a\r\nb" gives "a" and "b". An LF at the very
      // end adds no empty line.
      const std::size_t size = std::min(message.find('\n'), message.size());
      std::string_view line = message.substr(0, size);
      if (line.ends_with('\r')) line.remove_suffix(1);
      lines.Append(line);
      message.remove_prefix(std::min(size + 1, message.size()));
    }
    ChunkReader reader(lines);
    StoredMessage stored{.lines = reader};
    if (prepare) prepare(stored, document);
    MimeMessage mime(stored, {&text, &parts, &document});
    succeeded = mime.Read(prompts.ShowProgress("", "").get());
    aborted = mime.is_aborted();
    shown = text.Shown();
  }

  TextBlocks lines;
  ScriptedPrompts prompts;
  RecordedDocument document;
  RecordedText text;
  RecordedParts parts;
  bool succeeded = false, aborted = false;
  std::string shown;
};

}  // namespace message
