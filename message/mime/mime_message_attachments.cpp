// Decoding what isn't text.
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "message/mime/mime_message.h"
#include "message/mime/strings.h"
#include "message/mime/tnef_text.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::size_t kBlock = 16384;
// FindEncodedFile starts counting again once it has the file, so the limit holds for each side
// separately.
constexpr int kLinesAround = 6;  // that may stand before an encoded file, and behind it

bool IsTnef(const PartHeader& part) {
  return part.IsType("application", "ms-tnef") || part.IsType("application", "vnd.ms-tnef");
}

bool IsUuencoded(const PartHeader& part) { return StartsWithNoCase(part.transfer_encoding, "x-uue"); }

std::string InBrackets(const std::string& name) { return name.empty() ? name : " (" + name + ")"; }

}  // namespace

// Reads from the next line up to the end of the part and passes each line through part.decoder,
// which the caller must have set. Null means only that the user stopped. If the data can't be
// stored, what there is comes back all the same and the message is marked incomplete.
std::shared_ptr<PartData> MimeMessage::ReadRawPart(PartHeader& part, bool check_eight_bit) {
  const auto data = std::make_shared<PartData>(true);
  part.decoder->Reset();
  std::string block;
  const auto store = [&] {
    data->Append(block);
    block.clear();
  };
  while (true) {
    if (!NextLine(check_eight_bit)) return nullptr;
    if (EndsPart()) break;
    // After a failure the remaining lines are still fetched, so that reading ends at the boundary
    // and the next part begins in the right place.
    if (part.decoder->HasFailed()) continue;
    DecodeLine(part, block);
    if (block.size() >= kBlock) store();
  }
  // At a boundary EndsPart has already dropped the owed line end, so one is left here only when
  // the source itself has ended. Clearing it keeps it out of the next part.
  if (std::exchange(state_.line_end_owed, false)) block += "\r\n";
  store();
  if (!data->ok()) is_incomplete_ = true;
  return data;
}

bool MimeMessage::SkipPart(DisplayText& text, const PartHeader& part) {
  if (!SkipLines()) return false;
  AddSummary(text, FormatRes(text::kMimePartSummary, part.type, part.subtype));
  return true;
}

bool MimeMessage::ReadUnknownEncoding(DisplayText& text, PartHeader& part, const PartDisposition& disposition) {
  if (IsUuencoded(part)) {
    // No decoder exists for this encoding, so the part has the identity decoder. Together with
    // k7Bit that makes ReadAttachment search the lines for an encoded file.
    part.encoding = Encoding::k7Bit;
    return ReadAttachment(text, part, {}, disposition);
  }
  // Any value but k7Bit avoids the search for an embedded file; the data is kept as it came and
  // the caption names the encoding.
  part.encoding = Encoding::kBinary;
  return ReadAttachment(text, part, FormatRes(text::kUnrecognisedEncoding, part.transfer_encoding), disposition);
}

// The one encoded file that a part consists of, with a few lines around it at most. Where there is more, it is no such
// part, and its data stays as it is.
bool MimeMessage::FindEncodedFile(const PartHeader& part, std::optional<AttachmentDecoder::File>& file) {
  AttachmentDecoder decoder;
  const bool is_declared = IsUuencoded(part);
  int others = 0;
  while (true) {
    if (!NextLine()) return false;
    if (EndsPart()) break;
    AttachmentDecoder::Line kind = AttachmentDecoder::kText;
    if (!file) {
      kind = decoder.TakeLine(line_);
      if (kind == AttachmentDecoder::kEnded) {
        file = decoder.TakeFile();
        // The lines before the file no longer count; up to six more may follow it.
        others = 0;
      } else if (kind == AttachmentDecoder::kBrokenOff) {
        // The line that broke the file off is offered once more, to be judged by itself.
        kind = decoder.TakeLine(line_);
      }
    }
    if (kind == AttachmentDecoder::kHidden || (file && line_.empty())) continue;
    // The seventh other line ends the search in the middle of the part, so the caller has to go
    // back before it reads the data. A part declared as uuencoded may have any number of them.
    if (++others > kLinesAround && !is_declared) {
      file.reset();
      return true;
    }
  }
  // The file may be complete only now that no more lines come.
  if (!file && decoder.End() == AttachmentDecoder::kEnded) file = decoder.TakeFile();
  return true;
}

