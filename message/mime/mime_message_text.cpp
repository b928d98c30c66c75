// Texts: plain ones with all that may stand in them, enriched ones and HTML.
#include <map>
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "message/body/boundary.h"
#include "message/header/encoded_words.h"
#include "message/html/html_reader.h"
#include "message/mime/enriched_text.h"
#include "message/mime/flowed_text.h"
#include "message/mime/mime_message.h"
#include "message/mime/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

// How many line beginnings state_.last_lines remembers; older ones are dropped.
constexpr std::size_t kTrackedLines = 4;
// The blank at the end is part of it, so a line of two dashes alone opens no signature.
constexpr std::string_view kSignatureLine = "-- ";
constexpr std::size_t kMostlyHtml = 95;  // per cent of a text that make it HTML

// Jumps from one < to the next, so the wanted text has to begin with that character. Returns npos
// if there is none.
std::size_t FindNoCase(std::string_view text, std::string_view wanted) {
  for (std::size_t at = 0; (at = text.find('<', at)) != std::string_view::npos; ++at)
    if (StartsWithNoCase(text.substr(at), wanted)) return at;
  return std::string_view::npos;
}

// Much mail is in UTF-8 without saying so. Texts in other character sets are hardly ever valid in it.
bool IsUnlabelledUtf8(std::string_view text, int charset) {
  // Pure ASCII is ruled out first, since it would be valid UTF-8 without telling anything. The
  // trial uses a converter of its own and so leaves the state of the one that converts the message
  // alone.
  return (charset == CharsetConverter::kUsAscii || charset == CharsetConverter::kUnlabelled) && HasEightBit(text) &&
         CharsetConverter().Convert(text, "utf-8").clean;
}

}  // namespace

// Reads one plain text. Lines that look like those of a file are held back until it is complete; a PGP block may prove
// to be none. In both cases reading goes back to where it began, and its lines are shown as they are.
//
// Quoted-printable lines are decoded as soon as they are read, since servers encode texts that hold such files, too.
class MimeMessage::PlainText {
 public:
  // Chooses which searches run, by what the part says of itself; an empty optional means that a
  // search is off. Files are looked for in unencoded and quoted-printable text, PGP blocks in
  // unencoded text alone.
  PlainText(MimeMessage& message, DisplayText& text, PartHeader& part, bool finds_implicit)
      : message_(message), text_(text), part_(part), finds_implicit_(finds_implicit), start_(text.Position()) {
    const bool is_unencoded = part.decoder == &message.identity_;
    decodes_lines_ = part.decoder == &message.quoted_printable_;
    if (message.ShowsMime()) {
      if ((is_unencoded || decodes_lines_) && !part.is_encrypted) files_.emplace(message.subject_);
      if (is_unencoded && (message.IsReading() || message.IsQuoting())) pgp_.emplace();
      // Without delsp=yes a flowed text is shown line by line like any other.
      if (EqualsNoCase(part.TypeParameter("format"), "flowed") && EqualsNoCase(part.TypeParameter("delsp"), "yes"))
        flowed_.emplace();
    }
    // A part that declares its type or encoding is taken at its word, and HTML in it stays text.
    finds_html_ = message.finds_html_ && !part.has_type && !part.has_encoding;
  }

  // Returns false if reading stopped, and also if the text must be read again without looking for
  // HTML; restarts_html_ tells the second case.
  bool Read();

 private:
  // What becomes of the current line: it goes on to the next stage, it is used up, or the position
  // has moved back and the line now current has to pass through the loop without another being
  // read.
  enum Step { kGoOn, kReadNext, kReadAgain };
  // What GoBack needs to undo a PGP block. The tracker keeps it as a std::any and returns it when
  // the block proves to be none.
  struct BlockStart {
    Place place;
    std::size_t position;
    std::size_t html_size, html_length;
  };

  bool NextLine();
  Step TakeFileLine();
  Step TakePgpLine();
  void GoBack(const std::any& start);
  void ShowLine();
  void HoldBackWord();
  void FinishLine();
  void ShowRun(std::string_view run);
  void ShowHtml();
  std::size_t LineNumber() const { return message_.state_.line_number; }

