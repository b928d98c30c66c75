// Lines, boundaries and header blocks.
#include <algorithm>
#include <utility>

#include "core/base/text.h"
#include "message/body/boundary.h"
#include "message/mime/mime_message.h"
#include "message/mime/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

// Counted in bytes, not lines, so that short and long lines lead to about the same delay before a
// cancel is noticed.
constexpr std::size_t kBytesBetweenChecks = 4000;
constexpr int kLinesAhead = 10;

// Control characters count as blank, and so does an empty text. Bytes from 0x80 up do not, which
// is why the comparison is unsigned.
bool IsBlankText(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](unsigned char c) { return c <= ' '; });
}

// "8bits", "7-bit", and mailers that name the character set here.
bool SaysUnencoded(std::string_view encoding) {
  return encoding.starts_with('7') || encoding.starts_with('8') ||
         CharsetConverter::CharsetCode(encoding) != CharsetConverter::kUnknownSet;
}

// RFC 1153: a line of 70 hyphens ends the preamble of a digest, and one of 30 each of its messages.
bool IsDigestSeparator(std::string_view line) {
  return (line.size() == 70 || line.size() == 30) && line.find_first_not_of('-') == std::string_view::npos;
}

}  // namespace

std::optional<std::string_view> MimeMessage::ReadStoredLine() {
  std::string_view line;
  switch (stored_->lines.Next(line, was_corrupt_ || purpose_ == ReadPurpose::kContents)) {
    case ChunkReader::kLine:
      return line;
    case ChunkReader::kCorrupt:
      // Damage is treated like the end of the message: NextLine gets no line and sets at_end.
      was_corrupt_ = true;  // said once; what was read so far is shown
      return {};
    default:
      return {};
  }
}

// False means only that the user stopped. At the end it returns true with an empty line, so a
// caller must ask at_end or EndsPart to tell this from a blank line.
bool MimeMessage::NextLine(bool check_eight_bit) {
  if (is_aborted_) return false;
  // The current line is delivered again without being counted, so line_number still matches the
  // source.
  if (std::exchange(state_.reads_again, false)) return true;
  line_ = {};
  // An enclosed message has a range that ends before the source does, and this is where its
  // reading stops.
  if (stored_ && state_.line_number >= stored_->range.end) state_.at_end = true;
  if (state_.at_end) return true;
  if (progress_ && unchecked_ >= kBytesBetweenChecks) {
    unchecked_ = 0;
    if ((is_aborted_ = progress_->IsCancelled())) return false;
  }

  std::optional<std::string_view> line;
  if (!data_) {
    line = ReadStoredLine();
  } else if (std::optional<std::string> read = data_->ReadLine()) {
    // line_ is only a view, so the string must be kept in a member. The view lasts until the next
    // line is fetched.
    own_line_ = std::move(*read);
    line = own_line_;
  }
  if (!line) {
    state_.at_end = true;
    return true;
  }
  line_ = *line;
  ++state_.line_number;
  // The two extra bytes stand for the line end, which the source has removed.
  unchecked_ += line_.size() + 2;
  state_.read += line_.size() + 2;
  if (check_eight_bit && !saw_eight_bit_)
    saw_eight_bit_ = std::any_of(line_.begin(), line_.end(), [](char c) { return (c & 0x80) != 0; });
  for (SignedPart& part : signed_parts_) {
    if (state_.line_number <= part.lines) continue;
    part.block->AddLine(line_);
    part.lines = state_.line_number;
  }
  return true;
}

// Searches from the innermost multipart outwards, and outer says how many levels were passed. For
// the boundary "ab", "--ab" separates, "--ab--" closes, and "--abc" matches nothing here but may
// still match further out. Blanks behind the boundary are ignored.
std::optional<MimeMessage::Boundary> MimeMessage::FindBoundary(std::string_view line) const {
  if (line.size() < 3 || !line.starts_with("--") || state_.is_rest) return {};
  const bool is_implicit = finds_implicit_ && IsSeparatorLine(line);
  // Implicit boundaries are stored as whole lines with their hyphens, MIME ones without the two
  // that introduce them.
  if (!is_implicit) line.remove_prefix(2);
  for (std::size_t outer = 0; outer < state_.boundaries.size(); ++outer) {
    const std::string& boundary = *state_.boundaries[state_.boundaries.size() - 1 - outer];
    if (!line.starts_with(boundary)) continue;
    std::string_view rest = line.substr(boundary.size());
    const bool is_closing = rest.starts_with("--");
    if (is_closing) rest.remove_prefix(2);
    if (IsBlankText(rest)) return Boundary{outer, is_closing || is_implicit, is_implicit};
  }
  return {};
}

