/*
 * Walks the tree of parts in a message and passes what it finds to job_ as plain lines or as named
 * data. Run reads the outermost header; Walk then goes down into multiparts and enclosed messages,
 * or picks one of the feeding functions for a leaf. These read up to the line that ends their
 * part, so the next header can be read right behind it. A false means that the lines gave out or a
 * header couldn't be read, and it goes up through the callers and ends the walk.
 */
#include "message/mime/attachment_scan.h"

#include <algorithm>

#include "core/base/text.h"

namespace message {

bool AttachmentScan::Run() {
  PartHeader part;
  return ReadHeaderBlock(part) && Walk(part);
}

// At the depth limit a multipart or an enclosed message is taken for a leaf, so its raw lines go
// to the job instead of being lost.
bool AttachmentScan::Walk(PartHeader& part) {
  if (depth_ < kDeepest) {
    ++depth_;
    const std::string boundary = part.IsType("multipart") ? part.TypeParameter("boundary") : std::string();
    bool is_leaf = false, is_read = false;
    if (!boundary.empty()) {
      is_read = WalkMultipart(part, boundary);
    } else if (part.IsUnencoded() && (part.IsType("message", "rfc822") || part.IsType("message", "news"))) {
      PartHeader inner;
      is_read = ReadHeaderBlock(inner) && Walk(inner);
    } else {
      is_leaf = true;
    }
    // Nothing above returns early, so depth_ is back at its old value even after a failure.
    --depth_;
    if (!is_leaf) return is_read;
  }
  if (part.IsType("message", "external-body")) return SkipLines();
  // Without an encoding the source lines are the text itself, and the job can look for encoded
  // files in them.
  if (part.decoder == &identity_ && !IsPlainFile(part)) return FeedText();
  // The resources of a Macintosh file; its data come as a part of their own.
  if (part.IsType("application", "applefile")) return SkipLines();
  const PartDisposition disposition(part);
  const bool is_file = disposition.code == PartDisposition::kAttachment || !disposition.file_name.empty();
  return part.IsType("text") && !is_file ? FeedEncodedText(part) : FeedAttachment(part);
}

// A file that needed no encoding, such as a table or a patch. One that holds an encoded file itself stands for that
// one.
bool AttachmentScan::IsPlainFile(const PartHeader& part) {
  const PartDisposition disposition(part);
  if (!part.IsUnencoded() || disposition.code != PartDisposition::kAttachment || disposition.file_name.empty())
    return false;
  // FindEncodedFile reads ahead through the lines. The caller still has to feed the same part, so
  // the position must be put back whatever the result.
  const Place start = SavePosition();
  std::optional<AttachmentDecoder::File> file;
  const bool is_plain = FindEncodedFile(part, file) && !file;
  RestorePosition(start);
  return is_plain;
}

// Reads the text in front of the first boundary, then the children, then the text behind the
// closing boundary. A line may also belong to a multipart further out, and outer_boundaries_ then
// tells how many levels to leave. With 2, this call returns with 1, the caller's loop stops and
// takes off the other one, and the multipart above that goes on with its next child.
bool AttachmentScan::WalkMultipart(const PartHeader& part, const std::string& boundary) {
  const std::size_t open = state_.boundaries.size();
  OpenBoundary(boundary);
  if (!FeedText()) return false;
  while (!is_closing_ && outer_boundaries_ == 0) {
    PartHeader child;
    const auto type = EqualsNoCase(part.subtype, "digest") ? PartHeader::kMessage : PartHeader::kText;
    if (!ReadHeaderBlock(child, type) || !Walk(child)) return false;
  }
  // The list may already be shorter than at the start; without the minimum, resize would add empty
  // boundaries.
  state_.boundaries.resize(std::min(open, state_.boundaries.size()));
  if (outer_boundaries_ == 0) return FeedText();
  --outer_boundaries_;
  return true;
}

bool AttachmentScan::FeedText() {
  while (NextLine()) {
    if (EndsPart()) return true;
    job_.FeedLine(line_);
  }
  return false;
}

// Most texts are encoded, if only for an accent. They are no files, but may hold some.
bool AttachmentScan::FeedEncodedText(PartHeader& part) {
  state_.line_end_owed = false;
  std::string text;
  std::size_t searched = 0;
  while (NextLine()) {
    const bool is_end = EndsPart();
    if (!is_end) DecodeLine(part, text);
    std::size_t begin = 0;
    // Decoded text needn't end where a source line does, so an unfinished line waits in `text`.
    // From "ab\r\ncd" the job gets "ab", "cd" stays, and `searched` becomes 2, which spares the
    // next round from searching it again.
    for (std::size_t end; (end = text.find('\n', searched)) != text.npos; begin = searched = end + 1)
      job_.FeedLine(std::string_view(text).substr(begin, end - begin - (end > begin && text[end - 1] == '\r')));
    text.erase(0, begin);
    searched = text.size();
    if (!is_end) continue;
    if (!text.empty()) job_.FeedLine(text);
    return true;
  }
  return false;
}

bool AttachmentScan::FeedAttachment(PartHeader& part) {
  const TransferDecoder& decoder = *part.decoder;
  bool is_begun = false;
  const auto feed = [&](std::string_view bytes) {
    const std::string own_name = decoder.FileName();
    job_.FeedNamedData(bytes, own_name.empty() ? PartDisposition(part).file_name : own_name);
    FeedMd5(part, bytes);
    is_begun = true;
  };
  state_.line_end_owed = false;
  std::string bytes;
  for (;;) {
    if (!NextLine()) return false;
    if (EndsPart()) break;
    // Once decoding has failed, the lines are still read, so that the walk goes on at the right
    // boundary.
    if (decoder.HasFailed()) continue;
    bytes.clear();
    DecodeLine(part, bytes);
    if (!bytes.empty()) feed(bytes);
  }
  if (state_.line_end_owed && !decoder.HasFailed()) feed("\r\n");
  // An empty part must reach the job under its name too, before EndNamedData.
  if (!is_begun) feed({});
  const bool is_clean = decoder.IsClean();
  job_.EndNamedData(is_clean, is_clean && CheckMd5(part));
  return true;
}

}  // namespace message