  MimeMessage& message_;
  DisplayText& text_;
  PartHeader& part_;
  bool finds_implicit_;
  // Where this text begins in the display, which may already hold other parts.
  std::size_t start_;
  std::string decoded_;

  bool at_boundary_ = false;
  bool decodes_lines_;
  std::string line_;           // the current one, decoded
  bool ends_line_ = true;      // A line end follows it.
  std::size_t raw_lines_ = 1;  // that it was put together from
  std::optional<FlowedText> flowed_;
  std::string word_;  // held back

  std::optional<AttachmentDecoder> files_;
  std::optional<Place> hidden_;    // the first line that may belong to a file
  std::size_t hidden_begin_ = 0;   // the number of lines before it
  std::size_t offered_ = 0;        // lines up to this one are text
  std::vector<std::string> held_;  // hidden lines, where a PGP block wants them too

  std::optional<PgpBlockTracker> pgp_;
  // Holds a null view, or none, for blocks met while not reading, so a view must be tested before
  // use.
  std::map<PgpBlock*, PgpView*> views_;

  bool finds_html_;
  bool in_html_ = false;
  std::string html_;
  // Valid while in_html_ is set, and until ShowHtml has replaced the source.
  std::size_t html_start_ = 0;
  std::size_t html_size_ = 0, html_length_ = 0;  // shown as HTML: of the source, and in the text
};

// Joins quoted-printable lines at their soft breaks, so the later stages see whole decoded lines.
// The test for a boundary comes before decoding, since a boundary is recognised by the raw line.
bool MimeMessage::PlainText::NextLine() {
  if (!message_.NextLine()) return false;
  at_boundary_ = message_.EndsPart();
  if (!decodes_lines_ || at_boundary_) return true;
  line_.clear();
  raw_lines_ = 1;
  while (!(ends_line_ = part_.decoder->Decode(message_.line_, line_))) {
    // A soft break may be the last thing before a boundary. The position is then put back, so that
    // the boundary comes again as the next line, and ends_line_ stays false because the text has
    // no line end there.
    const Place place = message_.SavePosition();
    if (!message_.NextLine()) return false;
    if (message_.state_.at_end || message_.FindBoundary(message_.line_)) {
      message_.RestorePosition(place);
      break;
    }
    ++raw_lines_;
  }
  // From here on the current line is a view into line_, which must not change until the line has
  // been dealt with.
  message_.line_ = line_;
  return true;
}

// Takes a line through the stages in a fixed order: files, the boundary, implicit parts, PGP
// blocks, and at last the display. A stage that takes the line keeps it from those behind it.
bool MimeMessage::PlainText::Read() {
  for (bool again = false;;) {
    // After going back, the line restored with the position is the one to deal with; reading
    // another would skip it.
    if (std::exchange(again, false)) {
      at_boundary_ = !decodes_lines_ && message_.EndsPart();
      ends_line_ = true;
    } else if (!NextLine()) {
      return false;
    }
    // Lines up to offered_ have already proved to be no file. Offering them again would find the
    // same false beginning and go back without end. A boundary is passed on in any case, so that a
    // file still open is closed.
    if (files_ && (at_boundary_ || LineNumber() > offered_)) {
      const Step step = TakeFileLine();
      // A boundary must go on to the code below even if the file stage took it, or the text would
      // never end.
      if ((again = step == kReadAgain) || (step == kReadNext && !at_boundary_)) continue;
    }
    if (at_boundary_) {
      // A block still open at the end was none. Reading goes back to its beginning and comes here
      // again, until no start is returned.
      const std::any start = pgp_ ? pgp_->CloseAll() : std::any();
      if (!start.has_value()) break;
      GoBack(start);
      again = true;
      continue;
    }
    // Separator lines inside a PGP block belong to the block. Leaving the loop normally finishes
    // the text so far; ReadTextPart then reads the enclosed message and calls for the rest.
    if (finds_implicit_ && (!pgp_ || pgp_->IsEmpty()) && message_.OpensImplicitPart()) {
      message_.found_implicit_ = true;
      break;
    }
    // Outside a block a line must begin with a dash to concern the tracker; inside one it gets
    // them all.
    if (pgp_ && (message_.line_.starts_with('-') || !pgp_->IsEmpty())) {
      const Step step = TakePgpLine();
      if ((again = step == kReadAgain) || step == kReadNext) continue;
    }
    ShowLine();
  }
  // The last line end has to pass through the converter before that is flushed. Clearing the flag
  // keeps FinishText from adding it a second time.
  if (flowed_ && std::exchange(message_.state_.line_end_owed, false)) {
    message_.FeedMd5(part_, "\r\n");
    message_.AddTextRun(text_, flowed_->Convert("\r\n"));
  }
  FinishLine();
  message_.FinishText(text_, part_);
  // The characters shown that did not come from HTML, before and behind it.
  const std::size_t plain = text_.Position() - start_ - html_length_;
  // ShowRun could judge by the text before the HTML alone; now what came behind it counts too.
  // With 131 characters of HTML and 4 others, 13100 is above 95 * 135 = 12825 and the HTML stays.
  // With 20 others, 95 * 151 = 14345 is more, and the text is read again with its source shown.
  if (html_size_ > 0 && (html_size_ < 10 || html_size_ * 100 < kMostlyHtml * (html_size_ + plain))) {
    message_.restarts_html_ = true;
    return false;
  }
  return true;
}

