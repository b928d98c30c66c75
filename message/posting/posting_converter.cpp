/*
 * Builds the bodies of outgoing articles and mails in steps that pass results on through members.
 * CheckCharacters stores whether the text has eight-bit characters and which transfer encoding is
 * needed, CheckSize decides whether to split, and Build uses both, so they have to run in that
 * order. Build writes text and attachments as runs of pieces cut at the section limit, and Join
 * turns the pieces into sections. SetSectionContentType comes last, because it puts the boundary
 * made by Build or the id made by CheckSize into the shared header fields.
 */
#include "message/posting/posting_converter.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/kit/message_id.h"
#include "core/text/eight_bit.h"
#include "message/body/boundary.h"
#include "message/body/charset_converter.h"
#include "message/body/qp_encoder.h"
#include "message/posting/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

using Element = WrittenText::Element;

constexpr std::size_t kLongestArticle = 59500;
constexpr std::size_t kLongestMail = 62464;

// "878k", "1.5M", "20M"
std::string FormatSize(std::size_t bytes) {
  const std::string kilobytes = std::to_string(bytes / 1024);
  if (bytes < 1'024'000) return kilobytes + "k";
  // Here the kilobytes have four digits, so the first two are the whole and the tenth, cut off and
  // not rounded: 1,536,000 bytes are 1500k and give "1.5M".
  if (bytes < 10'240'000) return kilobytes.substr(0, 1) + "." + kilobytes[1] + "M";
  return std::to_string(bytes / 1'024'000) + "M";
}

// Feeds the estimate in CheckSize. Text is counted as it is stored, before indents, charset
// conversion or quoted-printable change its length.
PostedSize SizeOf(const Element& element) {
  switch (element.kind) {
    case Element::kPart:
      return element.part->Size();
    case Element::kText:
      return {element.text.size(), 0};
    case Element::kSignature:
      return {};
    case Element::kParagraphEnd:
    case Element::kWrap:
      return {2, 1};
    default:
      return {1, 0};
  }
}

}  // namespace

PostingConverter::PostingConverter(const WrittenText& text, HeaderFields& fields, Settings settings)
    : text_(text), fields_(fields), settings_(std::move(settings)) {
  // Has to come before anything reads the format: IsMultipart takes kBoth alone as proof of a
  // multipart body.
  if (!settings_.is_mime) settings_.format = kPlain;
  has_parts_ = std::ranges::any_of(text.elements, [](const Element& e) { return e.kind == Element::kPart; });
  for (const Element& element : text.elements) {
    // Without MIME the attachment's name becomes part of the text, so it counts for the charset
    // too. One string that needs UTF-8 switches the whole message to it.
    const std::string name = element.part && !settings_.is_mime ? element.part->NameInText() : std::string();
    has_eight_bit_name_ = has_eight_bit_name_ || HasEightBit(name);
    if (NeedsUtf8(element.text) || NeedsUtf8(name)) charset_ = WireCharset::kUtf8;
  }
}

std::string PostingConverter::Name() const {
  return LoadString(settings_.is_news ? text::kPostedArticle : text::kPostedMessage);
}

bool PostingConverter::Ask(std::string question) const {
  return GetPrompts().Show({.icon = Alert::Icon::kQuestion,
                            .title = LoadString(text::kPostingTitle),
                            .lines = {std::move(question), "", FormatRes(text::kPostAnyway, Name())},
                            .buttons = Alert::Buttons::kYesNo}) == kYes;
}

