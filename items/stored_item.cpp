/*
 * Reads the text of a stored item to show it, to join its sections, to decode its attachments or
 * to search it. The derived class supplies the spool, the subject and the sender; the methods here
 * check that the user may still see the item, read its text from the spool and run a parser over
 * the lines. A read that fails is kept apart from a message that is no longer there, because
 * callers treat the first as an error and the second as an ordinary outcome.
 */
#include "items/stored_item.h"

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/text/word_break.h"
#include "items/strings.h"
#include "message/decode/decode_job.h"
#include "message/header/encoded_words.h"
#include "message/header/part_counter.h"
#include "message/mime/attachment_scan.h"
#include "message/mime/plain_display_text.h"
#include "message/mime/sectioned_message_reader.h"
#include "platform/base/resources.h"
#include "store/records/name_hash.h"
#include "store/spool/mail_spool.h"

namespace items {

namespace {

// An unreadable subject leaves that text empty and doesn't stop the reading.
std::unique_ptr<Progress> ShowReading(const StoredItem& item, bool in_sections) {
  const unsigned title = in_sections ? (item.IsMail() ? text::kReadingMailSections : text::kReadingNewsSections)
                                     : (item.IsMail() ? text::kReadingMail : text::kReadingNews);
  return GetPrompts().ShowProgress(LoadString(title), item.GetSubject().value_or(""));
}

}  // namespace

// An empty search text matches nothing, though a plain find would report it at position 0. For the
// whole word "art" in "smart art", the hit at 2 is passed over because "m" precedes it. The hit at
// 6 counts: a space stands before it and the text ends after it.
std::optional<std::size_t> ItemSearch::FindIn(std::string_view where) const {
  if (text.empty()) return std::nullopt;
  const std::string folded_text = match_case ? text : FoldCase(text);
  const std::string haystack = match_case ? std::string(where) : FoldCase(where);
  // As in the reader, which looks for the same text again.
  auto ends_word = [&](std::size_t at) {
    const char next = at + 1 < haystack.size() ? haystack[at + 1] : '\0';
    // The cast matters where char is signed: bytes of UTF-8 from 0x80 up would be negative there,
    // fall below '!' and pass for the end of a word.
    return at >= haystack.size() || static_cast<unsigned char>(haystack[at]) < '!' || IsWordBreak(haystack[at], next);
  };
  for (std::size_t at = haystack.find(folded_text); at != haystack.npos; at = haystack.find(folded_text, at + 1))
    if (!whole_word || ((at == 0 || ends_word(at - 1)) && ends_word(at + folded_text.size()))) return at;
  return std::nullopt;
}

// Returns nothing both for a subject without a counter and for one that can't be read.
std::optional<PartCounter> StoredItem::GetPartCounter() const {
  std::optional<std::string> subject = GetSubject();
  return subject ? ParsePartCounter(*subject) : std::nullopt;
}

StoredItem::Reading StoredItem::OpenInReader(const MimeTarget& target, const ReadOptions& options) {
  if (!IsStillVisible()) return {Reading::kNotAllowed};
  std::unique_ptr<Progress> progress = options.with_progress ? ShowReading(*this, false) : nullptr;
  std::optional<StoredText> stored = Spool().ReadMessage(message, options.prefer_stored_copy);
  if (!stored) return {Reading::kFailed};
  if (!stored->found) return {Reading::kGone};
  const TextFacts facts = FactsOf(*stored);
  ChunkReader lines(stored->lines);
  // The signature count describes the whole stored text. It is dropped when only a range is read
  // or a selection takes the body's place, since it wouldn't fit those lines.
  MimeMessage reader({.lines = lines,
                      .is_mail = options.kind == ReadOptions::kAsStored ? IsMail() : options.kind == ReadOptions::kMail,
                      .is_display = facts.is_stored_copy,
                      .range = options.range,
                      .signature_lines = options.range.begin || options.shown ? 0 : facts.signature_lines,
                      .shown = options.shown},
                     target);
  const bool is_read = reader.Read(progress.get());
  // Cancelling is reported beside the result, not as a result of its own, so callers need to look
  // at both.
  return {is_read ? Reading::kShown : Reading::kFailed, facts.is_stored_copy, reader.is_aborted()};
}

StoredItem::Reading StoredItem::OpenSectionsInReader(std::vector<std::uint32_t>& messages, const MimeTarget& target) {
  if (!IsStillVisible()) return {Reading::kNotAllowed};
  std::unique_ptr<Progress> progress = ShowReading(*this, true);
  // A section that can't be read is treated like one that is gone. The last field marks the item
  // on which the user opened the whole.
  auto load = [this](std::uint32_t number) -> std::optional<SectionedMessageReader::Item> {
    std::optional<StoredText> stored = Spool().ReadMessage(number);
    if (!stored || !stored->found) return std::nullopt;
    return SectionedMessageReader::Item{std::make_unique<ChunkList>(std::move(stored->lines)), IsMail(),
                                        number == message};
  };
  SectionedMessageReader reader(load, messages, target);
  const bool is_read = reader.Run(progress.get());
  // The caller's list is replaced even if Run fails, so it then holds what the reader got to.
  messages = reader.read_ids();
  return {is_read ? Reading::kShown : Reading::kFailed, false, reader.is_cancelled()};
}

// True means that nothing went wrong, not that something was extracted: items without text, no
// longer visible or gone are skipped. Only a failed read or scan returns false.
bool StoredItem::ExtractParts(DecodeJob& job) {
  if (!HasText() || !IsStillVisible()) return true;
  std::optional<StoredText> stored = Spool().ReadMessage(message);
  if (!stored) return false;
  ChunkReader lines(stored->lines);
  return !stored->found || AttachmentScan(lines, job).Run();
}

std::optional<StoredItem::Match> StoredItem::MatchesSearch(const ItemSearch& search) {
  if (search.in == ItemSearch::In::kSubject) {
    std::optional<std::string> subject = GetSubject();
    return subject ? std::optional(Match{search.FindIn(*subject).has_value()}) : std::nullopt;
  }
  if (search.in == ItemSearch::In::kSender) {
    std::optional<TextPair> sender = GetSender();
    // Name and address are searched as one text with a space between, so a hit may run from one
    // into the other.
    return sender ? std::optional(Match{search.FindIn(sender->first + " " + sender->second).has_value()})
                  : std::nullopt;
  }
  // An item that the user may not see counts as not matching, and not as an error.
  if (!HasText() || !IsStillVisible()) return Match();
  std::unique_ptr<Progress> progress = ShowReading(*this, false);
  std::optional<StoredText> stored = Spool().ReadMessage(message);
  if (!stored) return std::nullopt;
  if (!stored->found) return Match();
  ChunkReader lines(stored->lines);
  PlainDisplayText text;
  MimeMessage reader({.lines = lines, .is_mail = IsMail()}, {.text = &text});
  if (!reader.Read(progress.get())) return std::nullopt;
  // Comes before the search, so that a text read only in part is never reported as having no
  // match.
  if (reader.is_aborted()) return Match{.is_cancelled = true};
  std::string header;
  if (search.with_header)
    for (const std::string& line : reader.header_lines()) header += ConvertRawUtf8(line) + "\r\n";
  // The header goes first, so the position tells where the hit is. With 40 bytes of header, a hit
  // at 12 is in the header and one at 40 is in the text. Without the header its size is 0, and
  // in_header stays false.
  const std::optional<std::size_t> place = search.FindIn(header + text.text());
  return Match{place.has_value(), place && *place < header.size()};
}

}  // namespace items