// Offers the line to the decoder for files. Possible file lines stay hidden until the file is
// complete and added, or broken off, when reading returns to the first of them.
MimeMessage::PlainText::Step MimeMessage::PlainText::TakeFileLine() {
  std::string_view line = message_.line_;
  const bool in_block = pgp_ && !pgp_->IsEmpty();
  // In a signed block lines may carry a dash escape, which is not part of the file's data.
  if (in_block && !at_boundary_) line.remove_prefix(pgp_->Look(line, LineNumber()).escape);

  AttachmentDecoder::Line kind = at_boundary_ ? files_->End() : files_->TakeLine(line);
  if (kind == AttachmentDecoder::kEnded) {
    // The decoder notices the end with the line after the file, so that line is not counted. At
    // the end of the message there is no such line.
    const std::size_t end = LineNumber() - (message_.state_.at_end ? 0 : 1);
    const LineRange lines{hidden_ ? hidden_begin_ : end, end};
    // The hidden lines never reached the PGP block, but what was signed includes them.
    for (const std::string& held : held_) pgp_->WriteLine(held);
    FinishLine();
    message_.AddEncodedFile(text_, files_->TakeFile(), lines);
    hidden_.reset();
    held_.clear();
    if (++message_.state_.parts > kMostParts) files_.reset();  // The others stay text.
    if (at_boundary_ || !files_) return kGoOn;
    // The line that showed the end of one file may be the beginning of another.
    kind = files_->TakeLine(line);
  }
  if (kind == AttachmentDecoder::kBrokenOff && hidden_) {
    // Remembers how far the decoder has looked, so that these lines now pass as text.
    offered_ = LineNumber() - (message_.state_.at_end ? 0 : 1);
    message_.RestorePosition(*hidden_);
    hidden_.reset();
    held_.clear();
    return kReadAgain;
  }
  if (kind != AttachmentDecoder::kHidden) return kGoOn;
  if (!hidden_) {
    hidden_ = message_.SavePosition();
    hidden_begin_ = LineNumber() - raw_lines_;
  }
  if (in_block) held_.emplace_back(message_.line_);
  return kReadNext;
}

// Undoes a block that proved to be none: its text is dropped, and position and HTML counts return
// to where it began.
void MimeMessage::PlainText::GoBack(const std::any& start) {
  const auto& begin = std::any_cast<const std::shared_ptr<BlockStart>&>(start);
  text_.DropFrom(begin->position);
  message_.RestorePosition(begin->place);
  html_size_ = begin->html_size;
  html_length_ = begin->html_length;
  // An HTML document that began behind that point has been dropped with the text.
  if (html_start_ > begin->position) in_html_ = false;
  if (!files_) return;
  // The old decoder has seen lines that now come again, so a new one starts. With offered_ one
  // below the current number, that very line is offered to it as well.
  files_.emplace(message_.subject_);
  hidden_.reset();
  held_.clear();
  offered_ = LineNumber() - 1;
}

