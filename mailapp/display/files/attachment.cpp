/*
 * Describes attachments from their different sources: MIME parts, encoded files found in a text,
 * and stored messages. What the source doesn't tell is left open and filled in by Complete, which
 * uses the statistics of the contents to choose encoding, type and description. Messages first
 * pass through a filter for their headers. The data carries its own reading position, so the
 * functions here seek before they read.
 */
#include "mailapp/display/files/attachment.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/strings.h"
#include "mailapp/display/parts/part_data_text.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"

namespace mailapp {
namespace {

using message::AttachmentDecoder;
using message::Encoding;

// Whether the data arrives unchanged as plain lines.
bool FitsInLines(message::PartData& data) {
  // Empty data has no last byte to look at, and the size less 1 below would wrap.
  if (data.size() == 0) return true;
  const std::size_t position = data.position();
  data.Seek(data.size() - 1);
  // The last line needs its line end, too: "abc" without one doesn't fit.
  const bool fits = data.NextSegment() == "\n" && !HoldsLongLine(data);
  // The caller may be in the middle of reading, so the position is put back.
  data.Seek(position);
  return fits;
}

std::string SafeName(const std::string& name) { return name.empty() ? name : core::MakeSafeFileName(name).name; }

constexpr std::string_view kMailboxSeparator = "From ";

// Leaves out of the headers what others may not read. Articles are public, and a batch of them counts its bytes.
std::shared_ptr<message::PartData> MessagesToForward(const std::shared_ptr<message::PartData>& data, bool is_one) {
  data->Seek(0);
  // Several items that don't start with a mailbox separator are a batch of articles and stay as
  // they are.
  if (!is_one && !data->NextSegment().starts_with(kMailboxSeparator)) return data;
  auto copy = std::make_shared<message::PartData>(true);
  std::vector<std::string> header;
  // A single message starts with its header at once. Of several, the separator comes first, and
  // the header starts after it.
  bool is_header = is_one;
  const auto add = [&](const std::string& line) { copy->Append(line + "\r\n"); };
  const auto end_header = [&] {
    std::ranges::for_each(message::HeaderToForward(header), add);
    header.clear();
    is_header = false;
  };
  data->Seek(0);
  while (const std::optional<std::string> line = data->ReadLine()) {
    if (is_header && !line->empty()) {
      header.push_back(*line);
      continue;
    }
    // The empty line ends the header: the filtered lines are written first, then the empty line
    // itself. In the body of a single message a line with "From " starts no new header.
    if (is_header) end_header();
    add(*line);
    is_header = !is_one && line->starts_with(kMailboxSeparator);
  }
  // The data may end within a header, whose lines are still waiting to be written.
  end_header();
  return data->ok() ? copy : data;  // A damaged one is shown as such.
}

}  // namespace

Attachment Attachment::OfMimePart(const message::AttachmentInfo& info) {
  // Both kOther and an empty type are open questions, which Complete answers from the contents.
  Attachment file{.data = info.data,
                  .type = info.type,
                  .subtype = info.subtype,
                  .charset = info.charset,
                  .description = info.caption,
                  .file_name = SafeName(info.file_name),
                  // Binary data doesn't survive being sent as lines.
                  .encoding = info.encoding == Encoding::kBinary ? Encoding::kOther : info.encoding,
                  .disposition = info.is_closed ? Disposition::kAttachment : Disposition::kInline,
                  .content_base = info.content_base,
                  .content_location = info.content_location,
                  .content_id = info.content_id,
                  .summary = info.summary};
  // Nothing stands for the message itself.
  if (file.HasType("message") && info.summary.empty()) file.origin = Origin::kResentMessage;
  return file;
}

Attachment Attachment::OfEncodedFile(const message::EncodedFileInfo& info) {
  // No type is given, as only the contents can tell it. With these origins Complete adds no
  // description either.
  return {.data = info.file.data,
          .file_name = SafeName(info.file.name),
          .origin = info.file.is_binhex ? Origin::kBinHex : Origin::kUuencoded,
          .status = info.file.status,
          .piece = info.file.piece,
          .data_place = info.data_place,
          .summary = info.summary};
}

Attachment Attachment::OfMessages(const std::shared_ptr<message::PartData>& data, std::size_t articles,
                                  std::size_t messages) {
  // There is a text for none, one or several articles together with none, one or several messages.
  const auto variant = unsigned(std::min<std::size_t>(articles, 2) + 3 * std::min<std::size_t>(messages, 2));
  Attachment file{
      .data = MessagesToForward(data, articles + messages == 1),
      .type = "text",
      .subtype = "plain",
      .description = variant ? core::FormatRes(text::kContainsArticle + variant - 1, articles, messages) : "",
      .file_name = messages ? "messages.txt" : "articles.txt"};
  if (articles + messages == 1) file.holds = articles ? Holds::kOneArticle : Holds::kOneMessage;
  return file;
}

void Attachment::Complete(const message::ContentSniffer& sniffer) {
  // A resent message goes out as it came, so nothing about it is changed.
  if (origin == Origin::kResentMessage) return;
  // What came as 7-bit text may hold other bytes all the same.
  const message::ContentSniffer::Statistics& counts = sniffer.statistics();
  // The order of these steps matters: the first two turn an encoding that the data doesn't keep to
  // into kOther, and the third replaces every kOther. A 7-bit part with a single 8-bit byte thus
  // ends as quoted-printable or base64.
  if (encoding == Encoding::k7Bit && counts.nuls + counts.controls + counts.eight_bit > 0) encoding = Encoding::kOther;
  if ((encoding == Encoding::k7Bit || encoding == Encoding::k8Bit) && !FitsInLines(*data)) encoding = Encoding::kOther;
  if (encoding == Encoding::kOther)
    encoding = sniffer.PrefersQuotedPrintable() ? Encoding::kQuotedPrintable : Encoding::kBase64;
  // What the source told is kept; only gaps are filled from the contents.
  if (type.empty()) type = sniffer.type();
  if (subtype.empty()) subtype = sniffer.subtype();
  if (origin == Origin::kMimePart && description.empty()) description = message::ConvertRawUtf8(file_name);
}

bool Attachment::IsPiece() const {
  // The last piece counts as well, since it doesn't hold the whole file either.
  return status == AttachmentDecoder::kPiece || status == AttachmentDecoder::kLastPiece;
}

bool Attachment::HasType(std::string_view wanted) const { return core::EqualsNoCase(type, wanted); }

}  // namespace mailapp
