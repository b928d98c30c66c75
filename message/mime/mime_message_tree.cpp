// The message as a whole, and the tree of its parts.
#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "message/header/header_lines.h"
#include "message/header/recipients.h"
#include "message/html/html_reader.h"
#include "message/mime/mime_message.h"
#include "message/mime/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

// ReadBody compares this with the start of a body line, and also accepts a line that was cut short
// behind the colon.
constexpr std::string_view kRemovedNote = "Content-Description: attachment removed, header unchanged";
// Handed to OpenBoundary by ReadDigestText, so that the hyphen lines of a plain text digest divide
// it the way MIME delimiters divide a multipart.
constexpr std::string_view kDigestBoundary = "----------------------------";  // with its "--" 30 hyphens

// Discards the text, but keeps track of its length.
class NoText : public DisplayText {
 public:
  std::size_t Position() const override { return length_; }
  void DropFrom(std::size_t position) override { length_ = position; }
  // The length must grow as in a real text, because signature positions and DropFrom() are used in
  // the same way whether or not anything is displayed.
  std::size_t AddText(std::string_view text, int, CharsetConverter&) override {
    length_ += text.size();
    return 0;
  }
  void AddRun(const HtmlRun& run) override { length_ += run.text.size(); }
  void AddHeaderLines(std::span<const std::string>, bool) override {}

 private:
  std::size_t length_ = 0;
};

std::string NameAndAddress(const NamedAddress& mailbox) {
  if (mailbox.name.empty()) return mailbox.address;
  return mailbox.name + " <" + mailbox.address + ">";
}

// ReadPart lets these types through at the depth limit. A type that is not in the list, such as
// "multipart", "message" or an unknown one, counts as a container.
bool IsLeaf(const PartHeader& part) {
  for (const char* type : {"application", "audio", "image", "model", "text", "video"})
    if (part.IsType(type)) return true;
  return false;
}

// The lines at the beginning that were added when the message was fetched.
std::size_t CountFetchLines(std::span<const std::string> lines) {
  std::size_t count = 0;
  // Stops at the first field that was not added by fetching. It adds up lines rather than fields,
  // since a folded field has several and ReadOnce skips them one line at a time.
  for (HeaderLines header(lines); header.Next() && IsFetchLine(header.text());) count += header.lines().size();
  return count;
}

bool IsReport(const PartHeader* parent) { return parent && parent->IsType("multipart", "report"); }

// Counts a level for as long as it is being read.
class Deeper {
 public:
  // Keeps a reference to the counter, which must outlive this object. The destructor takes the
  // level back on every way out of ReadPart, early returns included.
  explicit Deeper(int& depth) : depth_(depth) { ++depth_; }
  ~Deeper() { --depth_; }

 private:
  int& depth_;
};

class Busy {
 public:
  // A message may be read without a document, so null is accepted and both calls are left out.
  explicit Busy(MimeDocument* document) : document_(document) {
    if (document_) document_->SetBusy(true);
  }
  ~Busy() {
    if (document_) document_->SetBusy(false);
  }

 private:
  MimeDocument* document_;
};

}  // namespace

MimeMessage::MimeMessage(const MimeTarget& target, ReadPurpose purpose)
    : document_(target.document), text_(target.text), parts_(target.parts), purpose_(purpose) {
  if (!text_) text_ = (no_text_ = std::make_unique<NoText>()).get();
  if (!parts_) parts_ = (no_parts_ = std::make_unique<PartFactory>()).get();
  warned_md5_ = document_ && purpose_ == ReadPurpose::kContents;
}

// The document decides the purpose. Without one, the message is read for its contents.
MimeMessage::MimeMessage(const StoredMessage& stored, const MimeTarget& target)
    : MimeMessage(target, target.document ? target.document->Purpose() : ReadPurpose::kContents) {
  stored_.emplace(stored);
  header_ = MessageHeader(!stored.is_mail);
}