// This changes state: it may close an implicit part or use up awaits_digest. Asking twice about
// the same line can therefore give a different answer.
bool MimeMessage::EndsPart() {
  is_closing_ = false;
  outer_boundaries_ = 0;
  if (state_.at_end) {
    // A part opened on a guess was never closed, so the guess was wrong and the message is to be
    // read again without that search.
    if (state_.implicit_count > 0) restarts_implicit_ = true;
    is_closing_ = true;
    return true;
  }
  if (!line_.starts_with("--")) return false;

  if (const std::optional<Boundary> boundary = FindBoundary(line_)) {
    state_.line_end_owed = false;  // it belongs to the boundary
    is_closing_ = boundary->is_closing;
    outer_boundaries_ = boundary->outer;
    // The separator belongs to an implicit part further out, while something inside it is still
    // open. That too shows a wrong guess.
    if (boundary->is_implicit && boundary->outer > 0) {
      restarts_implicit_ = true;
    } else if (boundary->is_implicit) {
      // With outer at 0 the match is the last entry. Boundaries of real multiparts are left in
      // place here.
      state_.boundaries.pop_back();
      --state_.implicit_count;
    }
    return true;
  }

  if (!state_.awaits_digest || !IsDigestSeparator(line_)) return false;
  // Cleared before FindDigestHeader saves the position; otherwise its return to that place would
  // set the flag again.
  state_.awaits_digest = false;
  // Inside a real multipart, hyphens never begin a digest. The sizes differ exactly when one is
  // open.
  if (state_.boundaries.size() > std::size_t(state_.implicit_count) || !FindDigestHeader()) return false;
  state_.line_end_owed = false;
  found_digest_ = true;
  return true;
}

void MimeMessage::OpenBoundary(std::string_view boundary) {
  state_.boundaries.push_back(std::make_shared<const std::string>(boundary));
}

bool MimeMessage::SkipLines() {
  do
    if (!NextLine()) return false;
  while (!EndsPart());
  return true;
}

MimeMessage::Place MimeMessage::SavePosition() const {
  // The line is copied because the view may not outlive the next read. Boundaries are shared
  // pointers, so a copy of the state stays cheap.
  Place place{.state = state_, .line = std::string(line_)};
  if (data_)
    place.data = data_->position();
  else
    place.stored = stored_->lines.GetPosition();
  return place;
}

// Restores the state, the current line and the place in the source, but not the decoders, the
// running MD5 or what PGP blocks have received. A caller that decodes again must reset the
// decoder, as ReadRawPart does.
void MimeMessage::RestorePosition(const Place& place) {
  state_ = place.state;
  own_line_ = place.line;
  line_ = own_line_;
  if (data_)
    data_->Seek(place.data);
  else
    stored_->lines.SetPosition(*place.stored);
}

// Looks behind a separator for the header of a message, which may come after an empty line.
std::optional<MimeMessage::DigestHeader> MimeMessage::FindDigestHeader() {
  const Place place = SavePosition();
  std::optional<DigestHeader> found;
  if (NextLine() && IsKnownHeaderLine(line_)) {
    found.emplace();
  } else if (!state_.at_end && IsBlankText(line_)) {
    DigestHeader header{.after_blank = line_.empty()};
    // Only a line that holds blanks is noted, with the position just behind it; an empty one is
    // reported by after_blank.
    if (!header.after_blank) header.behind = SavePosition();
    if (NextLine() && IsKnownHeaderLine(line_)) found = std::move(header);
  }
  // Found or not, the reading returns to the separator; the caller decides how to go on.
  RestorePosition(place);
  return found;
}

// One of this program's own boundary lines within a text, in front of a header: a message was put into the text.
bool MimeMessage::OpensImplicitPart() {
  // At the depth limit a separator is treated as ordinary text.
  if (!finds_implicit_ || depth_ >= kDeepest || !IsSeparatorLine(line_)) return false;
  const Place place = SavePosition();
  // Three lines must follow each other: the separator, an empty line and a known header line.
  // Anything else leaves the text untouched.
  if (NextLine() && !state_.at_end && line_.empty()) {
    const Place behind = SavePosition();
    if (NextLine() && IsKnownHeaderLine(line_)) {
      // Goes back to the empty line, so that the next line fetched is the first of the header.
      RestorePosition(behind);
      OpenBoundary(place.line);
      ++state_.implicit_count;
      state_.line_end_owed = false;
      return true;
    }
  }
  RestorePosition(place);
  return false;
}