// Translates the tracker's answer into a step, and keeps the views of the blocks in line with it.
MimeMessage::PlainText::Step MimeMessage::PlainText::TakePgpLine() {
  PgpBlock* const innermost = pgp_->Innermost();
  const PgpBlockTracker::Tracked tracked = pgp_->TrackLine(message_.line_, LineNumber());
  switch (tracked.answer) {
    case PgpBlockTracker::kNotABlock:
      // Without a start the line has nothing to do with a block. With one, an earlier beginning
      // was false and its lines have to be read again as text.
      if (!tracked.start.has_value()) return kGoOn;
      GoBack(tracked.start);
      return kReadAgain;
    case PgpBlockTracker::kText:
      // Removes the dash escape, so "- -dash" is shown as "-dash".
      message_.line_.remove_prefix(tracked.escape);
      return kGoOn;
    case PgpBlockTracker::kBegin:
      // Text held back belongs before the block, so it must be out before the position is noted.
      FinishLine();
      // Noted before BeginLine, so that going back also takes away the line end added there.
      tracked.begun->start =
          std::make_shared<BlockStart>(BlockStart{message_.SavePosition(), text_.Position(), html_size_, html_length_});
      message_.BeginLine(text_);
      if (message_.IsReading())
        views_[tracked.begun.get()] =
            message_.parts_->AddPgpBlock(text_, tracked.begun, message_.state_.enclosure_depth, part_.is_signature);
      return kReadNext;
    case PgpBlockTracker::kInBlock:
      message_.BeginLine(text_);
      return kReadNext;
    case PgpBlockTracker::kEnd:
      message_.BeginLine(text_);
      // The lookup adds a null entry if the block has no view; the erase below removes it again.
      if (PgpView* view = views_[innermost]) {
        if (innermost->kind == PgpBlock::kSigned) view->AddSignature();
        view->Finish();
      }
      // The map is keyed by the block's address, so its entry goes before the block is popped.
      views_.erase(innermost);
      pgp_->PopBlock();
      return kReadNext;
  }
  return kGoOn;
}

void MimeMessage::PlainText::ShowLine() {
  TransferDecoder* const decoder = part_.decoder;
  // Quoted-printable lines were decoded in NextLine. Decoding them twice would turn =3D41 first
  // into =41 and then into A, so for this call the part has no encoding.
  if (decodes_lines_) part_.decoder = &message_.identity_;
  message_.AddDecodedLine(text_, part_, decoded_);
  part_.decoder = decoder;
  // A line cut off by a soft break before a boundary owes no line end.
  if (decodes_lines_) message_.state_.line_end_owed = ends_line_;
  // Lines within a PGP block keep their breaks and are not joined.
  if (flowed_ && (!pgp_ || pgp_->IsEmpty())) decoded_ = flowed_->Convert(decoded_);
  if (!flowed_ && decoder == &message_.base64_) HoldBackWord();
  if (finds_html_)
    ShowRun(decoded_);
  else
    message_.AddTextRun(text_, decoded_);
}

// Base64 cuts a text anywhere, also within "https:". The last word of a line waits for the next one, since a link is
// only found in one piece.
void MimeMessage::PlainText::HoldBackWord() {
  constexpr std::size_t kLongestWord = 64;
  decoded_.insert(0, std::exchange(word_, {}));
  // Without any blank the search gives npos, and adding 1 makes that 0: the whole run is then one
  // word.
  const std::size_t begin = decoded_.find_last_of(" \t\r\n") + 1;
  // Longer words are shown at once, so what is held back stays short even in a text without
  // blanks.
  if (decoded_.size() - begin > kLongestWord) return;
  word_ = decoded_.substr(begin);
  decoded_.resize(begin);
}

// Shows what is held back of the last line, since something else than text follows.
void MimeMessage::PlainText::FinishLine() {
  // HoldBackWord works on texts that are not flowed, so one of the two sources is enough.
  const std::string rest = flowed_ ? flowed_->Flush() : std::exchange(word_, {});
  if (!rest.empty()) message_.AddTextRun(text_, rest);
}