// Reads data that is already at hand. stored_ stays empty here, which turns off what depends on
// it: implicit digests, re-sent headers at the top, and the copying of a shown message. With
// `keep_enclosed` the purpose is kEditing, for which ReadRfc822 passes enclosed messages on whole.
MimeMessage::MimeMessage(PartData& data, const MimeTarget& target, bool keep_enclosed)
    : MimeMessage(target, keep_enclosed ? ReadPurpose::kEditing : ReadPurpose::kQuoting) {
  data_ = &data;
  data.Seek(0);
}

void MimeMessage::Warn(unsigned title, std::vector<std::string> lines) {
  GetPrompts().Show({.icon = Alert::Icon::kWarning, .title = LoadString(title), .lines = std::move(lines)});
}

// Reads the message in one or more passes. Each pass is a ReadOnce(), and Finish() follows a
// successful one. The result is also true if the document refused the message, so false stands for
// a failed read and not for a refusal.
bool MimeMessage::Read(Progress* progress) {
  progress_ = progress;
  const bool for_reading = IsReading() && ShowsMime();
  text_->BeginFilling({for_reading, for_reading && document_ && document_->OffersBodyRequest()});
  bool is_read = false;
  // A stored display needs no parsing, so neither ReadOnce() nor Finish() takes part.
  if (stored_ && stored_->is_display) {
    is_read = parts_->ShowStoredDisplay(*text_, stored_->lines, document_);
  } else {
    // Structure that is merely guessed at, such as a digest in plain text, is not looked for when
    // the message is sent on, because there its lines are passed along as they are.
    finds_implicit_ = ShowsMime() && purpose_ != ReadPurpose::kForwarding && purpose_ != ReadPurpose::kReposting &&
                      purpose_ != ReadPurpose::kForwardingUnchanged;
    finds_html_ = ShowsMime() && (IsReading() || IsQuoting() || purpose_ == ReadPurpose::kContents);
    const Place start = SavePosition();
    const std::size_t text_start = text_->Position();
    // A guess may turn out wrong when part of the text has already been added. The method that
    // notices sets a restart flag and returns false, and the callers unwind to here. The failed
    // guess is then switched off and the message read again from the start. A failure without a
    // restart ends the loop with is_read false.
    while (!(is_read = ReadOnce()) || Restarts()) {
      if (is_aborted_ || !Restarts()) break;
      if (std::exchange(restarts_implicit_, false)) finds_implicit_ = false;
      if (std::exchange(restarts_html_, false)) finds_html_ = false;
      text_->DropFrom(text_start);
      RestorePosition(start);
      // What the failed pass collected outside the saved position has to be cleared by hand, or
      // the next pass would add to it. was_accepted_ is left alone, so that the document is not
      // asked a second time.
      signed_parts_.clear();
      people_.clear();
      is_mime_ = is_incomplete_ = false;
      all_rich_ = all_quoted_printable_ = true;
    }
    if (is_read) Finish();
  }
  text_->EndFilling();
  return is_read || is_aborted_;
}

// One pass over the message: skip to its range, read the header, let the document accept or refuse
// it, then treat the body according to the purpose.
bool MimeMessage::ReadOnce() {
  while (stored_ && state_.line_number < stored_->range.begin && !state_.at_end)
    if (!NextLine()) return false;
  // Saved ahead of the header, since the forwarding purposes return to this place to copy the
  // header along with the body.
  const Place start = SavePosition();
  PartHeader part;
  if (!ReadHeaderBlock(part)) return false;
  top_lines_ = header_lines_;
  // The exchange makes this a single event even if Read() restarts: the document receives the
  // header lines and gives its answer in the first pass.
  if (document_ && !std::exchange(was_accepted_, true)) {
    document_->SetHeaderLines(top_lines_);
    const MimeDocument::Answer answer = document_->FillHeaderSummary(header_);
    is_fragment_ = answer == MimeDocument::Answer::kIncomplete;
    if (answer == MimeDocument::Answer::kRefused) {
      is_aborted_ = true;
      return false;
    }
  }
  state_.awaits_digest = finds_implicit_ && stored_ && part.IsType("text", "plain");

  switch (purpose_) {
    // Goes back to the header, skips the lines added by fetching and takes the rest raw. stored_
    // can be used without a test, as the constructor for PartData sets no purpose but kEditing or
    // kQuoting.
    case ReadPurpose::kForwarding:
    case ReadPurpose::kReposting:
    case ReadPurpose::kForwardingUnchanged: {
      const bool forward_whole = purpose_ == ReadPurpose::kForwarding;
      text_->SetMime(is_mime_ || forward_whole);
      RestorePosition(start);
      for (std::size_t lines = CountFetchLines(top_lines_); lines > 0; --lines)
        if (!NextLine()) return false;
      return Repost(*text_, forward_whole, stored_->is_mail, &header_);
    }
    // Cancelling needs no more than the header, which has been read by now.
    case ReadPurpose::kCancelling:
      return true;
    default:
      text_->SetMime(is_mime_);
      return stored_ && stored_->shown ? CopyDisplay(*text_, *stored_->shown) : ReadBody(*text_, part);
  }
}

