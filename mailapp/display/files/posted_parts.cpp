/*
 * Writes attached files and forwarded messages into the pieces of an outgoing message. Write picks
 * an encoder, begins it with the caller's pieces and limits, sends the part header first if the
 * message is MIME, then passes the stored data through and returns what End gives. Without MIME a
 * file is uuencoded and Finish has to follow Write to add the section lines, while a message goes
 * between two separator lines. The data has one reading position that several helpers move, so it
 * is set anew before the content is written.
 */
#include "mailapp/display/files/posted_parts.h"

#include "core/base/text.h"
#include "mailapp/display/parts/part_data_text.h"
#include "message/body/base64_encoder.h"
#include "message/body/boundary.h"
#include "message/body/charset_converter.h"
#include "message/body/qp_encoder.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"

namespace mailapp {
namespace {

using core::EqualsNoCase;
using message::Encoding;
using message::LineWriter;
using message::PartData;
using message::PostingConverter;
using Pieces = std::vector<message::TextBlocks>;

// Turns a size in bytes into a rough number of lines: 6400 bytes count as 100, and fewer than 64
// as none.
constexpr std::size_t kUsualLine = 64;

std::unique_ptr<LineWriter> MakeEncoder(Encoding encoding) {
  if (encoding == Encoding::kBase64) return std::make_unique<message::Base64Encoder>();
  if (encoding == Encoding::kQuotedPrintable) return std::make_unique<message::QPEncoder>();
  return std::make_unique<LineWriter>();
}

std::string EncodingName(Encoding encoding) {
  switch (encoding) {
    case Encoding::kBase64:
      return "base64";
    case Encoding::kQuotedPrintable:
      return "quoted-printable";
    case Encoding::k8Bit:
      return "8bit";
    case Encoding::kBinary:
      return "binary";
    default:
      return {};
  }
}

// Writes the data from its reading position to its end.
void WriteRest(PostingConverter& posting, PartData& data, LineWriter& out) {
  // The stop is asked about before each segment is fetched, so a stopped posting ends between two
  // segments. An empty segment means the end.
  for (std::string_view bytes; !posting.IsStopped(data.position()) && !(bytes = data.NextSegment()).empty();)
    out.Write(bytes);
}

// Text that nobody has labelled, and that has characters beyond ASCII.
std::string GuessCharset(PartData& data) { return IsUtf8Text(data) ? "utf-8" : "windows-1252"; }

// Stops at the first hit and leaves the reading position there or at the end, so a caller has to
// seek before it reads the data again.
bool HoldsEightBit(PartData& data) {
  data.Seek(0);
  for (std::string_view bytes; !(bytes = data.NextSegment()).empty();)
    if (message::HasEightBit(bytes)) return true;
  return false;
}

// Folds a line that is too long for mail. Its rest would otherwise be a line that is no header.
void AddFolded(LineWriter& out, std::string_view line) {
  constexpr std::size_t kLongest = LineWriter::kLongestLine - 1;  // leaves room for a blank
  while (line.size() > kLongest) {
    // With a kLongest of 10, "Subject: abcdefghijk" is cut at the blank at 8. The rest keeps that
    // blank, which marks it as a continuation.
    const std::size_t blank = line.rfind(' ', kLongest);
    // A blank at 0 may be the one left by the previous cut. Cutting there would remove nothing and
    // the loop would never end.
    const std::size_t end = blank == line.npos || blank == 0 ? kLongest : blank;
    out.AddLine(line.substr(0, end));
    line.remove_prefix(end);
    // A cut inside a word needs a blank of its own. line[0] exists, as the line was longer than
    // the cut.
    if (line[0] != ' ') out.Add(" ");
  }
  out.AddLine(line);
}

// The header of a plain text whose body is going to be quoted-printable.
std::vector<std::string> AsQuotedPrintable(const ForwardedMessage& forwarded) {
  std::vector<std::string> lines;
  for (message::HeaderLines field(forwarded.header_lines); field.Next();)
    if (!EqualsNoCase(field.name(), "Content-Transfer-Encoding")) field.CopyField(lines);
  if (!forwarded.header.has_mime_version) lines.emplace_back("MIME-Version: 1.0");
  if (forwarded.header.content.type.empty())
    lines.emplace_back("Content-Type: text/plain; charset=" + GuessCharset(*forwarded.data));
  lines.emplace_back("Content-Transfer-Encoding: quoted-printable");
  return lines;
}

}  // namespace

message::PostedSize PostedFile::Size() const { return {details_.encoded_size, details_.encoded_size / kUsualLine}; }

message::ContentFields PostedFile::MakeHeader() const {
  message::ContentFields part;
  part.type = file_.type;
  part.subtype = file_.subtype;
  // Characters that the screen lacks would be lost here. The file's name has them all.
  if (file_.description.find(message::kMissingCharacter) == std::string::npos) part.description = file_.description;
  part.transfer_encoding = EncodingName(file_.encoding);
  if (file_.HasType("text")) {
    // Pure ASCII without a known charset gets no label. With 8-bit bytes plain text gets the
    // guess, other subtypes just when they are UTF-8, so an HTML page in windows-1252 goes out
    // unlabelled.
    if (!file_.charset.empty())
      part.type_parameters = {{"charset", file_.charset}};
    else if (HoldsEightBit(*file_.data) && (EqualsNoCase(file_.subtype, "plain") || IsUtf8Text(*file_.data)))
      part.type_parameters = {{"charset", GuessCharset(*file_.data)}};  // A page may name its own.
  }
  part.disposition = details_.is_inline ? "inline" : "attachment";
  part.disposition_parameters = {{"filename", details_.file_name}};
  // Data that isn't encoded may get other line ends on its way.
  const bool stays_exact = file_.encoding == Encoding::kBase64 || file_.encoding == Encoding::kQuotedPrintable;
  // The field holds the 16 raw bytes of the digest in base64, not its usual hex digits.
  if (const auto digest = stays_exact ? file_.data->GetDigest() : std::nullopt)
    part.md5 = message::Base64Encoder::EncodeToString(std::string(digest->begin(), digest->end()));
  return part;
}

std::size_t PostedFile::Write(PostingConverter& posting, Pieces& pieces, const LineWriter::Limits& limits) {
  // An encoder left from a Write without MIME would make Finish add section lines to a MIME part.
  uu_encoder_.reset();
  const std::unique_ptr<LineWriter> mime_encoder = MakeEncoder(file_.encoding);
  LineWriter& out = posting.is_mime() ? *mime_encoder : uu_encoder_.emplace(posting.InCharsetOfText(NameInText()));
  out.Begin(pieces, limits);
  if (posting.is_mime()) posting.WritePartHeader(out, MakeHeader());
  // MakeHeader may have searched the text for 8-bit bytes, which moves the reading position.
  file_.data->Seek(0);
  WriteRest(posting, *file_.data, out);
  return out.End();
}

// It makes no difference whether the pieces stay apart: those that are to be joined had no limit, so there is only one.
void PostedFile::Finish(Pieces& pieces, bool) {
  if (uu_encoder_) uu_encoder_->AddSectionLines(pieces);
  uu_encoder_.reset();
}

std::string PostedFile::NameInText() const { return message::ConvertRawUtf8(details_.file_name); }

message::TextBlocks PostedFile::StoredMessage() {
  message::TextBlocks whole;
  file_.data->Seek(0);
  while (const std::optional<std::string> line = file_.data->ReadLine()) whole.Append(*line);
  return whole;
}

// Members are initialised in the order of their declaration, so data comes first and the others
// read it, not the emptied parameter.
ForwardedMessage::ForwardedMessage(std::shared_ptr<PartData> whole, bool mail)
    : data(std::move(whole)),
      is_mail(mail),
      header_lines(message::HeaderToForward(ReadHeaderLines(*data))),
      header(!mail),
      has_eight_bit(HoldsEightBit(*data)),
      has_long_line(HoldsLongLine(*data)) {
  header.ParseHeaders(header_lines);
}

bool ForwardedMessage::NeedsMime() const {
  const message::ContentFields& content = header.content;
  return EqualsNoCase(content.transfer_encoding, "base64") ||
         EqualsNoCase(content.transfer_encoding, "quoted-printable") ||
         (!content.type.empty() && !EqualsNoCase(content.type, "text"));
}

// With MIME a plain text is encoded on the way out.
PostingConverter::Transfer ForwardedMessage::GetTransfer(bool with_mime) const {
  // Write turns such a text into quoted-printable if it has 8-bit bytes, so what its header says
  // no longer matters.
  if (with_mime && !NeedsMime()) return PostingConverter::k7Bit;
  if (EqualsNoCase(header.content.transfer_encoding, "binary")) return PostingConverter::kBinary;
  return has_eight_bit ? PostingConverter::k8Bit : PostingConverter::k7Bit;
}

message::PostedSize PostedMessage::Size() const { return {message_.data->size(), message_.data->size() / kUsualLine}; }

std::size_t PostedMessage::Write(PostingConverter& posting, Pieces& pieces, const LineWriter::Limits& limits) {
  const bool is_mime = posting.is_mime();
  // MIME doesn't let a part of type message be base64 or quoted-printable itself, so the text
  // inside is encoded and its own header says so.
  const bool encodes = is_mime && (message_.has_eight_bit || message_.has_long_line) && !message_.NeedsMime();
  const std::unique_ptr<LineWriter> out = MakeEncoder(encodes ? Encoding::kQuotedPrintable : Encoding::k7Bit);
  const std::string separator = is_mime ? "" : message::MakeSeparatorLine();
  std::vector<std::string> header = encodes ? AsQuotedPrintable(message_) : message_.header_lines;
  out->Begin(pieces, limits);
  if (is_mime) {
    const PostingConverter::Transfer transfer = message_.GetTransfer(true);
    message::ContentFields part;
    part.type = "message";
    part.subtype = message_.is_mail ? "rfc822" : "news";
    if (transfer != PostingConverter::k7Bit)
      part.transfer_encoding = EncodingName(transfer == PostingConverter::k8Bit ? Encoding::k8Bit : Encoding::kBinary);
    posting.WritePartHeader(*out, part);
    header = message::EncodeEightBitLines(header);
  } else {
    header.insert(header.begin(), {separator, ""});
  }
  for (const std::string& line : header) AddFolded(*out, line);
  out->EndLine();

  // Called to move past the stored header, whose filtered form has just been written. It has to
  // come after AsQuotedPrintable, which may move the position too.
  ReadHeaderLines(*message_.data);
  if (is_mime) {
    WriteRest(posting, *message_.data, *out);
  } else {
    while (const std::optional<std::string> line = message_.data->ReadLine()) out->AddLine(*line);
    out->AddLine(separator);
  }
  return out->End();
}

}  // namespace mailapp