// An HTML document within the text is collected while it is shown; it takes the place of its source when hardly
// anything else came before it.
void MimeMessage::PlainText::ShowRun(std::string_view run) {
  while (!run.empty()) {
    if (!in_html_) {
      const std::size_t begin = FindNoCase(run, "<html>");
      message_.AddTextRun(text_, run.substr(0, begin));
      if (begin == std::string_view::npos) return;
      run.remove_prefix(begin);
      in_html_ = true;
      html_.clear();
      // Noted after the text before the tag was added, so DropFrom removes the HTML source and
      // nothing else.
      html_start_ = text_.Position();
    }
    constexpr std::string_view kEnd = "</html>";
    const std::size_t end = FindNoCase(run, kEnd);
    const std::string_view html = run.substr(0, end == std::string_view::npos ? end : end + kEnd.size());
    message_.AddTextRun(text_, html);
    html_ += html;
    run.remove_prefix(html.size());
    // The document goes on in a later run, and in_html_ stays set for it.
    if (end == std::string_view::npos) return;
    in_html_ = false;
    // Text before this document, less what earlier HTML documents put there.
    const std::size_t before = html_start_ - start_ - html_length_;
    // The sum can't be zero, since html_ holds at least its opening tag. 131 characters behind 3
    // others give 97 per cent and are shown as HTML; 63 behind 51 give 55 and stay source.
    if (html_.size() * 100 / (html_.size() + before) >= kMostlyHtml) ShowHtml();
  }
}

// Replaces the source just shown by the rendered document, in a view of its own when reading and
// otherwise in the text itself.
void MimeMessage::PlainText::ShowHtml() {
  text_.DropFrom(html_start_);
  State& state = message_.state_;
  // A signature found within the source points at text that is gone.
  if (state.signature && *state.signature >= html_start_) state.signature.reset();
  state.pending_signature.reset();
  state.at_line_start = true;
  html_size_ += html_.size();

  const auto data = std::make_shared<PartData>();
  data->Append(html_);
  TextPartView* view = nullptr;
  if (message_.IsReading())
    view = message_.parts_->AddTextPart(text_,
                                        {.type = "text", .subtype = "html", .level = message_.state_.enclosure_depth});
  message_.ShowHtml(view ? view->text() : text_, part_, *data);
  if (view) view->Finish({.html = data, .charset = message_.charset_, .shown = html_.size(), .read = html_.size()});
  // Covers the view as well, so that it does not count as plain text later.
  html_length_ += text_.Position() - html_start_;
}

// Reads a text together with the messages that stand in it without MIME. The text stops where one
// begins, the message is read, and the loop takes up the text behind it.
bool MimeMessage::ReadTextPart(DisplayText& text, PartHeader& part, const PartHeader* parent,
                               const PartDisposition& disposition) {
  if (part.IsType("text", "rfc822-headers"))
    return ReadEnclosedMessage(text, part, parent,
                               {.headers_only = true, .in_report = parent && parent->IsType("multipart", "report")});
  while (true) {
    found_implicit_ = found_digest_ = false;
    if (!ReadTextBody(text, part, disposition) || Restarts()) return false;
    if (found_implicit_) {
      // This count already includes the separator that opened the message, so there must be fewer
      // once it has been closed.
      const std::size_t open = state_.boundaries.size();
      PartHeader enclosed(PartHeader::kText, state_.line_number);
      if (!ReadEnclosedMessage(text, enclosed, nullptr, {})) return false;
      if (state_.boundaries.size() >= open) restarts_implicit_ = true;  // the same line didn't come again
      if (Restarts()) return false;
    } else if (found_digest_) {
      if (!ReadDigestText(text)) return false;
      // The digest took up the rest of the message, so no text follows.
      if (state_.at_end) return true;
    } else {
      return true;
    }
  }
}