PostingConverter::Checked PostingConverter::CheckCharacters(const Scan& scan, bool accepted) {
  if (settings_.resends) return {};
  // Stored even if the user has accepted the text before, because TextType, WriteRun and CheckSize
  // depend on these two members.
  has_eight_bit_ = scan.has_eight_bit || has_eight_bit_name_;
  transfer_ = scan.transfer;
  if (accepted) return {};
  if (scan.odd_place) {
    // Control characters are shown as 0x7F. Where char is signed, eight-bit characters are
    // negative, and the test for >= 0 keeps them as they are.
    const char shown = scan.odd_character >= 0 && scan.odd_character < ' ' ? '\x7F' : scan.odd_character;
    if (!Ask(FormatRes(settings_.is_mime ? text::kPostingOddCharacters : text::kPostingOddCharacter, Name(), shown)))
      return {kShowRange, *scan.odd_place};
  }
  // Enriched text is folded when it is written, so long lines don't matter there.
  if (scan.long_line && settings_.format != kEnriched) {
    const bool by_font = settings_.proportional_font && !settings_.is_news;
    if (!Ask(FormatRes(by_font ? text::kPostingProportionalFont : text::kPostingLongLine, Name())))
      return {kShowRange, *scan.long_line};
  }
  if (!settings_.is_mime && scan.transfer != k7Bit &&
      !Ask(FormatRes(settings_.is_news ? text::kAttachedOddCharacter : text::kForwardingOddCharacter, Name())))
    return {kStop, {}};
  return {};
}

std::optional<PostingConverter::Estimate> PostingConverter::CheckSize(bool skip_question) {
  Estimate estimate;
  for (const Element& element : text_.elements) {
    const PostedSize size = SizeOf(element);
    // With kBoth the text goes out twice, but an attachment once.
    const std::size_t times = settings_.format == kBoth && element.kind != Element::kPart ? 2 : 1;
    estimate.bytes += size.bytes * times;
    estimate.lines += size.lines * times;
  }
  if (settings_.resends) return estimate;

  splits_ = false;
  if (!skip_question && estimate.bytes > LongestSection()) {
    const std::string size = FormatSize(estimate.bytes);
    // Rounds up: 200,007 bytes of mail at 62,464 a section are 3.2, so the question says 4.
    const std::size_t sections = (estimate.bytes + LongestSection() - 1) / LongestSection();
    const Alert question{
        .icon = Alert::Icon::kQuestion,
        .title = LoadString(text::kPostingTitle),
        .lines = {settings_.is_news ? FormatRes(text::kArticleVeryLong, size)
                                    : FormatRes(text::kMessageVeryLong, size, sections),
                  "", LoadString(text::kPostInSections)},
        .buttons = Alert::Buttons::kOwn,
        .own_buttons = {LoadString(text::kMultipleSectionsButton), LoadString(text::kSingleSectionButton),
                        LoadString(text::kCancelPostingButton)},
        .second_is_default = !settings_.is_news};
    const core::Answer answer = GetPrompts().Show(question);
    if (answer != kFirstOwn && answer != kSecondOwn) return {};
    splits_ = answer == kFirstOwn;
    if (splits_) partial_id_ = NewMessageId(settings_.author, settings_.domain);
  }
  // Depends on splits_, so it has to follow the question: a plain 7-bit text needs MIME fields as
  // soon as it is split.
  estimate.needs_mime = settings_.is_mime && (has_eight_bit_ || splits_ || has_parts_ || settings_.format != kPlain);
  return estimate;
}

// The result sticks. Once stop_ has returned true it isn't called again, and Build still notices a
// stop that an attachment saw in the middle of its Write. An empty stop_ doesn't stop anything.
bool PostingConverter::IsStopped(std::size_t bytes) { return stopped_ = stopped_ || (stop_ && stop_(bytes_ + bytes)); }

ContentFields PostingConverter::TextType(bool is_enriched) const {
  ContentFields content;
  // Plain 7-bit text gets no content fields at all, as that is what a reader assumes without them.
  if (!is_enriched && !has_eight_bit_) return content;
  content.type = "text";
  content.subtype = is_enriched ? "enriched" : "plain";
  if (has_eight_bit_) {
    content.type_parameters = {{"charset", charset_ == WireCharset::kUtf8 ? "utf-8" : "iso-8859-1"}};
    content.transfer_encoding = settings_.is_mime ? "quoted-printable" : "8bit";
  }
  return content;
}

