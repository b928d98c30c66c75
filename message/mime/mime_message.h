// Reads one stored message and puts what it shows into a text: the tree of its MIME parts, their decoded bodies, and
// the files, messages and PGP blocks that stand within plain text.
//
//   MimeMessage message({.lines = stored}, {.text = &text, .parts = &parts, .document = &document});
//   if (!message.Read(progress.get())) ...
//
// An object reads once. However broken a message is, it is shown: what can't be decoded is kept as it came. The text is
// read line by line; where a guess proves wrong (a file in the text that is none, a PGP block without an end), reading
// goes back to a kept place.
//
// The sources: mime_message_lines.cpp fetches lines and finds boundaries, _tree follows the parts, _text shows texts,
// _attachments decodes everything else.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/md5.h"
#include "core/base/prompts.h"
#include "message/body/binhex_decoder.h"
#include "message/body/chunk_reader.h"
#include "message/mime/mime_document.h"
#include "message/mime/part_header.h"

namespace message {

// A message shown within the window of another one.
class ShownMessage {
 public:
  struct Part {
    enum Kind { kAttachment, kEncodedFile, kExternalBody, kText, kOther };
    Kind kind = kOther;
    std::string type, subtype;
    std::string summary;  // of a file that stood in the text
    std::string text;     // that the view stands for
  };

  virtual ~ShownMessage() = default;
  // Returns the next lines, or the part view that stands before them; nothing at the end.
  virtual std::optional<Part> NextPart() = 0;
};

struct StoredMessage {
  ChunkReader& lines;
  bool is_mail = true;
  bool is_display = false;        // kept as it was shown, not as it was sent
  LineRange range;                // all, or those of one enclosed message
  int signature_lines = 0;        // noted with the message; used when no "-- " line is found
  ShownMessage* shown = nullptr;  // is copied instead of reading the text again
};

struct MimeTarget {
  DisplayText* text = nullptr;
  PartFactory* parts = nullptr;
  MimeDocument* document = nullptr;
};

class MimeMessage {
 public:
  static constexpr int kDeepest = 20;
  // Parts, and files in its texts. A stranger may send a million empty ones, and each takes its place in the window.
  static constexpr std::size_t kMostParts = 5000;

  explicit MimeMessage(const StoredMessage& stored, const MimeTarget& target = {});
  // A message that a part view holds. Messages enclosed in it become views of their own, or are read as text.
  MimeMessage(PartData& data, const MimeTarget& target, bool keep_enclosed);
  virtual ~MimeMessage() = default;

  // Returns false if the message can't be read. If the user stops the reading, it returns true and is_aborted is set.
  bool Read(Progress* progress = nullptr);
  bool is_aborted() const { return is_aborted_; }
  // The document found it to be only a part of a longer message, so it does not count as read.
  bool is_fragment() const { return is_fragment_; }

  const MessageHeader& header() const { return header_; }  // the one read last
  const std::vector<std::string>& header_lines() const { return top_lines_; }

 protected:
  // What changes from line to line; going back restores it.
  struct State {
    // The place in the source.
    std::size_t line_number = 0;  // lines read so far
    bool at_end = false;
    bool reads_again = false;    // the current line comes once more
    bool line_end_owed = false;  // by the last decoded line, if more follows
    int enclosure_depth = 0;     // enclosed messages
    std::size_t parts = 0;       // begun so far; see kMostParts
    bool is_rest = false;        // No boundary ends it.
    bool awaits_digest = false;  // a line of hyphens may begin one
    // Those of the open multiparts, the innermost last. They are shared, since the state is copied for many lines and a
    // stranger chooses their length.
    std::vector<std::shared_ptr<const std::string>> boundaries;
    int implicit_count = 0;  // of them: those that stood within plain text

    // The place in the text that is shown.
    const DisplayText* text = nullptr;  // the text that received the last line
    bool at_line_start = true;          // in that text
    bool holds_return = false;          // A run ended with a CR, whose LF may begin the next one.
    bool in_signature = false;
    bool is_signature_quoted = false;  // A quotation stands in it.
    std::optional<std::size_t> signature;
    std::optional<std::size_t> pending_signature;  // a "-- " whose line end is still to come
    std::vector<std::size_t> last_lines;           // where the last four begin
    std::size_t shown = 0, missing = 0, read = 0;  // characters; missing ones can't be shown