// Decides whether a text is shown directly or in a box. A direct one that turns out to have
// characters its set lacks is taken back and read again into a box.
bool MimeMessage::ReadTextBody(DisplayText& text, PartHeader& part, const PartDisposition& disposition) {
  if (disposition.code == PartDisposition::kAttachment && !IsReading())
    return ReadAttachment(text, part, {}, disposition);

  const bool may_box = is_mime_ && (IsReading() || purpose_ == ReadPurpose::kContents);
  charset_ = CharsetConverter::CharsetCode(part.TypeParameter("charset"), is_mime_ && ShowsMime()
                                                                              ? CharsetConverter::kUsAscii
                                                                              : CharsetConverter::kUnlabelled);
  // An unknown set can't be converted, so the bytes are treated as unlabelled and the box starts
  // closed.
  const bool is_unknown = charset_ == CharsetConverter::kUnknownSet;
  if (is_unknown) charset_ = CharsetConverter::kUnlabelled;
  if (may_box && (is_unknown || disposition.WantsBox()))
    return ReadBoxedText(
        text, part, disposition,
        {.is_closed = is_unknown || disposition.code == PartDisposition::kAttachment, .is_unsupported = is_unknown});

  const Place place = SavePosition();
  const std::size_t start = text.Position();
  BeginLine(text);
  if (!RenderText(text, part, disposition)) return false;
  // The counters run through the whole message, so the difference to the saved state belongs to
  // this text.
  const std::size_t missing = state_.missing - place.state.missing;
  if (missing == 0 || !may_box) return true;

  // The text may not be in its declared character set. The user is then shown that, and can save it unchanged.
  const std::size_t shown = std::max<std::size_t>(state_.shown - place.state.shown, 1);
  // Both the display and the position go back, or the text would be shown twice or lost. The
  // second reading no longer trusts the declared set.
  text.DropFrom(start);
  RestorePosition(place);
  charset_ = CharsetConverter::kUnlabelled;
  return ReadBoxedText(text, part, disposition, {.is_closed = missing * 100 / shown > 5, .is_unsupported = true});
}

// Shows the text in a view of its own and hands that the data for saving and for its summary.
// Without a view the text is rendered in place.
bool MimeMessage::ReadBoxedText(DisplayText& text, PartHeader& part, const PartDisposition& disposition, TextBox box) {
  BeginLine(text);
  TextPartView* view = parts_->AddTextPart(
      text, {part.type, part.subtype, part.description, disposition.file_name, box.is_closed, state_.enclosure_depth});
  if (!view) return RenderText(text, part, disposition);

  DisplayText& inner = view->text();
  const std::size_t start = inner.Position();
  const Place before = SavePosition();
  // Otherwise the result could carry the HTML of an earlier part.
  html_.reset();
  std::shared_ptr<PartData> bytes;
  // The undecorated bytes are collected in a reading of their own, after which the text is read
  // again for display. HTML needs none, since RenderHtml keeps its source.
  if (IsReading() && !EqualsNoCase(part.subtype, "html")) {
    if (!(bytes = ReadRawPart(part))) return false;
    RestorePosition(before);
  }
  if (!RenderText(inner, part, disposition)) return false;
  // A signature position within the box means nothing in the outer text, so the outer one is
  // restored.
  if (&inner != &text) state_.signature = before.state.signature;
  // Whatever follows is then treated as beginning a new line, whichever text it goes to.
  state_.text = nullptr;
  if (inner.Position() == start && depth_ == 1) {
    view->Remove();
    return true;
  }
  TextPartResult result{.html = html_,
                        .bytes = bytes,
                        .charset = charset_,
                        .charset_name = part.TypeParameter("charset"),
                        .shown = state_.shown - before.state.shown,
                        .read = state_.read - before.state.read};
  if (IsReading() && part.IsType("text") && (box.is_closed || EqualsNoCase(part.subtype, "html"))) {
    // The last line read is the boundary, which is not stored with the text, except at the end of
    // the message.
    result.lines = StoredLines({part.first_line, state_.line_number - (state_.at_end ? 0 : 1)});
    result.summary = FormatRes(text::kMimePartSummary, "text", part.subtype);
  }
  result.is_unsupported = box.is_unsupported;
  view->Finish(result);
  return true;
}

// Clears what an earlier or abandoned reading left in converter, decoder and digest, then chooses
// the renderer by subtype. Unknown subtypes are read as plain text.
bool MimeMessage::RenderText(DisplayText& text, PartHeader& part, const PartDisposition& disposition) {
  found_implicit_ = found_digest_ = false;
  converter_.Reset();
  part.decoder->Reset();
  if (!part.md5.empty()) md5_.Final();
  state_.in_signature = false;
  if (EqualsNoCase(part.subtype, "enriched") || EqualsNoCase(part.subtype, "richtext"))
    return RenderEnriched(text, part);
  if (EqualsNoCase(part.subtype, "html")) return RenderHtml(text, part);
  // PlainText is made anew for each reading, so a restart begins without held lines or open
  // blocks.
  return PlainText(*this, text, part, disposition.code == PartDisposition::kNone).Read();
}