// Settles what can be known only at the end: where the signature begins, whether the document
// should use wide lines, and whether to warn that something could not be read.
void MimeMessage::Finish() {
  CountLine(0, true);
  std::optional<std::size_t> signature = state_.signature;
  const std::size_t noted = stored_ ? std::size_t(std::max(stored_->signature_lines, 0)) : 0;
  // A signature found while reading comes first. Otherwise the noted number of lines is counted
  // back from the end: with 10 positions in last_lines and 4 noted, entry 6 is taken, the fourth
  // from the last. A number larger than the list is ignored.
  if (!signature && noted > 0 && noted <= state_.last_lines.size())
    signature = state_.last_lines[state_.last_lines.size() - noted];
  if (IsQuoting() && signature) text_->DropFrom(*signature);

  if (document_) {
    Mailboxes people;
    MergeRecipients(people, people_, {});
    // The recipients of a message that was not read completely are not handed over.
    if (!is_incomplete_) document_->TakeBuildLists(people);
    document_->SetSignature(signature);
    const bool has_lines = state_.long_rows + state_.long_lines + state_.other_lines > 0;
    // Wide lines need at least one counted line, and then either rich text throughout or
    // quoted-printable throughout with more long rows than long lines. For the latter, 12 rows
    // against 5 lines is enough, 5 against 5 is not.
    if (has_lines && (all_rich_ || (all_quoted_printable_ && state_.long_rows > state_.long_lines)))
      document_->UseWideLines();
    if (IsReading() && document_->OffersBodyRequest() && !document_->HasBody()) parts_->AddBodyMissing(*text_);
  }
  if (is_incomplete_ && purpose_ != ReadPurpose::kContents && (!document_ || document_->HasBody()))
    Warn(text::kReadingMimeTitle, {LoadString(text::kMessageInvalid)});
}

// Looks for the note of a removed attachment before the body is read as its header says. A plain
// text without file name or charset is left out of this, as is a multipart.
bool MimeMessage::ReadBody(DisplayText& text, PartHeader& part) {
  const bool is_plain_text = part.IsType("text", "plain") && !EqualsNoCase(part.disposition, "attachment") &&
                             !FindParameter(part.disposition_parameters, "filename") &&
                             !FindParameter(part.type_parameters, "name") &&
                             !FindParameter(part.type_parameters, "charset");
  if (document_ && document_->IsNewsReader() && stored_ && is_mime_ && !part.IsType("multipart") && !is_plain_text) {
    // The attachment may have been removed, which left a note under the old header.
    const Place place = SavePosition();
    if (!NextLine()) return false;
    const std::size_t first_line = part.first_line;
    // The line has to reach past the colon, so "Content-Description:" with its 20 characters
    // matches and "Content-Desc" does not. On a match the old type and encoding no longer apply,
    // and the rest is read as text. Otherwise the position goes back, so that the line is read as
    // part of the body.
    if (line_.size() > kRemovedNote.find(':') && kRemovedNote.starts_with(line_)) {
      part = PartHeader(PartHeader::kText, first_line);
      part.decoder = &identity_;
    } else {
      RestorePosition(place);
    }
  }
  return ReadPart(text, part);
}

