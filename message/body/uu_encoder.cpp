/*
 * Uuencodes a stream of bytes into text pieces, then frames each piece as a numbered section with
 * checksums. Bytes pass through a buffer that holds back what doesn't fill a line yet, while the
 * sum and size of the whole input grow with each write. The order of calls matters: begin, write,
 * end, and only then the section lines, which need the finished pieces and the final totals.
 */
#include "message/body/uu_encoder.h"

#include <span>

#include "core/base/format.h"
#include "core/base/version.h"
#include "message/body/chunk_reader.h"
#include "message/body/decode_table.h"

namespace message {
namespace {

constexpr std::size_t kBytesInLine = 45;
constexpr std::size_t kRoomForSectionLines = 300;

// Zero is written as a backquote, because blanks may be lost in transit.
char Digit(unsigned value) { return value % 64 == 0 ? '`' : char(' ' + value % 64); }

std::string SumLine(std::uint16_t sum, std::size_t size, std::string_view of) {
  return core::FormatStr("sum -r/size %1!lu!/%2!lu! %3", sum, size, of);
}

std::string SectionSumLine(TextBlocks& section, bool is_first, bool is_last) {
  std::uint16_t sum = 0;
  std::size_t size = 0;
  ChunkReader reader(section);
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine; size += line.size() + 1)
    sum = BsdSum("\n", BsdSum(line, sum));
  const std::string_view span = is_first && is_last ? "from \"begin\" to \"end\""
                                : is_first          ? "from \"begin\" to last encoded line"
                                : is_last           ? "from first encoded line to \"end\""
                                                    : "from first to last encoded line";
  return SumLine(sum, size, core::FormatStr("section (%1)", span));
}

}  // namespace

void UuEncoder::Begin(std::vector<TextBlocks>& output, const Limits& limits) {
  Limits with_room = limits;
  // Room is set aside now, because the section lines are added after the pieces have been cut and
  // would otherwise push them over the limit.
  with_room.extra += kRoomForSectionLines + file_name_.size();
  LineWriter::Begin(output, with_room);
  held_.clear();
  sum_ = 0;
  size_ = 0;
  AddLine("begin 644 " + file_name_);
}

void UuEncoder::Write(std::string_view bytes) {
  sum_ = BsdSum(bytes, sum_);
  size_ += bytes.size();
  held_ += bytes;
  std::string_view rest = held_;
  for (; rest.size() >= kBytesInLine; rest.remove_prefix(kBytesInLine)) EncodeLine(rest.substr(0, kBytesInLine));
  // A first write of 1000 bytes gives 22 full lines, so 990 bytes go and 10 wait. rest points into
  // held_, so its size is needed before the erase and its text is stale afterwards.
  held_.erase(0, held_.size() - rest.size());
}

std::size_t UuEncoder::End() {
  if (!held_.empty()) EncodeLine(held_);
  // A line of length zero, written as a lone backquote, closes the data.
  EncodeLine({});
  AddLine("end");
  return LineWriter::End();
}

void UuEncoder::EncodeLine(std::string_view bytes) {
  char line[1 + kBytesInLine / 3 * 4];
  char* end = line;
  *end++ = Digit(unsigned(bytes.size()));
  for (std::size_t i = 0; i < bytes.size(); i += 3) {
    unsigned group = 0;
    // Bytes missing from the last group count as zero, and the length digit tells a reader to drop
    // them: "A" gives the group 0x410000 and the line "!00``".
    for (std::size_t j = i; j < i + 3; ++j) group = group << 8 | (j < bytes.size() ? std::uint8_t(bytes[j]) : 0u);
    for (int shift = 18; shift >= 0; shift -= 6) *end++ = Digit(group >> shift);
  }
  AddLine({line, end});
}

void UuEncoder::AddSectionLines(std::vector<TextBlocks>& pieces) const {
  std::span<TextBlocks> sections(pieces);
  // The first piece is empty when the text in front of the file has filled its message.
  if (sections.size() > 1 && sections.front().counts().lines == 0) sections = sections.subspan(1);
  for (std::size_t i = 0; i < sections.size(); ++i) {
    TextBlocks& section = sections[i];
    const bool is_last = i + 1 == sections.size();
    // Taken before the lines below are added, so that it covers the encoded lines only.
    const std::string sum_line = SectionSumLine(section, i == 0, is_last);
    section.AppendSecond(core::FormatStr("[ Section: %1!ld!/%2!ld! File: %3 UUencoded by: Larkmoor %4 ]", i + 1,
                                         sections.size(), file_name_, core::kProgramVersion));
    section.AppendSecond("");
    section.Append("");
    section.Append(sum_line);
    if (is_last) section.Append(SumLine(sum_, size_, "entire input file"));
  }
}

}  // namespace message