    // These decide whether the message needs a wider window.
    std::optional<std::size_t> line_length;
    std::size_t long_rows = 0, long_lines = 0, other_lines = 0;
  };
  struct Place {
    State state;
    std::string line;
    std::optional<ChunkReader::Position> stored;
    std::size_t data = 0;
  };
  using Lines = std::vector<std::string>;

  // Lines. The operations return false when the user stopped the reading.
  std::optional<std::string_view> ReadStoredLine();           // none at the end
  [[nodiscard]] bool NextLine(bool check_eight_bit = false);  // at the end the line is empty
  // Whether the current line ends the part that is being read. Then is_closing_ and outer_boundaries_ say how.
  bool EndsPart();
  void OpenBoundary(std::string_view boundary);
  [[nodiscard]] bool SkipLines();  // up to a boundary
  Place SavePosition() const;
  void RestorePosition(const Place& place);  // the current line is the one of that moment

  // Headers.
  [[nodiscard]] bool ReadHeaderBlock(PartHeader& part, PartHeader::Default type = PartHeader::kText);
  void ParseHeaderLines(PartHeader& part, PartHeader::Default type, std::size_t first_line);

  // The tree.
  bool ReadBody(DisplayText& text, PartHeader& part);
  bool ReadPart(DisplayText& text, PartHeader& part, const PartHeader* parent = nullptr, bool is_forwarded = false);
  bool CopyDisplay(DisplayText& text, ShownMessage& shown);

  // Bodies.
  // Whether a file that stands in the text is shown. It may be replaced by one that is complete.
  virtual bool AcceptsEncodedFile(EncodedFileInfo&) { return true; }
  // Turns the lines of a part into those of the stored text. An empty range says that it can't be removed from there.
  virtual LineRange StoredLines(LineRange lines) const { return lines; }
  void DecodeLine(PartHeader& part, std::string& bytes);  // adds the current line
  void FeedMd5(const PartHeader& part, std::string_view bytes);
  bool CheckMd5(const PartHeader& part);                  // of what was fed
  bool CheckMd5(const PartHeader& part, PartData& data);  // of all that data
  bool FindEncodedFile(const PartHeader& part, std::optional<AttachmentDecoder::File>& file);

  ReadPurpose purpose() const { return purpose_; }
  bool ShowsMime() const { return !document_ || document_->IsMimeProcessing(); }

  std::optional<StoredMessage> stored_;
  MimeDocument* document_;
  DisplayText* text_;
  PartFactory* parts_;
  Progress* progress_ = nullptr;
  bool is_aborted_ = false;

  MessageHeader header_;  // the one read last
  Lines header_lines_;    // that it was read from
  Lines top_lines_;       // of the message itself
  bool is_mime_ = false;

  State state_;
  int depth_ = 0;  // parts being read inside each other
  std::string_view line_;
  bool is_closing_ = false;           // the last boundary ended its multipart
  std::size_t outer_boundaries_ = 0;  // how many multiparts further out it belongs
  TransferDecoder identity_;

 private:
  struct Enclosure {
    bool is_mail = true, in_digest = false, headers_only = false, in_report = false;
  };
  struct Boundary {
    std::size_t outer = 0;
    bool is_closing = false, is_implicit = false;
  };
  struct DigestHeader {
    bool after_blank = false;
    std::optional<Place> behind;  // a line of blanks that is to be passed over
  };
  struct SignedPart {
    std::shared_ptr<PgpBlock> block;
    std::size_t lines;  // the number of the last line that the block has received
  };
  struct TextBox {
    bool is_closed = false, is_unsupported = false;
  };
  class PlainText;

  MimeMessage(const MimeTarget& target, ReadPurpose purpose);

  // Lines.
  std::optional<Boundary> FindBoundary(std::string_view line) const;
  std::optional<DigestHeader> FindDigestHeader();
  bool OpensImplicitPart();
  bool ReadHeaderLines(Lines& lines);
  bool BeginsBody();
  void FillPartHeader(const MessageHeader& header, PartHeader& part, PartHeader::Default type, std::size_t first_line);
  TransferDecoder& Decoder(const std::string& encoding);
  void CollectPeople();
  void CountLine(std::size_t length, bool is_new);
  bool HasMd5(const PartHeader& part, const Md5Digest::Bytes& digest);