// Both limits, depth and number of parts, report through here, so a message that exceeds them
// repeatedly shows one warning.
void MimeMessage::WarnOfLimits() {
  if (purpose_ != ReadPurpose::kContents && !std::exchange(warned_limits_, true))
    Warn(text::kReadingMimeTitle, {LoadString(text::kMessageTooComplex)});
}

// Every part goes through here, which makes it the place to limit the recursion. At kDeepest a
// container is no longer entered but becomes an attachment, while leaf types are still read as
// usual.
bool MimeMessage::ReadPart(DisplayText& text, PartHeader& part, const PartHeader* parent, bool is_forwarded) {
  if (depth_ >= kDeepest && !IsLeaf(part)) {
    WarnOfLimits();
    return ReadAttachment(text, part, LoadString(text::kPartNotDisplayed), PartDisposition(part));
  }
  const Deeper deeper(depth_);
  // depth_ is 1 for the outermost part, as it was just counted. A re-sent message is shown as one
  // enclosed in another, though its header has been read already. The call further in has depth 2
  // and `is_forwarded` false, so this branch is not taken again for the same header.
  if ((depth_ == 1 || is_forwarded) && header_.has_resent_recipients && stored_ && ShowsMime())
    return ReadEnclosedMessage(text, part, parent, {.is_mail = stored_->is_mail}, true);
  return DispatchPart(text, part, parent);
}

// The order matters. A multipart comes before the test of the encoding because ReadMultipart
// judges that itself. An unknown encoding comes before the types because their readers could not
// decode the content.
bool MimeMessage::DispatchPart(DisplayText& text, PartHeader& part, const PartHeader* parent) {
  const PartDisposition disposition(part);
  if (part.IsType("multipart")) return ReadMultipart(text, part);
  if (part.encoding == Encoding::kOther) return ReadUnknownEncoding(text, part, disposition);
  if (part.IsType("text")) return ReadTextPart(text, part, parent, disposition);
  if (part.IsType("application")) return ReadApplicationPart(text, part, parent, disposition);
  if (part.IsType("message")) return ReadMessagePart(text, part, parent);
  return ReadAttachment(text, part, {}, disposition);
}

// Reads up to the first delimiter, then the children, then the lines behind the closing delimiter.
// If no usable delimiter turns up, it starts over and treats the whole as plain text or, when
// encoded, as an attachment.
bool MimeMessage::ReadMultipart(DisplayText& text, PartHeader& part) {
  const Place start = SavePosition();
  const std::string boundary = part.TypeParameter("boundary");
  if (!boundary.empty()) {
    const std::size_t open = state_.boundaries.size();
    OpenBoundary(boundary);
    if (!SkipLines()) return false;
    if (!is_closing_ && outer_boundaries_ == 0) {
      const std::string protocol = part.TypeParameter("protocol");
      const auto view = parts_->MakeMultipart(text, {part.subtype, protocol, part.description, part.id});
      const std::optional<std::size_t> signature = state_.signature;
      if (EqualsNoCase(part.subtype, "encrypted") && EqualsNoCase(protocol, "application/pgp-encrypted"))
        part.is_encrypted = true;
      if (!ReadChildren(text, part, *view)) return false;
      const std::optional<std::size_t> shown_signature = view->Finish();
      // Of several alternatives one is shown, so the signature must be that of the shown one. If
      // the view has none to report, the one from before this multipart is used again.
      if (EqualsNoCase(part.subtype, "alternative")) state_.signature = shown_signature ? shown_signature : signature;
      state_.boundaries.resize(std::min(open, state_.boundaries.size()));
      // outer_boundaries_ tells how many levels further out the delimiter belongs that ended the
      // part. Each multipart takes off one for itself: with 2, this one and its parent both end,
      // and the multipart around them goes on with its next child. With 0 the delimiter was our
      // own, and the lines behind it are skipped.
      if (outer_boundaries_ == 0) return SkipLines();
      --outer_boundaries_;
      return true;
    }
  }
  RestorePosition(start);
  // Some mailers name an encoding that only the parts within have. Here the whole is encoded.
  if (!part.IsUnencoded())
    return part.encoding == Encoding::kOther ? ReadUnknownEncoding(text, part, PartDisposition(part))
                                             : ReadAttachment(text, part, {}, PartDisposition(part));
  // Without its boundary it is a text like any other, and nothing of it is lost.
  part.type = "text";
  part.subtype = "plain";
  part.type_parameters.clear();
  return ReadTextPart(text, part, nullptr, {});
}