// Decodes the current line, and notes where it will stand.
void MimeMessage::AddDecodedLine(DisplayText& text, PartHeader& part, std::string& decoded) {
  if (&text == text_) {
    if (state_.last_lines.size() == kTrackedLines) state_.last_lines.erase(state_.last_lines.begin());
    // An owed line end is written before this line and takes one position.
    state_.last_lines.push_back(text.Position() + (state_.line_end_owed ? 1 : 0));
  }
  decoded.clear();
  DecodeLine(part, decoded);
  FeedMd5(part, decoded);
}

// Cuts a run into lines and line ends, so that style and signature can be decided line by line.
// Runs may end anywhere, and what is undecided is kept in state_ for the next.
void MimeMessage::AddTextRun(DisplayText& text, std::string_view run) {
  if (std::exchange(state_.text, &text) != &text) state_.at_line_start = true;
  std::string joined;
  // The CR kept from the last run goes in front of this one, so that a CRLF cut in two is still
  // one line end. joined owns the characters that run then refers to.
  if (!run.empty() && std::exchange(state_.holds_return, false)) run = joined = '\r' + std::string(run);
  if (run.ends_with('\r')) {
    state_.holds_return = true;
    run.remove_suffix(1);
  }
  while (!run.empty()) {
    // Encoded text often ends its lines with LF alone.
    const bool is_line_end = run.starts_with("\r\n") || run.starts_with('\n');
    std::size_t size = run.starts_with('\n') ? 1 : 2;
    if (is_line_end) {
      // A signature counts once its line is complete. The latest one replaces any before it.
      if (state_.pending_signature) {
        state_.signature = std::exchange(state_.pending_signature, std::nullopt);
        state_.in_signature = true;
        state_.is_signature_quoted = false;
      }
      state_.at_line_start = true;
    } else {
      size = std::min(run.find('\n'), run.size());
      // The CR belongs to the line end, which the next round handles. Something remains in any
      // case, since a run beginning with CRLF was caught above.
      if (size < run.size() && run[size - 1] == '\r') --size;
      const std::string_view line = run.substr(0, size);
      // More text on the same line means that it was no signature line after all.
      state_.pending_signature.reset();
      if (std::exchange(state_.at_line_start, false)) {
        // Whoever signs above a quotation may answer below it. Then that was no end of the text.
        if (state_.in_signature && line.starts_with('>')) {
          state_.is_signature_quoted = true;
        } else if (state_.in_signature && state_.is_signature_quoted && !Trim(line).empty()) {
          state_.in_signature = false;
          state_.signature.reset();
        }
        // The kind is chosen at the beginning of a line and holds for the rest of it.
        text.SetKind(document_ ? document_->StyleForLine(line, state_.in_signature) : DisplayText::kPlain);
        if (line == kSignatureLine) state_.pending_signature = text.Position();
      }
    }
    if (const std::string_view line = run.substr(0, size); !is_line_end && IsUnlabelledUtf8(line, charset_))
      text.AddText(ConvertRawUtf8(line), CharsetConverter::kScreen, converter_);
    else
      state_.missing += text.AddText(is_line_end ? "\r\n" : line, charset_, converter_);
    // Counts source characters, line ends included; ReadTextBody compares the missing ones with
    // this.
    state_.shown += size;
    run.remove_prefix(size);
  }
}

// Writes out whatever is still pending at the end of a text.
void MimeMessage::FinishText(DisplayText& text, const PartHeader& part) {
  if (std::exchange(state_.line_end_owed, false)) {
    FeedMd5(part, "\r\n");
    AddTextRun(text, "\r\n");
  }
  // A CR still waiting at the end has no LF to come and is dropped.
  state_.holds_return = false;
  const CharsetConverter::Converted rest = converter_.Flush();
  // A character cut off by the end of the text counts as one that could not be shown.
  if (!rest.clean) ++state_.missing;
  if (!rest.text.empty()) text.AddText(rest.text, CharsetConverter::kScreen, converter_);
  CheckMd5(part);
}

