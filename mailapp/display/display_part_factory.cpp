/*
 * Turns the parts that the message reader finds into part views and inserts them into the text.
 * Attachments and encoded files go through Insert, which decides whether they open at once; for
 * that it keeps count of the pixels of all pictures of the message, both shown and wasted. The
 * other kinds are inserted directly, some of them as plain text where the text takes no views. A
 * message stored as a compose stream is rebuilt by a PartListBuilder instead.
 */
#include "mailapp/display/display_part_factory.h"

#include <algorithm>

#include "core/base/text.h"
#include "mailapp/display/compose/part_list_builder.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/forwarded_part.h"
#include "mailapp/display/files/text_part.h"
#include "mailapp/display/parts/external_body_part.h"
#include "mailapp/display/parts/multipart_part.h"
#include "mailapp/display/parts/notice_parts.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/parts/pgp_part.h"
#include "message/mime/mime_document.h"

namespace mailapp {
namespace {

constexpr std::size_t kLargestShownUnasked = 10 << 20;  // bytes of a picture's file
constexpr std::size_t kMostPixelsUnasked = 64 << 20;    // of all pictures in a message, as they take a second

// An end that still has its default value doesn't count, so such a part gets no removal.
bool HasLines(const message::LineRange& lines) {
  return lines.begin < lines.end && lines.end != message::LineRange().end;
}

}  // namespace

std::unique_ptr<message::MultipartView> DisplayPartFactory::MakeMultipart(Text& text,
                                                                          const message::MultipartInfo& info) {
  return MakeMultipartView(TextModel::Of(text), info);
}

void DisplayPartFactory::AddAttachment(Text& text, const message::AttachmentInfo& info) {
  // An enclosed message that came encoded, which it must not be when it is sent again.
  const bool is_encoded =
      info.encoding == message::Encoding::kBase64 || info.encoding == message::Encoding::kQuotedPrintable;
  // For reading, the message stays an attachment like others; only a text that is to be sent turns
  // it into a forwarded one.
  if (is_encoded && !info.for_reading && core::EqualsNoCase(info.type, "message") &&
      core::EqualsNoCase(info.subtype, "rfc822"))
    return AddForwarded(text, {.data = info.data});
  auto part = std::make_unique<AttachmentPart>(Attachment::OfMimePart(info), info.level);
  if (info.for_reading && HasLines(info.lines)) part->SetRemoval({info.lines, info.summary});
  const bool is_looked_at = info.for_reading || medium_ == Medium::kPaper;
  // Both wishes hold only while somebody looks at the message, so in a writer's text nothing opens
  // by itself and nothing is left out.
  Insert(TextModel::Of(text), std::move(part),
         {.is_wanted = is_looked_at && !info.is_closed, .may_be_left_out = is_looked_at && info.may_be_left_out});
}

void DisplayPartFactory::AddEncodedFile(Text& text, const message::EncodedFileInfo& info) {
  auto part = std::make_unique<AttachmentPart>(Attachment::OfEncodedFile(info), info.level);
  if (info.for_reading && HasLines(info.lines)) part->SetRemoval({info.lines, info.summary, false, info.further_lines});
  // A piece is only a part of its file, so there is nothing whole to open.
  const bool is_wanted = (info.for_reading || medium_ == Medium::kPaper) && !part->file().IsPiece();
  Insert(TextModel::Of(text), std::move(part), {.is_wanted = is_wanted});
}

void DisplayPartFactory::Insert(TextModel& text, std::unique_ptr<AttachmentPart> part, Opening opening) {
  bool opens = false;
  if (part->IsTnef()) {
    const bool has_contents = part->UnpackTnef(text);
    // The part is dropped here without a trace in the text, which is allowed only if the message
    // says that it may be left out.
    if (!has_contents && opening.may_be_left_out) return;
    opens = has_contents && opening.is_wanted;
  } else if (opening.is_wanted && GetDisplayEnvironment().shows_pictures &&
             part->file().data->size() <= kLargestShownUnasked) {
    const std::size_t shown = ShownPixels();
    // The sum is cut to the limit so that the subtraction below can't wrap. After five pictures of
    // 12 million pixels, about 7 million are left, and a sixth of that size stays closed.
    const std::size_t used = std::min(shown + wasted_pixels_, kMostPixelsUnasked);
    const auto& pages = part->EnsurePicture(kMostPixelsUnasked - used);
    // A picture that is damaged or too large for the rest of the limit is not opened.
    opens = part->HasWholePicture();
    if (opens) {
      shown_pictures_.push_back({pages.front(), shown + part->DecodedPixels()});
    } else {
      // Decoding took its time although nothing is shown, so these pixels are never given back,
      // unlike those of pictures that leave the text.
      wasted_pixels_ += part->DecodedPixels();
      part->DropPicture();
    }
  }
  AttachmentPart& inserted = InsertPart(text, std::move(part));
  // The part opens only after it has its place in the text, where its contents are to go.
  if (opens) inserted.Expand();
}

// Pictures that were dropped when the reading went back don't count. They are always the last ones.
std::size_t DisplayPartFactory::ShownPixels() {
  while (!shown_pictures_.empty() && shown_pictures_.back().first_page.expired()) shown_pictures_.pop_back();
  // Each entry holds a running total, so the last living one tells the sum. Pictures of 5 and 3
  // million pixels leave 5 and 8; when the second goes, 5 is right again.
  return shown_pictures_.empty() ? 0 : shown_pictures_.back().pixels_so_far;
}

void DisplayPartFactory::AddForwarded(Text& text, const message::ForwardedInfo& info) {
  InsertPart(TextModel::Of(text), std::make_unique<ForwardedPart>(info.data, info.is_mail));
}

void DisplayPartFactory::AddExternalBody(Text& text, const message::ExternalBodyInfo& info) {
  auto part = std::make_unique<ExternalBodyPart>(info);
  // A writer's text, or one without views, gets only the description as a line, and the part
  // itself is dropped.
  if (text.TakesViews() && !TextModel::Of(text).settings().writer_text)
    InsertPart(TextModel::Of(text), std::move(part));
  else
    TextModel::Of(text).InsertLine(part->GetText().text);
}

void DisplayPartFactory::AddPgpKey(Text& text, const std::shared_ptr<message::PartData>& data) {
  TextModel& body = TextModel::Of(text);
  // There are three cases: a text without views shows the key's own characters, a writer's text
  // gets an attachment, and a reader gets the PGP view.
  if (!body.TakesViews())
    InsertFileText(body, *data);
  else if (body.settings().writer_text)  // only an attachment is sent again
    InsertPart(
        body, std::make_unique<AttachmentPart>(Attachment{.data = data, .type = "application", .subtype = "pgp-keys"}));
  else
    InsertPart(body, std::make_unique<PgpPart>(PgpPart::Kind::kPublicKey, data, 0));
}

void DisplayPartFactory::AddBodyMissing(Text& text) {
  InsertPart(TextModel::Of(text), std::make_unique<BodyNotPresentPart>(), RecordType::kPageObject);
}

bool DisplayPartFactory::ShowStoredDisplay(Text& text, message::ChunkReader& stream, message::MimeDocument* document) {
  PartListBuilder builder(stream);
  // ReadAll must come first, as Build needs the sections that it has noted. When Build fails, the
  // text keeps what was inserted up to then.
  if (!builder.ReadAll() || !builder.Build(TextModel::Of(text))) return false;
  // Also null when there is no document, and then the rebuilt text alone is a success. A host is
  // served while the builder still exists.
  auto* const host = dynamic_cast<PartHost*>(document);
  return !host || host->LoadComposeState(builder);
}

message::TextPartView* DisplayPartFactory::AddTextPart(Text& text, const message::TextPartInfo& info) {
  TextModel& body = TextModel::Of(text);
  // The text owns the part, and the caller gets a pointer that is good only as long as the part
  // stays in the text.
  return &InsertPart(body, std::make_unique<TextPart>(info, body));
}

message::HeaderView* DisplayPartFactory::AddHeader(Text& text, const message::HeaderInfo& info) {
  return &InsertPart(TextModel::Of(text), std::make_unique<MessagePart>(info));
}

message::PgpView* DisplayPartFactory::AddPgpBlock(Text& text, const std::shared_ptr<message::PgpBlock>& block,
                                                  int level, bool is_signature) {
  return &InsertPart(TextModel::Of(text), std::make_unique<PgpPart>(block, level, is_signature));
}

}  // namespace mailapp