// For a PGP signed multipart, a capturing block is registered before the first child, with the
// line where it starts.
bool MimeMessage::ReadChildren(DisplayText& text, PartHeader& part, MultipartView& view) {
  const bool is_signed =
      EqualsNoCase(part.subtype, "signed") && EqualsNoCase(part.TypeParameter("protocol"), "application/pgp-signature");
  PgpView* frame = nullptr;
  if (is_signed) {
    auto block = std::make_shared<PgpBlock>();
    block->kind = PgpBlock::kCapture;
    signed_parts_.push_back({block, state_.line_number});
    if (IsReading()) frame = parts_->AddPgpBlock(text, block, state_.enclosure_depth, false);
  }
  for (bool is_first = true; !is_closing_ && outer_boundaries_ == 0; is_first = false) {
    if (!ReadChild(text, part, view) || Restarts()) return false;
    // The signature covers the first child. The block must leave the list before the second child,
    // the signature itself, is read. The frame holds on to the block through its shared pointer.
    if (is_signed && is_first) signed_parts_.pop_back();
  }
  if (frame) frame->Finish();
  return true;
}

// All that is left of the message, as one part.
bool MimeMessage::ReadRest(DisplayText& text) {
  WarnOfLimits();
  state_.is_rest = true;
  PartHeader rest(PartHeader::kText, state_.line_number);
  rest.decoder = &identity_;
  return ReadAttachment(text, rest, LoadString(text::kPartNotDisplayed), PartDisposition(rest));
}

bool MimeMessage::ReadChild(DisplayText& text, const PartHeader& part, MultipartView& view) {
  // The count runs over the whole message, not over one multipart. Part number kMostParts is still
  // read normally, and the next one takes in all that remains.
  if (++state_.parts > kMostParts) return ReadRest(text);
  PartHeader child;
  // Within a digest a part without a type is a message, elsewhere a text.
  if (!ReadHeaderBlock(child, EqualsNoCase(part.subtype, "digest") ? PartHeader::kMessage : PartHeader::kText))
    return false;
  if (child.IsType("message", "external-body") && child.description.empty())
    child.description = LoadString(text::kAccessType) + child.TypeParameter("access-type");

  // The view decides where the child goes: null means it is not wanted and is skipped, the same
  // text means it continues there, and another text is filled separately.
  DisplayText* place = view.AddChild(child.type, child.subtype, child.description, child.id);
  if (!place) return SkipLines();
  if (place == &text) {
    if (!ReadPart(text, child, &part)) return false;
    view.EndChild(child.loses_html, {});
    return true;
  }
  // A text of its own, with a signature of its own.
  const std::optional<std::size_t> signature = std::exchange(state_.signature, std::nullopt);
  // Cleared on entering the separate text and again on leaving it, so that nothing noted about one
  // text is applied to the other.
  state_.text = nullptr;
  if (!ReadPart(*place, child, &part)) return false;
  view.EndChild(child.loses_html, state_.signature);
  state_.signature = signature;
  state_.text = nullptr;
  return true;
}

