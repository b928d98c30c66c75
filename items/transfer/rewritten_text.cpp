#include "items/transfer/rewritten_text.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "items/transfer/strings.h"
#include "message/body/charset_converter.h"
#include "message/body/chunk_reader.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "message/header/merge_headers.h"
#include "message/header/message_header.h"
#include "message/header/part_counter.h"
#include "platform/base/resources.h"

namespace items {

namespace {

using Lines = std::vector<std::string>;

std::string NoteOf(const RemovedPart& part) {
  if (!part.saved_path.empty()) return FormatRes(text::kSavedAsNote, part.saved_path);
  if (!part.description.empty()) return FormatRes(text::kOriginalDescriptionNote, part.description);
  return part.file_name.empty() ? "" : FormatRes(text::kOriginalFilenameNote, part.file_name);
}

void AppendNote(TextBlocks& body, const RemovedPart& part) {
  body.Append(part.summary);
  if (std::string note = NoteOf(part); !note.empty()) body.Append(note);
}

// Copies lines, with a note in the place of each part.
class Copier {
 public:
  Copier(const std::vector<RemovedPart>& removed, TextBlocks& body) : body_(body) {
    for (const RemovedPart& part : removed) {
      gaps_.push_back({{part.first_line, part.last_line + 1}, &part});
      for (const LineRange& lines : part.further_lines) gaps_.push_back({lines, nullptr});
    }
    std::ranges::stable_sort(gaps_, {}, [](const Gap& gap) { return gap.lines.begin; });
  }

  void Add(std::size_t number, std::string_view line) {
    while (next_ < gaps_.size() && number >= gaps_[next_].lines.end) ++next_;
    if (next_ == gaps_.size() || number < gaps_[next_].lines.begin) return body_.Append(line);
    const RemovedPart* const part = std::exchange(gaps_[next_].noted, nullptr);
    if (!part) return;
    const int space = part->wide_spacing ? 2 : 1;
    for (int i = 0; i < space; ++i) body_.Append({});
    AppendNote(body_, *part);
    for (int i = 0; i < space; ++i) body_.Append({});
  }

 private:
  struct Gap {
    LineRange lines;
    const RemovedPart* noted;  // until its note is written
  };

  std::vector<Gap> gaps_;
  TextBlocks& body_;
  std::size_t next_ = 0;
};

// The subject of sections that are now one message, without their counter. None when it has no counter, or letters that
// could not be written again.
std::optional<std::string> UncountedSubject(const MessageHeader& header) {
  std::optional<PartCounter> counter = ParsePartCounter(header.subject);
  if (!counter || header.subject.find(message::kMissingCharacter) != std::string::npos) return std::nullopt;
  const std::string_view key = counter->key;
  return (header.has_reply_prefix ? "Re: " : "") + std::string(Trim(key.substr(0, key.rfind('['))));
}

// The fields that describe a body which isn't there any more are kept under another name.
Lines RenameContentFields(const Lines& header, const std::optional<std::string>& subject, bool is_one_attachment) {
  Lines renamed;
  for (HeaderLines field(header); field.Next();) {
    if (subject && EqualsNoCase(field.name(), "Subject")) {
      message::AddFoldedText(renamed, "Subject", message::EncodeWords(*subject));
      continue;
    }
    const std::size_t start = renamed.size();
    field.CopyField(renamed);
    if (EqualsNoCase(field.name(), "Content-MD5") || (is_one_attachment && StartsWithNoCase(field.name(), "Content-")))
      renamed[start].insert(0, "X-");
  }
  return renamed;
}

// Makes the header of the new text from that of the first message. If that is a fragment, `enclosed` is the header of
// the whole message, with which the fragment's body begins.
Lines MakeHeader(const MessageHeader& header, const Lines& lines, const Lines& enclosed, bool is_one_attachment,
                 bool joins_sections) {
  if (!header.partial_id.empty()) {
    const Lines merged = MergeEnclosedHeader(lines, enclosed);
    return is_one_attachment ? RenameContentFields(merged, std::nullopt, true) : merged;
  }
  if (!is_one_attachment && !joins_sections) return lines;
  return RenameContentFields(lines, joins_sections ? UncountedSubject(header) : std::nullopt, is_one_attachment);
}

// Reads up to and including the next empty line, and adds the lines read to `line_number`.
ChunkReader::Result ReadEnclosedHeader(ChunkReader& reader, Lines& header, std::size_t& line_number) {
  std::string_view line;
  ChunkReader::Result read;
  while ((read = reader.Next(line)) == ChunkReader::kLine) {
    ++line_number;
    if (line.empty()) break;
    header.emplace_back(line);
  }
  return read;
}

}  // namespace

std::optional<RewrittenText> RewriteText(SpoolFile& spool, const std::vector<std::uint32_t>& messages,
                                         const std::vector<RemovedPart>& removed, bool with_header) {
  const bool is_one_attachment = !removed.empty() && removed.front().first_line == 0;
  RewrittenText result;
  Copier copier(removed, result.body);
  std::size_t number = 0;  // of the line
  std::optional<std::uint16_t> last_fragment;
  for (std::uint32_t message : messages) {
    const bool is_first = message == messages.front();
    std::optional<StoredText> text = spool.ReadMessage(message);
    if (!text || !text->found) return std::nullopt;
    ChunkReader reader(text->lines);
    Lines lines;
    if (!reader.ReadHeaderLines(lines)) return std::nullopt;
    number += lines.size() + 1;
    MessageHeader header(!with_header);
    header.ParseHeaders(lines);
    const bool is_fragment = !header.partial_id.empty();

    std::string_view line;
    ChunkReader::Result read = ChunkReader::kLine;
    if (is_first && with_header) {
      Lines enclosed;
      if (is_fragment) read = ReadEnclosedHeader(reader, enclosed, number);
      result.header = MakeHeader(header, lines, enclosed, is_one_attachment, messages.size() > 1);
    }

    if (is_one_attachment) {
      if (!is_first) continue;
      if (!with_header) result.body.Append("Content-Description: attachment removed, header unchanged");
      AppendNote(result.body, removed.front());
      continue;
    }
    // A fragment that came twice counts once.
    const bool is_repeated = is_fragment && last_fragment == header.partial_number;
    if (is_fragment) last_fragment = header.partial_number;
    while (read == ChunkReader::kLine && (read = reader.Next(line)) == ChunkReader::kLine) {
      if (!is_repeated) copier.Add(number, line);
      ++number;
    }
    if (read == ChunkReader::kCorrupt) return std::nullopt;
  }
  return result;
}

}  // namespace items