void PostingConverter::SetBodyContentType() {
  if (!IsMultipart()) {
    fields_.content = TextType(settings_.format == kEnriched);
    return;
  }
  ContentFields& content = fields_.content = {};
  content.type = "multipart";
  content.subtype = has_parts_ ? "mixed" : "alternative";
  content.type_parameters = {{"boundary", boundary_}};
  if (transfer_ != k7Bit) content.transfer_encoding = transfer_ == kBinary ? "binary" : "8bit";
}

// Call it for a section just before writing that section's header, since it overwrites
// fields_.content. Sections of a split MIME message are message/partial and share partial_id_;
// otherwise they get the type of the body itself.
void PostingConverter::SetSectionContentType(std::size_t number, std::size_t total) {
  if (!settings_.is_mime || !splits_) return SetBodyContentType();
  ContentFields& content = fields_.content = {};
  content.type = "message";
  content.subtype = "partial";
  content.type_parameters = {{"number", std::to_string(number)}, {"total", std::to_string(total)}, {"id", partial_id_}};
}

void PostingConverter::BeginPart(LineWriter& out, const ContentFields& part, const std::string& boundary) {
  out.EndLine();
  out.AddLine(BoundaryLine(boundary));
  HeaderFields fields;
  fields.content = part;
  std::vector<std::string> lines;
  fields.WriteMimeLines(lines, false);
  for (const std::string& line : lines) out.AddLine(line);
  out.EndLine();
}

void PostingConverter::WritePartHeader(LineWriter& out, const ContentFields& part) {
  if (!IsMultipart()) return;
  // The preamble belongs before the first boundary, so the flag set by Build lets just the first
  // part write it.
  if (std::exchange(preamble_pending_, false)) out.AddLine(MimePreambleText());
  BeginPart(out, part, boundary_);
}

void PostingConverter::WriteTextAs(Format format, TextElements elements, LineWriter& out) {
  const auto signature =
      format == kEnriched ? WriteEnriched(out, elements, charset_) : WritePlain(out, text_, elements, charset_);
  // The writers return the line at which the signature starts. If 7 lines are written and it
  // starts after 5, it has 2. The comparison keeps the unsigned subtraction from wrapping around.
  const std::size_t lines = out.counts().lines;
  signature_lines_ = signature && *signature <= lines ? lines - *signature : 0;
}

void PostingConverter::WriteRun(std::vector<Run>& runs, const std::function<void(LineWriter& out)>& write) {
  LineWriter plain;
  QPEncoder encoder;
  LineWriter& out = settings_.is_mime && has_eight_bit_ ? encoder : plain;
  // The writer fills the pieces of the newest run, so `write` must not add to `runs`, which could
  // move them. End returns the size that the next run starts from.
  out.Begin(runs.emplace_back().pieces, Limits());
  write(out);
  last_size_ = out.End();
}

// The text between two attachments. Both formats of it are one part, so that whoever chooses one keeps the attachments.
void PostingConverter::WriteText(TextElements elements, std::vector<Run>& runs) {
  if (settings_.format != kBoth) {
    return WriteRun(runs, [&](LineWriter& out) {
      WritePartHeader(out, TextType(settings_.format == kEnriched));
      WriteTextAs(settings_.format, elements, out);
    });
  }
  // With attachments the two formats are nested as multipart/alternative with a boundary of their
  // own, closed below. Without them the whole body is the alternative, and Build closes boundary_.
  const std::string inner = has_parts_ ? MakeBoundary() : std::string();
  if (has_parts_) {
    ContentFields choice;
    choice.type = "multipart";
    choice.subtype = "alternative";
    choice.type_parameters = {{"boundary", inner}};
    WriteRun(runs, [&](LineWriter& out) { WritePartHeader(out, choice); });
  }
  for (const Format format : {kEnriched, kPlain})
    WriteRun(runs, [&](LineWriter& out) {
      const ContentFields type = TextType(format == kEnriched);
      if (has_parts_)
        BeginPart(out, type, inner);
      else
        WritePartHeader(out, type);
      WriteTextAs(format, elements, out);
    });
  if (has_parts_)
    WriteRun(runs, [&](LineWriter& out) {
      out.EndLine();
      out.AddLine(CloseBoundaryLine(inner));
    });
}