// Enclosed messages and external bodies have readers of their own. A fragment is shown as plain
// text. Other subtypes, such as "delivery-status", are attachments, except in a report, where they
// go to the text reader marked as attachments.
bool MimeMessage::ReadMessagePart(DisplayText& text, PartHeader& part, const PartHeader* parent) {
  if (EqualsNoCase(part.subtype, "rfc822") || EqualsNoCase(part.subtype, "rfc822-headers") ||
      EqualsNoCase(part.subtype, "news"))
    return ReadRfc822(text, part, parent);
  if (EqualsNoCase(part.subtype, "external-body")) return ReadExternalBody(text, part);
  PartDisposition disposition(part);
  if (EqualsNoCase(part.subtype, "partial")) {
    if (!part.IsUnencoded()) return ReadUnreadable(text, part);
    part.type = "text";
    part.subtype = "plain";
    part.type_parameters.clear();
    return ReadTextPart(text, part, parent, disposition);
  }
  if (!IsReport(parent)) return ReadAttachment(text, part, {}, disposition);
  disposition.code = PartDisposition::kAttachment;
  return ReadTextPart(text, part, parent, disposition);
}

bool MimeMessage::ReadUnreadable(DisplayText& text, PartHeader& part) {
  // Makes Finish() warn and keeps the recipients from being handed to the document.
  is_incomplete_ = true;
  return ReadAttachment(text, part, {}, PartDisposition(part));
}

bool MimeMessage::ReadRfc822(DisplayText& text, PartHeader& part, const PartHeader* parent) {
  const Enclosure enclosure{.is_mail = !EqualsNoCase(part.subtype, "news"),
                            .in_digest = parent && parent->IsType("multipart", "digest"),
                            .headers_only = EqualsNoCase(part.subtype, "rfc822-headers"),
                            .in_report = IsReport(parent)};
  // The header and parts of an enclosed message are searched for in the raw lines, so an encoded
  // one cannot be entered. A header alone is let through.
  if (!enclosure.headers_only && !part.IsUnencoded()) return ReadUnreadable(text, part);
  // No header is passed on, which is allowed because Repost() looks at it only if `forward_whole`
  // is false.
  if (purpose_ == ReadPurpose::kEditing && !enclosure.headers_only && !enclosure.in_digest && !enclosure.in_report)
    return Repost(text, true, enclosure.is_mail, nullptr);
  return ReadEnclosedMessage(text, part, parent, enclosure);
}

// With `has_header`, the header is that of a re-sent message. The re-sender's lines are removed, which leaves the
// original message.
bool MimeMessage::ReadEnclosedMessage(DisplayText& text, const PartHeader& part, const PartHeader* parent,
                                      Enclosure enclosure, bool has_header) {
  ++state_.enclosure_depth;
  const Busy busy(document_);
  PartHeader inner;
  bool is_forwarded = false;
  if (has_header) {
    Lines lines;
    // Copies every field but those of the re-sender and parses the result as a new header, so that
    // type and encoding for the body come from the same lines as before.
    for (HeaderLines header(header_lines_); header.Next();)
      if (!StartsWithNoCase(header.name(), "Resent-")) header.CopyField(lines);
    header_lines_ = std::move(lines);
    ParseHeaderLines(inner, PartHeader::kText, part.first_line);
  } else {
    if (!ReadHeaderBlock(inner)) return false;
    is_forwarded = header_.has_resent_recipients && part.IsType("message", "rfc822") && !enclosure.in_digest &&
                   !enclosure.in_report && stored_;
  }
  // Kept apart because `inner` may be replaced by `part` below, which would lose the line where
  // the enclosed header began.
  const std::size_t first_line = inner.first_line;

  HeaderView* view = nullptr;
  if (IsReading() || purpose_ == ReadPurpose::kContents) {
    BeginLine(text);
    view = parts_->AddHeader(text, DescribeHeader(parent, enclosure, has_header, is_forwarded));
  }
  if (enclosure.headers_only || (IsReading() && header_.is_suspect) ||
      (enclosure.in_digest && (data_ || IsQuoting()))) {
    BeginLine(text);
    text.AddHeaderLines(header_lines_, !IsQuoting());
  }
  if (enclosure.headers_only) {
    // What follows the header lines just added is read as text, with the encoding of the part
    // itself.
    inner = part;
    inner.type = "text";
    inner.subtype = "plain";
  }
  if (!ReadPart(text, inner, nullptr, is_forwarded)) return false;

  if (view) {
    BeginLine(text);
    view->Finish({first_line, state_.line_number - (state_.at_end ? 0 : 1)});
  }
  --state_.enclosure_depth;
  return true;
}