  // The tree.
  bool ReadOnce();
  void Finish();
  bool Restarts() const { return restarts_implicit_ || restarts_html_; }
  bool IsReading() const { return purpose_ == ReadPurpose::kReading; }
  bool IsQuoting() const { return purpose_ == ReadPurpose::kQuoting; }
  void Warn(unsigned title, std::vector<std::string> lines);
  void WarnOfLimits();
  bool DispatchPart(DisplayText& text, PartHeader& part, const PartHeader* parent);
  bool ReadMultipart(DisplayText& text, PartHeader& part);
  bool ReadChildren(DisplayText& text, PartHeader& part, MultipartView& view);
  bool ReadChild(DisplayText& text, const PartHeader& part, MultipartView& view);
  bool ReadRest(DisplayText& text);
  bool ReadMessagePart(DisplayText& text, PartHeader& part, const PartHeader* parent);
  bool ReadRfc822(DisplayText& text, PartHeader& part, const PartHeader* parent);
  bool ReadEnclosedMessage(DisplayText& text, const PartHeader& part, const PartHeader* parent, Enclosure enclosure,
                           bool has_header = false);
  HeaderInfo DescribeHeader(const PartHeader* parent, const Enclosure& enclosure, bool has_header, bool is_forwarded);
  bool ReadExternalBody(DisplayText& text, PartHeader& part);
  bool ReadDigestText(DisplayText& text);
  bool Repost(DisplayText& text, bool forward_whole, bool is_mail, const MessageHeader* header);
  bool ReadUnreadable(DisplayText& text, PartHeader& part);

  // Texts.
  bool ReadTextPart(DisplayText& text, PartHeader& part, const PartHeader* parent, const PartDisposition& disposition);
  bool ReadTextBody(DisplayText& text, PartHeader& part, const PartDisposition& disposition);
  bool ReadBoxedText(DisplayText& text, PartHeader& part, const PartDisposition& disposition, TextBox box);
  bool RenderText(DisplayText& text, PartHeader& part, const PartDisposition& disposition);
  bool RenderEnriched(DisplayText& text, PartHeader& part);
  bool RenderHtml(DisplayText& text, PartHeader& part);
  void ShowHtml(DisplayText& text, PartHeader& part, PartData& html);
  void AddDecodedLine(DisplayText& text, PartHeader& part, std::string& decoded);
  void AddTextRun(DisplayText& text, std::string_view run);
  void FinishText(DisplayText& text, const PartHeader& part);
  void BeginLine(DisplayText& text);
  void AddSummary(DisplayText& text, const std::string& summary);

  // Everything else.
  bool ReadAttachment(DisplayText& text, PartHeader& part, const std::string& caption,
                      const PartDisposition& disposition);
  bool ReadApplicationPart(DisplayText& text, PartHeader& part, const PartHeader* parent, PartDisposition disposition);
  bool ReadUnknownEncoding(DisplayText& text, PartHeader& part, const PartDisposition& disposition);
  struct DecodedPart;
  bool DecodeEmbeddedFile(const PartHeader& part, DecodedPart& decoded);
  bool DecodeTransferEncoding(PartHeader& part, DecodedPart& decoded);
  std::shared_ptr<PartData> ReadRawPart(PartHeader& part, bool check_eight_bit = false);  // null when stopped
  bool SkipPart(DisplayText& text, const PartHeader& part);
  void AddEncodedFile(DisplayText& text, AttachmentDecoder::File file, LineRange lines);

  PartData* data_ = nullptr;
  ReadPurpose purpose_;
  std::unique_ptr<DisplayText> no_text_;
  std::unique_ptr<PartFactory> no_parts_;
  QPDecoder quoted_printable_;
  Base64Decoder base64_;
  BinHexDecoder binhex_;

  std::string own_line_;       // holds the current line when the source doesn't
  std::size_t unchecked_ = 0;  // bytes read since the user was asked
  bool saw_eight_bit_ = false;
  bool was_corrupt_ = false;
  bool was_accepted_ = false;
  bool warned_limits_ = false, warned_md5_ = false, warned_decoding_ = false;

  // Whether plain text is searched for implicit parts and for HTML. After a wrong guess, the reading restarts without
  // that search.
  bool finds_implicit_ = false, finds_html_ = false;
  bool restarts_implicit_ = false, restarts_html_ = false;
  bool found_implicit_ = false, found_digest_ = false;  // where the text stopped

  bool is_incomplete_ = false, is_fragment_ = false;
  Mailboxes people_;  // of enclosed messages, each as often as it is named
  std::string subject_;
  Md5Digest md5_;
  std::vector<SignedPart> signed_parts_;
  int charset_ = CharsetConverter::kUsAscii;
  CharsetConverter converter_;
  std::shared_ptr<PartData> html_;  // of the text part that was read last
  bool all_rich_ = true, all_quoted_printable_ = true;
};

}  // namespace message