// Whether the body begins here without an empty line before it, as opposed to a stray line within a header.
bool MimeMessage::BeginsBody() {
  // The line must not be empty, which ReadHeaderLines has checked. A leading blank marks a
  // continued field and a colon a possible new one, so neither begins a body.
  if (IsBlank(line_[0]) || line_.find(':') != std::string_view::npos) return false;
  const Place place = SavePosition();
  bool goes_on = false;
  // If a known header line follows within ten lines, before an empty line or a boundary, the odd
  // line is only a stray one: "Hello" followed by "Subject: x" stays in the header.
  for (int i = 0; i < kLinesAhead && !goes_on && NextLine() && !line_.empty() && !FindBoundary(line_); ++i)
    goes_on = IsKnownHeaderLine(line_);
  RestorePosition(place);
  return !goes_on;
}

// A header that breaks off at a boundary has no body; the boundary is read again as its end.
bool MimeMessage::ReadHeaderLines(Lines& lines) {
  lines.clear();
  while (NextLine()) {
    if (state_.at_end || line_.empty()) return true;
    if (FindBoundary(line_) || BeginsBody()) {
      // The line belongs to the body or is the boundary, so the next call of NextLine must deliver
      // it again.
      state_.reads_again = true;
      return true;
    }
    lines.emplace_back(line_);
  }
  return false;
}

bool MimeMessage::ReadHeaderBlock(PartHeader& part, PartHeader::Default type) {
  // Equals the number of lines before the header. After 12 lines it is 12, but 11 if the twelfth
  // is still to come again as the first header line.
  const std::size_t first_line = state_.line_number - (state_.reads_again ? 1 : 0);
  if (!ReadHeaderLines(header_lines_)) return false;
  ParseHeaderLines(part, type, first_line);
  // The wrapping of a whole MIME part in another one.
  while (part.IsType("application", "mime") && !state_.at_end) {
    Lines lines;
    if (!ReadHeaderLines(lines)) return false;
    MessageHeader inner;
    inner.ParseHeaders(lines);
    // The inner header replaces all fields of the part, but first_line stays that of the outer
    // one, so the range covers the wrapping too. header_ is not changed.
    FillPartHeader(inner, part, PartHeader::kText, first_line);
  }
  return true;
}

void MimeMessage::ParseHeaderLines(PartHeader& part, PartHeader::Default type, std::size_t first_line) {
  header_.ParseHeaders(header_lines_);
  // Once set, it holds for all later headers. When editing, a MIME-Version field alone is not
  // enough.
  if (!is_mime_) is_mime_ = IsMimeHeader(header_) || (purpose_ != ReadPurpose::kEditing && header_.has_mime_version);
  if (!header_.subject.empty()) subject_ = header_.subject;
  if (state_.enclosure_depth > 0) CollectPeople();
  FillPartHeader(header_, part, type, first_line);
}

void MimeMessage::CollectPeople() {
  for (const Mailboxes* people :
       {&header_.resent.from, &header_.to, &header_.cc, header_.reply_to.empty() ? &header_.from : &header_.reply_to})
    people_.insert(people_.end(), people->begin(), people->end());
}

TransferDecoder& MimeMessage::Decoder(const std::string& encoding) {
  if (EqualsNoCase(encoding, "quoted-printable")) return quoted_printable_;
  if (EqualsNoCase(encoding, "base64")) return base64_;
  // Unknown encodings also end here; part.encoding tells them apart. BinHex is chosen by the
  // content type instead.
  return identity_;
}