HeaderInfo MimeMessage::DescribeHeader(const PartHeader* parent, const Enclosure& enclosure, bool has_header,
                                       bool is_forwarded) {
  HeaderInfo info{.is_mail = enclosure.is_mail, .in_digest = enclosure.in_digest, .subject = header_.subject};
  info.kind = enclosure.headers_only       ? HeaderInfo::kHeadersOnly
              : has_header || is_forwarded ? HeaderInfo::kSentOn
                                           : HeaderInfo::kEnclosed;
  // in_report is true only if there is a parent, so no test is needed.
  if (enclosure.in_report) info.report_type = parent->TypeParameter("report-type");
  const bool about_delivery = EqualsNoCase(info.report_type, "delivery-status");
  info.is_disposition_report = EqualsNoCase(info.report_type, "disposition-notification");
  info.about_own_message = about_delivery && MatchOwnMessageId(header_.message_id);

  if (enclosure.headers_only)
    info.caption = LoadString(about_delivery               ? text::kReturnedHeader
                              : info.is_disposition_report ? text::kOriginalHeader
                                                           : text::kMessageHeaderCaption);
  else if (about_delivery)
    info.caption = LoadString(text::kReturnedMessage);
  else if (info.is_disposition_report)
    info.caption = LoadString(text::kOriginalMessage);
  else if (!enclosure.in_digest)
    info.caption = LoadString(is_forwarded        ? text::kForwardedMessage
                              : enclosure.is_mail ? text::kEnclosedMessage
                                                  : text::kEnclosedArticle);

  // For a message sent on, date and sender are those of whoever re-sent it. The author appears
  // when the header is described again without the Resent- lines.
  const Correspondence& who = is_forwarded ? header_.resent : header_;
  if (who.date.IsSet()) info.date = who.date.FormatRfc822(who.date_zone);
  if (!who.from.empty() && !EqualsNoCase(info.report_type, "x-article-disposition"))
    info.sender = NameAndAddress(who.from.front());
  info.level = state_.enclosure_depth;
  info.lines = header_lines_;
  // Points to the reader's own header, which is filled anew as soon as a header further in is
  // read.
  info.header = &header_;
  return info;
}

// A digest after RFC 1153: messages between lines of hyphens. The current line is the first of them.
bool MimeMessage::ReadDigestText(DisplayText& text) {
  PartHeader digest(PartHeader::kText, state_.line_number);
  // There is no real header for this multipart. The one made up here is passed as the parent, by
  // which ReadRfc822 recognizes that the messages are in a digest.
  digest.type = "multipart";
  digest.subtype = "digest";
  digest.decoder = &identity_;
  OpenBoundary(kDigestBoundary);
  const auto view = parts_->MakeMultipart(text, {.subtype = digest.subtype});
  int count = 0;
  while (!state_.at_end) {
    const std::optional<DigestHeader> header = FindDigestHeader();
    if (is_aborted_) return false;
    if (!header) break;
    if (header->behind) RestorePosition(*header->behind);
    if (++state_.parts > kMostParts) {
      if (!ReadRest(text)) return false;
      break;
    }
    PartHeader child(PartHeader::kMessage, state_.line_number);
    child.decoder = &identity_;
    // Without a header of its own to read, the child keeps the message type it was created with.
    if (header->after_blank && !ReadHeaderBlock(child, PartHeader::kMessage)) return false;
    DisplayText* place = view->AddChild(child.type, child.subtype, {}, {});
    if (!(place ? ReadPart(*place, child, &digest) : SkipLines()) || Restarts()) return false;
    ++count;
  }
  view->Finish();
  state_.boundaries.pop_back();
  // It takes two messages to make a digest. With fewer, the guess was wrong, and the false result
  // leads Read() to start again without looking for implicit structure.
  if (count > 1) return true;
  restarts_implicit_ = true;  // just a line of hyphens
  return false;
}

