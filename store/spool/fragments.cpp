#include "store/spool/fragments.h"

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

// Only text parts can be concatenated; with any other type, only the first would be shown.
bool CanFollow(const ContentFields& first, const ContentFields& next) {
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
    for (const std::string& recipient : received.recipients)
      header.Add((&recipient == &received.recipients.front() ? "for " : "") + recipient);
    header.Add(CurrentTime().FormatRfc822(), ";");
  }
  return lines;
}

}  // namespace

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
      if (header.partial_id.empty()) {
        if (fragments.messages.size() == 1) return WholeMessage();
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
    if (header.partial_id != first.partial_id) return WholeMessage();
    if (header.partial_id.empty() && !CanFollow(first.content, header.content)) return WholeMessage();
    if (i + 1 == fragments.earliest) earliest = lines;
    if (i + 1 == fragments.latest) latest = lines;
    ChunkList rest = reader.TakeRest();
    whole.body.TakeAll(rest);
  }
  const FragmentHeader traces[] = {{earliest, fragments.earliest}, {latest, fragments.latest}};
  whole.header = ReceivedLines(first, domain);
  Lines merged = MergeFragmentHeaders(outer, enclosed, traces);
  whole.header.insert(whole.header.end(), merged.begin(), merged.end());
  return whole;
}

}  // namespace store