// What comes next begins a new line.
void MimeMessage::BeginLine(DisplayText& text) {
  // A line left open in another text does not matter here.
  const bool in_line = state_.text == &text && !state_.at_line_start;
  // The flag is cleared in either case, and an owed line end and an open line together give one
  // line end, not two.
  if (std::exchange(state_.line_end_owed, false) || in_line) AddTextRun(text, "\r\n");
}

void MimeMessage::AddSummary(DisplayText& text, const std::string& summary) {
  BeginLine(text);
  AddTextRun(text, summary + "\r\n");
}

bool MimeMessage::RenderEnriched(DisplayText& text, PartHeader& part) {
  // The flag tells the converter which of the two markup forms it gets.
  EnrichedText converter(EqualsNoCase(part.subtype, "richtext"));
  std::string decoded;
  while (true) {
    if (!NextLine()) return false;
    if (EndsPart()) break;
    AddDecodedLine(text, part, decoded);
    AddTextRun(text, converter.Convert(decoded));
  }
  // The converter has to see the last line end too; FinishText then finds none owed.
  if (std::exchange(state_.line_end_owed, false)) {
    FeedMd5(part, "\r\n");
    AddTextRun(text, converter.Convert("\r\n"));
  }
  AddTextRun(text, converter.Finish());
  FinishText(text, part);
  return true;
}

// HTML is read completely before it is shown. The source stays in html_ for ReadBoxedText, and the
// digest is checked over it as a whole.
bool MimeMessage::RenderHtml(DisplayText& text, PartHeader& part) {
  html_ = ReadRawPart(part);
  if (!html_) return false;
  ShowHtml(text, part, *html_);
  CheckMd5(part, *html_);
  return true;
}

// Shows a whole HTML source as formatted runs. These bypass AddTextRun, so the signature is looked
// for here by the same rules, with the quote depth of a run in place of a leading >.
void MimeMessage::ShowHtml(DisplayText& text, PartHeader& part, PartData& html) {
  html.Seek(0);
  std::string_view beginning = html.NextSegment();
  while (!beginning.empty() && IsEightBit(beginning.back()))
    beginning.remove_suffix(1);  // maybe cut within a character
  // Judged by the first segment alone, whose end was trimmed so that half a character does not
  // make it invalid.
  const int charset = IsUnlabelledUtf8(beginning, charset_) ? int(CharsetConverter::kUtf8) : charset_;
  HtmlReader reader(part.content_base, part.content_location);
  state_.missing += reader.ReadPart(html, charset);
  const HtmlReader::Features features = reader.FeaturesSeen();
  part.loses_html = features.any || features.script || (IsQuoting() && data_);

  text.BeginRuns();
  bool at_line_start = true;
  std::optional<std::size_t> pending;  // a signature line whose end is still to come
  std::optional<std::size_t> signature;
  bool is_signature_quoted = false;
  for (const HtmlRun& run : reader.runs()) {
    const bool is_line_end = run.format.kind() == TextFormat::kLineEnd;
    // As in plain text, the signature line counts when its line end comes.
    if (is_line_end && pending) {
      signature = pending;
      is_signature_quoted = false;
    }
    pending.reset();
    if (at_line_start && !is_line_end) {
      if (run.format.quote_depth() > 0)
        is_signature_quoted = true;
      else if (is_signature_quoted && !Trim(run.text).empty())
        signature.reset();
      const bool is_quoted = IsReading() && run.format.quote_depth() > 0;
      if (IsQuoting() && document_)
        text.SetKind(document_->StyleForLine(run.text, false));
      else
        text.SetKind(is_quoted ? DisplayText::kQuoted : DisplayText::kPlain);
      if (run.text == kSignatureLine) pending = text.Position();
    }
    text.AddRun(run);
    state_.shown += run.text.size();
    at_line_start = is_line_end;
  }
  text.EndRuns();
  // Without a signature in the HTML, one found earlier stays.
  if (signature) state_.signature = signature;
  // Tells BeginLine and AddTextRun where the display stands now, so that they know whether a line
  // is still open.
  state_.text = &text;
  state_.at_line_start = at_line_start;
}

}  // namespace message