bool MimeMessage::ReadExternalBody(DisplayText& text, PartHeader& part) {
  if (!part.IsUnencoded()) return ReadUnreadable(text, part);
  PartHeader inner;
  if (!ReadHeaderBlock(inner)) return false;
  ExternalBodyInfo info{.description = inner.description,
                        .content_id = inner.id,
                        .parameters = part.type_parameters,
                        .header_lines = header_lines_,
                        .level = state_.enclosure_depth};
  while (true) {
    if (!NextLine()) return false;
    if (EndsPart()) break;
    info.body_lines.emplace_back(line_);
  }
  constexpr std::string_view kNames[] = {"", "ftp", "tftp", "anon-ftp", "local-file", "mail-server", "url"};
  const std::string access = part.TypeParameter("access-type");
  // The index is the value of Access, so the names must stay in the order of that enumeration:
  // "anon-ftp" gives 3. The search starts at 1 because the empty name stands for no match, and an
  // unlisted type leaves info.access as it was.
  for (int i = 1; i < int(std::size(kNames)); ++i)
    if (EqualsNoCase(access, kNames[i])) info.access = ExternalBodyInfo::Access(i);
  info.is_disabled = data_ || purpose_ == ReadPurpose::kEditing;
  BeginLine(text);
  // A text that cannot hold views gets a line of summary instead, unless the view is disabled,
  // which is added in any case.
  if (text.TakesViews() || info.is_disabled)
    parts_->AddExternalBody(text, info);
  else
    AddSummary(text, FormatRes(text::kMimePartSummary, part.type, part.subtype));
  return true;
}

// The rest of the message, unchanged, as one part view.
bool MimeMessage::Repost(DisplayText& text, bool forward_whole, bool is_mail, const MessageHeader* header) {
  PartHeader whole;
  whole.decoder = &identity_;
  // Cleared first, so that the value passed on below speaks of these lines and not of earlier
  // ones.
  saw_eight_bit_ = false;
  const std::shared_ptr<PartData> data = ReadRawPart(whole, true);
  if (!data) return false;
  BeginLine(text);
  if (forward_whole) {
    parts_->AddForwarded(text, {data, is_mail, saw_eight_bit_, header});
    return true;
  }
  AttachmentInfo info{.type = "message", .subtype = is_mail ? "rfc822" : "news", .data = data};
  // From here on `header` is used without a test. A caller that passes `forward_whole` as false
  // must supply it.
  if (purpose_ == ReadPurpose::kForwardingUnchanged)
    info.caption = FormatRes(text::kForwardedUnchanged, NameAndAddress(header->Author()));
  else if (header->IsDeliveryReport())
    info.caption = LoadString(text::kRepostedDeliveryReport);
  else if (header->IsDispositionReport())
    info.caption = LoadString(text::kRepostedReadReceipt);
  else
    info.caption = LoadString(text::kRepostedPartMessage) + ": \"" + header->subject + "\"";
  parts_->AddAttachment(text, info);
  return true;
}

// Fills the text from a message that is already on display instead of parsing it again.
// Attachments and external bodies are reduced to a line of summary, and empty texts are passed
// over without starting a new line.
bool MimeMessage::CopyDisplay(DisplayText& text, ShownMessage& shown) {
  using Part = ShownMessage::Part;
  while (const std::optional<Part> part = shown.NextPart()) {
    if (part->kind == Part::kAttachment) {
      AddSummary(text,
                 part->summary.empty() ? FormatRes(text::kMimePartSummary, part->type, part->subtype) : part->summary);
    } else if (part->kind == Part::kExternalBody) {
      AddSummary(text, FormatRes(text::kMimePartSummary, "message", "external-body"));
    } else if (!part->text.empty()) {
      BeginLine(text);
      AddTextRun(text, part->text);
    }
  }
  return true;
}

}  // namespace message