void MimeMessage::FillPartHeader(const MessageHeader& header, PartHeader& part, PartHeader::Default type,
                                 std::size_t first_line) {
  part = PartHeader(type, first_line);
  part.decoder = &identity_;
  if (is_mime_ && ShowsMime()) {
    const ContentFields& content = header.content;
    part.description = content.description;
    part.disposition = content.disposition;
    part.disposition_parameters = content.disposition_parameters;
    part.id = content.id;
    part.content_base = header.content_base;
    part.content_location = header.content_location;
    part.type_parameters = content.type_parameters;
    // Half a type is ignored: the default stays and has_type remains false.
    if (!content.type.empty() && !content.subtype.empty()) {
      part.type = content.type;
      part.subtype = content.subtype;
      part.has_type = true;
    }
    if (!content.transfer_encoding.empty()) {
      part.has_encoding = true;
      part.transfer_encoding = content.transfer_encoding;
      // Stays when no name below matches, as with "x-uuencode", unless the value turns out to mean
      // unencoded text, as "8bits" does.
      part.encoding = Encoding::kOther;
      for (const auto& [name, encoding] : {std::pair{"base64", Encoding::kBase64},
                                           {"quoted-printable", Encoding::kQuotedPrintable},
                                           {"7bit", Encoding::k7Bit},
                                           {"8bit", Encoding::k8Bit},
                                           {"binary", Encoding::kBinary}})
        if (EqualsNoCase(content.transfer_encoding, name)) part.encoding = encoding;
      if (part.encoding == Encoding::kOther && SaysUnencoded(part.transfer_encoding)) part.encoding = Encoding::k8Bit;
      part.decoder = &Decoder(part.transfer_encoding);
      // A digest is kept only where something is decoded; without one, CheckMd5 accepts the part.
      if (part.decoder != &identity_) part.md5 = content.md5;
    } else if (part.IsType("application", "mac-binhex40")) {
      part.decoder = &binhex_;
    }
  }
  // The decoders are shared by all parts, so remains of the previous one must go.
  part.decoder->Reset();
  if (!part.md5.empty()) md5_.Final();  // begins anew

  // Settles the last line of the previous part before its length is forgotten.
  CountLine(0, true);
  state_.line_length.reset();
  if (!part.IsType("text")) return;
  if (part.encoding != Encoding::kQuotedPrintable) all_quoted_printable_ = false;
  if (!EqualsNoCase(part.subtype, "html") && !EqualsNoCase(part.subtype, "enriched") &&
      !EqualsNoCase(part.subtype, "richtext"))
    all_rich_ = false;
}

// A line end is written only when another line follows. This lets EndsPart drop the one before a
// boundary, and lets the decoder join lines by owing none, as after a soft break in
// quoted-printable.
void MimeMessage::DecodeLine(PartHeader& part, std::string& bytes) {
  const bool is_new = state_.line_end_owed;
  const std::size_t before = bytes.size();
  if (state_.line_end_owed) bytes += "\r\n";
  state_.line_end_owed = part.decoder->Decode(line_, bytes);
  if (document_ && part.IsType("text")) CountLine(bytes.size() - before, is_new);
}

// Counts the lines as they are once decoded; the last one is counted when the next begins.
void MimeMessage::CountLine(std::size_t length, bool is_new) {
  if (is_new && state_.line_length && document_) {
    // At least 1, since it is divided by below. With a width of 72, a line of 200 adds 2 to
    // long_rows, one of 100 counts as long and one of 60 as other.
    const std::size_t width = std::size_t(std::max(document_->GetLineWidth(), 1));
    const std::size_t last = *state_.line_length;
    if (last > 2 * width)
      state_.long_rows += last / width;
    else
      ++(last > width ? state_.long_lines : state_.other_lines);
    state_.line_length = 0;
  }
  state_.line_length = state_.line_length.value_or(0) + length;
}

void MimeMessage::FeedMd5(const PartHeader& part, std::string_view bytes) {
  if (!part.md5.empty()) md5_.Update(bytes);
}

// Final also starts the digest anew, so this may be asked only once for what FeedMd5 was given.
bool MimeMessage::CheckMd5(const PartHeader& part) { return part.md5.empty() || HasMd5(part, md5_.Final()); }

bool MimeMessage::CheckMd5(const PartHeader& part, PartData& data) {
  if (part.md5.empty()) return true;
  const std::optional<Md5Digest::Bytes> digest = data.GetDigest();
  // Data that can't supply a digest passes, since nothing speaks against it.
  return !digest || HasMd5(part, *digest);
}

bool MimeMessage::HasMd5(const PartHeader& part, const Md5Digest::Bytes& digest) {
  const std::optional<std::string> expected = Base64Decoder::DecodeToBuffer(part.md5);
  // A field that is no valid base64, or not as long as a digest, is ignored and not taken for
  // damage.
  if (!expected || expected->size() != digest.size()) return true;
  if (std::equal(digest.begin(), digest.end(), expected->begin(),
                 [](std::uint8_t a, char b) { return a == std::uint8_t(b); }))
    return true;
  // Only the alert is limited to once; each mismatch still returns false.
  if (!std::exchange(warned_md5_, true))
    Warn(text::kDecodingMimeMessageTitle, {LoadString(text::kMd5FailureAlert), {}, LoadString(text::kMayBeCorrupted)});
  return false;
}

}  // namespace message
