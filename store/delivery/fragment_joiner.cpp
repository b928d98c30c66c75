#include "store/delivery/fragment_joiner.h"

#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "core/records/file_transaction.h"
#include "message/body/chunk_reader.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "message/header/merge_headers.h"

namespace store {

namespace {

using Lines = std::vector<std::string>;

constexpr int kDeepest = 16;  // sets within sets

// Texts one behind the other make a text; with anything else, only the first would be seen.
bool CanFollow(const ContentFields& first, const ContentFields& next) {
  return (first.type.empty() || EqualsNoCase(first.type, "text")) && !EqualsNoCase(first.transfer_encoding, "base64") &&
         EqualsNoCase(first.type, next.type) && EqualsNoCase(first.subtype, next.subtype) &&
         EqualsNoCase(first.transfer_encoding, next.transfer_encoding);
}

// Messages that are only counted enclose no other header; what the first one says of its text holds for all.
Lines DescribesText(const Lines& header) {
  Lines lines;
  for (HeaderLines field(header); field.Next();)
    if (!EqualsNoCase(field.name(), "Message-ID") && !EqualsNoCase(field.name(), "Subject")) field.CopyField(lines);
  return lines;
}

}  // namespace

bool FragmentJoiner::Join(std::uint32_t set) {
  std::optional<std::uint32_t> next = set;
  for (int depth = 0; next && *next != 0 && depth < kDeepest; ++depth) next = JoinOne(*next);
  return next.has_value();
}

// Answers the set that the whole message is a fragment of.
std::optional<std::uint32_t> FragmentJoiner::JoinOne(std::uint32_t set_number) {
  using Files = std::initializer_list<IndexedFile*>;
  MailBase& mail = spool_.base();
  std::optional<FileTransaction> transaction;
  if (news_base_)
    transaction.emplace(Files{&mail, news_base_, &spool_});
  else
    transaction.emplace(Files{&mail, &spool_});
  std::optional<MailBase::FragmentSet> set =
      *transaction ? mail.CollectFragmentSet(set_number, true, false, false) : std::nullopt;
  if (!set) return std::nullopt;
  if (set->messages.empty()) return 0;

  std::optional<Whole> whole = ReadFragments(*set);
  if (!whole) return std::nullopt;
  if (whole->header.empty()) return 0;
  MessageHeader header;
  header.ParseHeaders(whole->header);
  std::optional<MailFiling> filing = deliver_(header, whole->header);
  if (!filing) return std::nullopt;
  if (filing->copies.empty()) return 0;
  filing->text = {.header = whole->header, .has_empty_line = true, .body = &whole->body};
  filing->counted_by_subject = MailFiling::Counting::kNever;  // it still has the subject of a fragment
  std::optional<MailSpool::Added> added = spool_.AddMessage(*filing);
  if (!added || !mail.DiscardMessages(set->messages) || !transaction->Commit()) return std::nullopt;
  return added->set;
}

std::optional<FragmentJoiner::Whole> FragmentJoiner::ReadFragments(const MailBase::FragmentSet& set) {
  Whole whole;
  Lines outer, enclosed, earliest, latest;
  MessageHeader first;
  for (std::size_t i = 0; i < set.messages.size(); ++i) {
    std::optional<StoredText> text = spool_.ReadMessage(set.messages[i]);
    if (!text || !text->found) return std::nullopt;
    ChunkReader reader(text->lines);
    Lines lines;
    if (!reader.ReadHeaderLines(lines, true)) return std::nullopt;
    MessageHeader header;
    header.ParseHeaders(lines);
    if (i == 0) {
      if (header.partial_id.empty()) {
        if (set.messages.size() == 1) return Whole();
        enclosed = DescribesText(lines);
      } else {
        std::string_view line;
        ChunkReader::Result result;
        while ((result = reader.Next(line, true)) == ChunkReader::kLine && !line.empty()) enclosed.emplace_back(line);
        if (result == ChunkReader::kCorrupt) return std::nullopt;
      }
      first = header;
      outer = lines;
    }
    if (header.partial_id != first.partial_id) return Whole();
    if (header.partial_id.empty() && !CanFollow(first.content, header.content)) return Whole();
    if (i + 1 == set.earliest) earliest = lines;
    if (i + 1 == set.latest) latest = lines;
    ChunkList rest = reader.TakeRest();
    whole.body.TakeAll(rest);
  }
  const FragmentHeader traces[] = {{earliest, set.earliest}, {latest, set.latest}};
  whole.header = ReceivedLines(first);
  Lines merged = MergeFragmentHeaders(outer, enclosed, traces);
  whole.header.insert(whole.header.end(), merged.begin(), merged.end());
  return whole;
}

std::vector<std::string> FragmentJoiner::ReceivedLines(const MessageHeader& first) const {
  Lines lines;
  {
    const ReceivedStamp& received = first.own_received;
    FoldedHeader header(lines, "Received:");
    header.Add("by " + domain_);
    header.Add("with " + (received.protocol.empty() ? "MIME" : received.protocol + " (MIME)"));
    header.Add("id " + NewMessageId(0, domain_));
    for (const std::string& recipient : received.recipients)
      header.Add((&recipient == &received.recipients.front() ? "for " : "") + recipient);
    header.Add(CurrentTime().FormatRfc822(), ";");
  }
  return lines;
}

}  // namespace store