struct MimeMessage::DecodedPart {
  Encoding encoding = Encoding::k7Bit;
  std::string file_name;
  std::shared_ptr<PartData> data;
  std::string warning;
  bool has_failed = false;
};

// A part without a transfer encoding may still hold a uuencoded or BinHex file.
bool MimeMessage::DecodeEmbeddedFile(const PartHeader& part, DecodedPart& decoded) {
  std::optional<AttachmentDecoder::File> file;
  if (!FindEncodedFile(part, file)) return false;
  const bool has_wrong_sum = file && file->status == AttachmentDecoder::kWrongChecksum;
  // A wrong checksum alone keeps the decoded file and adds a warning. No file, or one with any
  // other fault, counts as failed.
  decoded.has_failed = !file || (file->status != AttachmentDecoder::kWhole && !has_wrong_sum);
  // An undeclared part without any file gets no warning: it is simply an attachment that needs no
  // decoding.
  if (has_wrong_sum || (decoded.has_failed && (file || IsUuencoded(part))))
    decoded.warning = LoadString(has_wrong_sum ? text::kUuChecksumError : text::kUuNothingDecoded);
  if (decoded.has_failed) return true;
  decoded.data = file->data;
  decoded.encoding = Encoding::kOther;
  // Here the name from the disposition wins, whereas DecodeTransferEncoding lets a name given by
  // the decoder replace it.
  if (decoded.file_name.empty() && !file->name.empty()) decoded.file_name = MakeSafeFileName(file->name).name;
  return true;
}

bool MimeMessage::DecodeTransferEncoding(PartHeader& part, DecodedPart& decoded) {
  const TransferDecoder& decoder = *part.decoder;
  decoded.data = ReadRawPart(part);
  if (!decoded.data) return false;
  if (!decoder.FileName().empty()) decoded.file_name = MakeSafeFileName(decoder.FileName()).name;
  // The digest is compared only when decoding went without errors; otherwise the decoder's own
  // message is the warning.
  if (decoder.IsClean()) {
    if (!CheckMd5(part, *decoded.data)) decoded.warning = LoadString(text::kMd5Failure);
    return true;
  }
  decoded.warning = decoder.ErrorText();
  decoded.has_failed = decoder.HasFailed() || !decoder.IsUsable();
  // The alert comes once per message, and not at all without a window. Later parts still carry
  // their warning in the caption.
  if (purpose_ != ReadPurpose::kContents && !std::exchange(warned_decoding_, true)) {
    std::vector<std::string> lines{decoded.warning};
    if (!decoded.has_failed) lines.push_back(LoadString(text::kDataMayBeUnusable));
    Warn(text::kDecodingMimeDataTitle, std::move(lines));
  }
  return true;
}