std::size_t PostingConverter::LongestSection() const { return settings_.is_news ? kLongestArticle : kLongestMail; }

LineWriter::Limits PostingConverter::Limits() const {
  // A run goes on filling the section that the last one left off in, so its first piece has only
  // the rest of the limit.
  return {.limit = splits_ ? LongestSection() : LineWriter::kNoLimit, .start = last_size_};
}

std::optional<std::vector<TextBlocks>> PostingConverter::Build(StopTest stop) {
  stop_ = std::move(stop);
  stopped_ = false;
  bytes_ = last_size_ = signature_lines_ = 0;
  std::vector<TextBlocks> sections;
  if (settings_.resends) {
    for (const Element& element : text_.elements)
      if (element.kind == Element::kPart) sections.push_back(element.part->StoredMessage());
    return sections;
  }

  if (IsMultipart()) {
    boundary_ = MakeBoundary();
    preamble_pending_ = true;
  }
  std::vector<Run> runs;
  if (splits_ && settings_.is_mime) {
    // The sections together are a message with a header of its own.
    SetBodyContentType();
    // This id belongs to the joined message. It is cleared again after the inner header is
    // written, so that the section headers don't repeat it.
    fields_.message_id = NewMessageId(settings_.author, settings_.domain);
    TextBlocks header;
    for (const std::string& line : fields_.WritePartHeaderLines()) header.Append(line);
    header.Append("");
    fields_.message_id.clear();
    // The inner header takes up room in the first section.
    last_size_ = header.counts().bytes;
    runs.emplace_back().pieces.push_back(std::move(header));
  }

  const TextElements elements(text_.elements);
  std::size_t begin = 0;
  do {
    const auto part = std::find_if(elements.begin() + std::ptrdiff_t(begin), elements.end(),
                                   [](const Element& element) { return element.kind == Element::kPart; });
    const auto end = std::size_t(part - elements.begin());
    // Adjacent attachments have no text between them and write none, but an empty message still
    // gets one empty text.
    if (end > begin || elements.empty()) WriteText(elements.subspan(begin, end - begin), runs);
    if (part != elements.end()) {
      Run& run = runs.emplace_back();
      run.part = part->part;
      last_size_ = run.part->Write(*this, run.pieces, Limits());
    }
    // Counted anew after each pass. While an attachment is writing, IsStopped adds its progress to
    // the total of the earlier passes.
    bytes_ = 0;
    for (const Run& run : runs)
      for (const TextBlocks& piece : run.pieces) bytes_ += piece.counts().bytes;
    if (IsStopped(0)) return {};
    begin = end + 1;
  } while (begin < elements.size());
  sections = Join(std::move(runs));
  if (IsMultipart()) {
    sections.back().Append("");
    sections.back().Append(CloseBoundaryLine(boundary_));
  }
  // The count describes a single text that is the whole body, not one of several parts or
  // sections.
  if (sections.size() > 1 || has_parts_ || IsMultipart()) signature_lines_ = 0;
  return sections;
}

std::vector<TextBlocks> PostingConverter::Join(std::vector<Run> runs) {
  std::vector<TextBlocks> sections(1);
  for (Run& run : runs) {
    if (run.part) run.part->Finish(run.pieces, splits_);
    bool is_first = true;
    for (TextBlocks& piece : run.pieces) {
      // The first piece of a run continues the current section, and each later one starts a new
      // section. Runs {a}, {b1, b2, b3}, {c} become a+b1, b2 and b3+c. Without splitting, all of
      // them go into one.
      if (splits_ && !std::exchange(is_first, false)) sections.emplace_back();
      sections.back().AppendBlocks(piece);
    }
  }
  return sections;
}

}  // namespace message
