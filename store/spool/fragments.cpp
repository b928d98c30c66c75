/*
 * Finds sets of fragments that are complete and joins their texts into one message.
 * FindWholeMessages sorts the copies into runs by sender, holders and, for those counted by
 * subject, time; ReadInOrder then takes whole messages out of each run and compares bodies where a
 * number comes twice. Its result goes to JoinTexts, which reads the texts in that order, appends
 * their bodies and builds one header from the first fragment, the enclosed fields and the traces
 * of the earliest and latest arrivals.
 */
#include "store/spool/fragments.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "message/body/chunk_reader.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "message/header/merge_headers.h"
#include "store/records/item_record.h"

namespace store {

namespace {

using Lines = std::vector<std::string>;

constexpr std::string_view kUsAscii = "us-ascii";

// A part that names no character set counts as us-ascii. The view points into `content` or to the
// constant, so `content` must outlive it.
std::string_view CharsetOf(const ContentFields& content) {
  const std::string* charset = FindParameter(content.type_parameters, "charset");
  return charset ? *charset : kUsAscii;
}

std::string_view FileNameOf(const ContentFields& content) {
  const std::string* name = FindParameter(content.disposition_parameters, "filename");
  if (!name) name = FindParameter(content.type_parameters, "name");
  return name ? *name : std::string_view();
}

// Only text parts can be concatenated; with any other type, only the first would be shown. The whole gets the character
// set and the file name of the first.
bool CanFollow(const ContentFields& first, const ContentFields& next) {
  const std::string_view charset = CharsetOf(next);
  // A us-ascii part may follow any other, since the first one's character set labels the whole.
  // After a first part in utf-8, us-ascii is accepted; after one in us-ascii, utf-8 is not.
  if (!EqualsNoCase(charset, kUsAscii) && !EqualsNoCase(charset, CharsetOf(first))) return false;
  if (FileNameOf(first) != FileNameOf(next)) return false;
  // Base64 is refused even when both parts use it: each would end with its own padding, which may
  // not stand in the middle of a text.
  return (first.type.empty() || EqualsNoCase(first.type, "text")) && !EqualsNoCase(first.transfer_encoding, "base64") &&
         EqualsNoCase(first.type, next.type) && EqualsNoCase(first.subtype, next.subtype) &&
         EqualsNoCase(first.transfer_encoding, next.transfer_encoding);
}

// Fragments that are counted by subject enclose no header, so the first one's content fields apply to the whole.
Lines LinesAboutText(const Lines& header) {
  Lines lines;
  for (HeaderLines field(header); field.Next();)
    if (!EqualsNoCase(field.name(), "Message-ID") && !EqualsNoCase(field.name(), "Subject")) field.CopyField(lines);
  return lines;
}

Lines ReceivedLines(const MessageHeader& first, const std::string& domain) {
  Lines lines;
  {
    const ReceivedStamp& received = first.own_received;
    FoldedHeader header(lines, "Received:");
    header.Add("by " + domain);
    header.Add("with " + (received.protocol.empty() ? "MIME" : received.protocol + " (MIME)"));
    header.Add("id " + NewMessageId(0, domain));
    // Addresses are compared, not texts, so "for " stands before the first recipient alone even if
    // the same text occurs again.
    for (const std::string& recipient : received.recipients)
      header.Add((&recipient == &received.recipients.front() ? "for " : "") + recipient);
    header.Add(CurrentTime().FormatRfc822(), ";");
  }
  return lines;
}

// Whether only their headers differ, as when a message was sent or fetched twice.
bool HaveSameBody(SpoolFile& spool, std::uint32_t message, std::uint32_t other) {
  // A text that can't be read counts as different, which makes ReadInOrder stop rather than drop a
  // fragment as repeated. The headers are read only to get past them.
  std::optional<StoredText> text = spool.ReadMessage(message), other_text = spool.ReadMessage(other);
  if (!text || !text->found || !other_text || !other_text->found) return false;
  ChunkReader reader(text->lines), other_reader(other_text->lines);
  Lines header;
  return reader.ReadHeaderLines(header, true) && other_reader.ReadHeaderLines(header, true) &&
         SameRest(reader, other_reader);
}

// `fragments` must not be empty, because the results of the searches are dereferenced. If all
// arrived at the same time, earliest and latest are the same number.
FragmentTexts TextsOf(const std::vector<FragmentCopy>& fragments) {
  FragmentTexts texts;
  for (const FragmentCopy& fragment : fragments) texts.messages.push_back(fragment.message);
  texts.earliest = std::ranges::min_element(fragments, {}, &FragmentCopy::arrival)->number;
  texts.latest = std::ranges::max_element(fragments, {}, &FragmentCopy::arrival)->number;
  return texts;
}

// Whether no number is missing. More than a few copies of each are somebody's attempt to keep this program busy.
bool HasAllNumbers(const std::vector<FragmentCopy>& copies) {
  constexpr std::size_t kMostForEachNumber = 16;
  std::set<std::uint16_t> numbers;
  for (const FragmentCopy& copy : copies) numbers.insert(copy.number);
  // Place 0 has been removed before, so the highest number equals the count of different ones only
  // if there is no gap: 1, 2, 4 gives 4 against 3. For an empty list any_of is false, and rbegin()
  // isn't reached. Three numbers allow up to 48 copies.
  return std::ranges::any_of(copies, &FragmentCopy::is_last) && *numbers.rbegin() == numbers.size() &&
         copies.size() <= kMostForEachNumber * numbers.size();
}

// Reads whole messages, one after the other, each from its first fragment to its last. Stops where a fragment doesn't
// continue them: the message before may then lack it, and is left out.
std::vector<FragmentTexts> ReadInOrder(SpoolFile& spool, const std::vector<FragmentCopy>& copies) {
  std::vector<FragmentTexts> messages;
  std::vector<FragmentCopy> fragments;
  std::vector<std::uint32_t> repeated;
  const auto end_message = [&] {
    messages.push_back(TextsOf(fragments));
    messages.back().repeated = std::exchange(repeated, {});
  };
  for (const FragmentCopy& copy : copies) {
    // After the last fragment, a number 1 begins the next message, even if its body is the same.
    // Before it, a number that was already read must have the same body: 1, 1, 2 gives one message
    // with one repeated fragment, or nothing if the two first ones differ.
    const bool is_whole = !fragments.empty() && fragments.back().is_last;
    if (is_whole && copy.number == 1) {
      end_message();
      fragments = {copy};
    } else if (!is_whole && copy.number == fragments.size() + 1) {
      fragments.push_back(copy);
    } else if (copy.number <= fragments.size() &&
               HaveSameBody(spool, fragments[copy.number - 1].message, copy.message)) {
      repeated.push_back(copy.message);
    } else {
      return messages;
    }
  }
  if (!fragments.empty() && fragments.back().is_last) end_message();
  return messages;
}

}  // namespace

std::vector<FragmentTexts> FindWholeMessages(SpoolFile& spool, std::vector<FragmentCopy> copies,
                                             bool is_counted_by_subject) {
  // Newsletters and reports with the same subject come every day.
  constexpr std::uint32_t kLongestPause = 12 * 3600;
  // Without a place, a copy can't be ordered, and ReadInOrder uses the number less 1 as an index.
  std::erase_if(copies, [](const FragmentCopy& copy) { return copy.number == 0; });
  // Puts copies with the same sender and holders side by side, in the order they were sent. Runs
  // can then be found by comparing neighbours.
  std::ranges::sort(copies, {}, [](const FragmentCopy& copy) {
    return std::tuple(copy.sender, copy.holders, copy.sent, copy.number, copy.message);
  });
  // The pause is measured between neighbours, not from the start of the run: sections sent at 0,
  // 10 and 20 hours stay together, while a gap of 13 hours separates them.
  const auto begins_anew = [&](const FragmentCopy& before, const FragmentCopy& copy) {
    return copy.sender != before.sender || copy.holders != before.holders ||
           (is_counted_by_subject && copy.sent.Seconds() - before.sent.Seconds() > kLongestPause);
  };
  std::vector<FragmentTexts> messages;
  for (auto begin = copies.begin(), end = begin; begin != copies.end(); begin = end) {
    // adjacent_find stops at the last copy of the run, so `end` has to go one further.
    end = std::adjacent_find(begin, copies.end(), begins_anew);
    if (end != copies.end()) ++end;
    const std::vector<FragmentCopy> by_time(begin, end);
    if (!HasAllNumbers(by_time) || (is_counted_by_subject && std::ranges::any_of(by_time, &FragmentCopy::is_put_away)))
      continue;
    std::vector<FragmentCopy> by_number = by_time;
    // The sort must be stable, so that copies with equal numbers stay in the order they were sent.
    std::ranges::stable_sort(by_number, {}, &FragmentCopy::number);
    std::vector<FragmentTexts> found = ReadInOrder(spool, by_number);
    // Two messages of two sections, sent as 1, 2, 1, 2, become 1, 1, 2, 2 by number, which fails
    // if the first sections differ. By time, both are found.
    if (found.empty() && is_counted_by_subject) found = ReadInOrder(spool, by_time);
    // One that is the first of one is whole already.
    if (is_counted_by_subject) std::erase_if(found, [](const auto& texts) { return texts.messages.size() == 1; });
    std::ranges::move(found, std::back_inserter(messages));
  }
  return messages;
}

// Section 2 of 3 gives 2, and 3 of 3 gives 3 with the kLastFragment bit. Numbers too large for the
// kFragmentNumber bits give 0, and 0 of 0 isn't marked as last.
std::uint16_t FragmentPlace(std::uint32_t number, std::uint32_t total) {
  if (number > ItemRecord::kFragmentNumber) return 0;
  return static_cast<std::uint16_t>(number == total && number > 0 ? number | ItemRecord::kLastFragment : number);
}

std::optional<WholeMessage> JoinTexts(SpoolFile& spool, const FragmentTexts& fragments, const std::string& domain) {
  WholeMessage whole;
  Lines outer, enclosed, earliest, latest;
  MessageHeader first;
  for (std::size_t i = 0; i < fragments.messages.size(); ++i) {
    std::optional<StoredText> text = spool.ReadMessage(fragments.messages[i]);
    if (!text || !text->found) return std::nullopt;
    ChunkReader reader(text->lines);
    Lines lines;
    if (!reader.ReadHeaderLines(lines, true)) return std::nullopt;
    MessageHeader header;
    header.ParseHeaders(lines);
    if (i == 0) {
      // Fragments of type message/partial carry the whole message's own header at the start of the
      // first body. It is read up to the empty line here, so that TakeRest below takes only what
      // follows it.
      if (header.partial_id.empty()) {
        enclosed = LinesAboutText(lines);
      } else {
        std::string_view line;
        ChunkReader::Result result;
        while ((result = reader.Next(line, true)) == ChunkReader::kLine && !line.empty()) enclosed.emplace_back(line);
        if (result == ChunkReader::kCorrupt) return std::nullopt;
      }
      first = header;
      outer = lines;
    }
    // An empty header tells the caller that these texts don't belong together, whereas nullopt
    // means that one couldn't be read.
    if (header.partial_id != first.partial_id) return WholeMessage();
    if (header.partial_id.empty() && !CanFollow(first.content, header.content)) return WholeMessage();
    // `earliest` and `latest` count from 1, the index from 0.
    if (i + 1 == fragments.earliest) earliest = lines;
    if (i + 1 == fragments.latest) latest = lines;
    ChunkList rest = reader.TakeRest();
    whole.body.TakeAll(rest);
  }
  const FragmentHeader traces[] = {{earliest, fragments.earliest}, {latest, fragments.latest}};
  // The new Received line goes on top, above the merged fields, where mail programs expect the
  // most recent one.
  whole.header = ReceivedLines(first, domain);
  Lines merged = MergeFragmentHeaders(outer, enclosed, traces);
  whole.header.insert(whole.header.end(), merged.begin(), merged.end());
  return whole;
}

}  // namespace store