bool MimeMessage::ReadAttachment(DisplayText& text, PartHeader& part, const std::string& caption,
                                 const PartDisposition& disposition) {
  // A TNEF part is decoded even when quoting, since it may contain text to quote.
  if (IsQuoting() && !IsTnef(part)) return SkipPart(text, part);

  // Must be taken before decoding fetches the first line, because a failed part is read a second
  // time from here.
  const Place start = SavePosition();
  DecodedPart decoded{.encoding = part.decoder == &binhex_ ? Encoding::kOther : part.encoding,
                      .file_name = disposition.file_name};
  const bool is_plain = part.encoding == Encoding::k7Bit && part.decoder == &identity_;
  if (!(is_plain ? DecodeEmbeddedFile(part, decoded) : DecodeTransferEncoding(part, decoded))) return false;
  auto& [encoding, file_name, data, warning, has_failed] = decoded;
  if (has_failed) {  // The part is kept undecoded.
    RestorePosition(start);
    part.decoder = &identity_;
    // The digest is that of the decoded data, so it says nothing about the undecoded lines kept
    // now.
    part.md5.clear();
    if (!(data = ReadRawPart(part))) return false;
  }
  // An empty body of the message itself shows nothing, while an empty part further in still gets
  // its view.
  if (data->size() == 0 && depth_ <= 1) return true;

  BeginLine(text);
  if (IsQuoting()) {
    if (!ShowTnefAsText(text, *data)) AddSummary(text, FormatRes(text::kMimePartSummary, part.type, part.subtype));
    state_.text = nullptr;
    return true;
  }
  // The range of lines leaves out the boundary, which has been read already. If it was the 25th
  // line and the part starts at 10, the range is 10 to 24; at the end of the source there is no
  // boundary to subtract.
  AttachmentInfo info{.type = part.type,
                      .subtype = part.subtype,
                      .content_base = part.content_base,
                      .content_location = part.content_location,
                      .content_id = part.id,
                      .caption = caption,
                      .file_name = file_name,
                      .is_closed = !warning.empty() || disposition.code == PartDisposition::kAttachment,
                      .data = data,
                      .encoding = encoding,
                      .level = state_.enclosure_depth,
                      .for_reading = IsReading(),
                      .lines = StoredLines({part.first_line, state_.line_number - (state_.at_end ? 0 : 1)}),
                      .summary = FormatRes(text::kMimePartSummary, part.type, part.subtype),
                      .may_be_left_out = depth_ > 1,
                      .charset = part.TypeParameter("charset")};
  if (!info.caption.empty() && !part.description.empty()) info.caption += ", ";
  info.caption += part.description;
  if (!warning.empty())
    info.caption += " **" + warning + LoadString(has_failed ? text::kContainsUndecodedData : text::kDataMayNotBeUsable);
  parts_->AddAttachment(text, info);
  return true;
}

bool MimeMessage::ReadApplicationPart(DisplayText& text, PartHeader& part, const PartHeader* parent,
                                      PartDisposition disposition) {
  const auto is = [&](std::string_view subtype) { return EqualsNoCase(part.subtype, subtype); };
  if (is("pgp-keys")) {
    const std::shared_ptr<PartData> data = ReadRawPart(part);
    if (!data) return false;
    BeginLine(text);
    parts_->AddPgpKey(text, data);
    return true;
  }
  if (is("html") || is("rtf") || is("sgml")) {
    // ReadTextPart goes by the part's own type, so this is changed first.
    part.type = "text";
    return ReadTextPart(text, part, parent, disposition);
  }
  // An octet-stream counts as encrypted only directly inside an encrypted parent; elsewhere it is
  // an ordinary attachment.
  part.is_encrypted = is("octet-stream") && parent && parent->is_encrypted;
  part.is_signature = is("pgp-signature");
  if (!part.is_encrypted && !part.is_signature && !is("pgp")) return ReadAttachment(text, part, {}, disposition);
  part.type = "text";
  part.subtype = "plain";
  part.type_parameters.clear();
  // The disposition is worked out again from the part as changed above, and the one passed in is
  // dropped.
  return ReadTextPart(text, part, parent, PartDisposition(part));
}

// A file that stood in a plain text.
void MimeMessage::AddEncodedFile(DisplayText& text, AttachmentDecoder::File file, LineRange lines) {
  EncodedFileInfo info{
      .file = std::move(file), .level = state_.enclosure_depth, .for_reading = IsReading(), .lines = lines};
  // The call may replace the file in info, so the name and the summary are taken from info only
  // afterwards.
  if (!AcceptsEncodedFile(info)) return;
  info.lines = StoredLines(lines);
  std::string& name = info.file.name;
  info.summary = FormatRes(info.file.is_binhex ? text::kBinHexFileSummary : text::kUuFileSummary, InBrackets(name));
  if (IsQuoting()) return AddSummary(text, info.summary);
  BeginLine(text);
  // The summary above keeps the name as it was sent; only the name passed to the factory is
  // changed.
  if (!name.empty()) name = MakeSafeFileName(name).name;
  parts_->AddEncodedFile(text, info);
}

}  // namespace message
