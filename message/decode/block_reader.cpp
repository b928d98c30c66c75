/*
 * Recognises encoded blocks line by line as a state machine: handler_ is the state, and each
 * handler takes the line, gives up or closes the block. Idle looks for a start; a uuencoded block
 * then passes through its data, its "end" and its checksum lines, while BinHex has two states of
 * its own. Until Accept opens a block, GoBack can undo what was read. Decoded bytes gather in
 * bytes_ and reach the derived class in large portions, between OpenBlock and StoreBlock. An
 * answer of kAgain means that the same line must be offered once more.
 */
#include "message/decode/block_reader.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/path_names.h"

namespace message {
namespace {

constexpr int kProbation = 4;                     // data lines
constexpr std::size_t kWrittenAtOnce = 16 << 10;  // bytes
constexpr std::size_t kTableSize = 64;

}  // namespace

BlockReader::Answer BlockReader::Idle(std::string_view line) {
  // Blank lines between a section header and its data belong to the header.
  if (line.empty()) return header_seen_ ? kMine : kFree;
  const bool fresh = !HoldsParts();
  const bool expects_part = fresh || (part_ != kNoPart && !block_closed_);
  // Once parts are held, a table or "begin" line can start a block only where the first part is
  // due.
  if (expects_part && (fresh || part_ == 0)) {
    if (IsTableLine(line)) {
      Remember();
      table_text_.clear();
      return GoOn(&BlockReader::InTable);
    }
    if (TakeBegin(line)) return GoOn(&BlockReader::AfterBegin);
  }
  if (expects_part && part_ > 0) {
    // StartBlock may switch the table and the encoding and leave decoded bytes behind, so the
    // state is saved before this mere attempt.
    Remember();
    if (StartBlock(line).value_or(0) > 0) {
      // This line is the first of the four, so three more must decode before the block is
      // accepted.
      probation_ = kProbation - 1;
      return GoOn(&BlockReader::InData, kOnProbation);
    }
    Restore();
  }
  if ((fresh || part_ != kNoPart || header_kind_ != PieceHeader::kNone) && TakeHeader(line)) {
    if (header_kind_ != PieceHeader::kBinHex) return kMine;
    Remember();
    binhex_.Reset();
    binhex_.SkipComment();
    return GoOn(&BlockReader::InBinHex);
  }
  if (header_seen_ && TakeCheck(line)) return kMine;
  return fresh ? kFree : kNotMine;
}

BlockReader::Answer BlockReader::InTable(std::string_view line) {
  if (AbsorbsBlank(line)) return kMine;
  if (table_text_.size() < kTableSize) {
    // Each half of the table has 32 characters; one blank may have been lost or added at the end
    // of the line.
    if (line.size() < 31 || line.size() > 33) return GoBack();
    table_text_ += line.substr(0, 32);
    // Rounds up to a full half: 31 characters are padded to 32, and 63 to 64.
    table_text_.resize((table_text_.size() + 31) / 32 * 32, ' ');  // A blank at its end may be lost.
    std::string sorted = table_text_;
    std::ranges::sort(sorted);
    // No character may stand for two values. After the first line this tests 32 characters, after
    // the second all 64.
    return std::ranges::adjacent_find(sorted) == sorted.end() ? kMine : GoBack();
  }
  // TakeBegin saves table_ for a later GoBack, so it has to come before Adopt replaces the table.
  if (!TakeBegin(line)) return GoBack();
  table_.Adopt(table_text_);
  encoding_ = Encoding(table_.kind());
  return GoOn(&BlockReader::AfterBegin);
}

BlockReader::Answer BlockReader::AfterBegin(std::string_view line) {
  if (AbsorbsBlank(line)) return kMine;
  if (const auto size = line.empty() ? std::nullopt : StartBlock(line)) {
    // No Accept yet: a "begin" line and an empty data line make a file only if "end" follows.
    if (*size == 0) return GoOn(&BlockReader::AfterData);
    Accept();
    return GoOn(&BlockReader::InData);
  }
  // A line that isn't data is taken once as the rest of a wrapped file name; a second one shows
  // that this was no file.
  if (line.empty() || name_wrapped_) return GoBack();
  name_wrapped_ = true;
  name_ += line;
  return kMine;
}

BlockReader::Answer BlockReader::InData(std::string_view line) {
  const Answer mine = probation_ > 0 ? kOnProbation : kMine;
  if (AbsorbsBlank(line)) return mine;
  const auto size = DecodeLine(line);
  if (!size) {
    if (probation_ > 0) return GoBack();
    // The data is over without a line of length zero. The line goes straight to the next state,
    // which may take it as "end" or as a checksum.
    handler_ = IsEndLine(line) ? &BlockReader::AfterData : &BlockReader::DataEnded;
    return Step(line);
  }
  // A line of length zero confirms the block early, so that a short last part needs no four lines.
  if (probation_ > 0 && (*size == 0 || --probation_ == 0)) Accept();
  if (bytes_.size() >= kWrittenAtOnce) FlushBytes();
  if (*size == 0) return GoOn(&BlockReader::AfterData);
  return probation_ > 0 ? kOnProbation : kMine;
}

BlockReader::Answer BlockReader::AfterData(std::string_view line) {
  if (AbsorbsBlank(line)) return kMine;
  if (IsEndLine(line)) {
    CountLine(line);
    end_seen_ = true;
    if (!block_open_) Accept();  // an empty file
    return GoOn(&BlockReader::AfterEnd);
  }
  const std::size_t before = bytes_.size();
  // Further lines of length zero are tolerated. Any other data would have been appended by now, so
  // it is cut off again before the block closes.
  if (DecodeLine(line) == std::size_t(0)) return kMine;
  bytes_.resize(before);
  return Close();
}

BlockReader::Answer BlockReader::DataEnded(std::string_view line) {
  const auto check = ParseCheckLine(line);
  // Without an "end" line only a section checksum can belong here; one for the whole file closes
  // the block.
  return line.empty() || (check && !check->whole_file && TakeCheck(line)) ? kMine : Close();
}

BlockReader::Answer BlockReader::AfterEnd(std::string_view line) {
  return line.empty() || TakeCheck(line) ? kMine : Close();
}

BlockReader::Answer BlockReader::InBinHex(std::string_view line) {
  begin_seen_ |= line.starts_with(':');
  // Until a line starts with ":", nothing but blank lines may follow the announcement.
  if (!begin_seen_ && !line.empty()) {
    header_kind_ = PieceHeader::kNone;  // The text only quotes that line.
    header_seen_ = false;
    return GoBack();
  }
  if (!binhex_.AtEnd()) binhex_.Decode(line, bytes_);
  // The block opens with the first decoded bytes, and the name is chosen just before that, because
  // OpenBlock and StoreBlock follow from Accept.
  if (!block_open_ && !bytes_.empty()) {
    if (name_.empty()) name_ = binhex_.FileName().empty() ? "binhex.dat" : MakeSafeFileName(binhex_.FileName()).name;
    encoding_ = kBinHex;
    Accept();
  }
  if (bytes_.size() >= kWrittenAtOnce) FlushBytes();
  // The decoder may be done before the text is, so lines are taken until a blank one or a closing
  // ":".
  if (binhex_.AtEnd() && (line.empty() || Trim(line).ends_with(':'))) {
    end_seen_ = true;
    return GoOn(&BlockReader::BinHexEnded);
  }
  return kMine;
}

BlockReader::Answer BlockReader::BinHexEnded(std::string_view line) { return line.empty() ? kMine : Close(); }

BlockReader::Answer BlockReader::GoOn(Handler handler, Answer answer) {
  handler_ = handler;
  blank_absorbed_ = false;
  return answer;
}

void BlockReader::Remember() { known_ = {table_, name_, encoding_}; }

// Goes back to the last Remember. Bytes are thrown away, so this is only for blocks that have not
// been accepted.
void BlockReader::Restore() {
  table_ = known_.table;
  name_ = known_.name;
  encoding_ = known_.encoding;
  bytes_.clear();
  section_sum_ = 0;
  section_size_ = 0;
}

BlockReader::Answer BlockReader::GoBack() {
  Restore();
  probation_ = 0;
  begin_seen_ = false;
  return GoOn(&BlockReader::Idle, kAgain);
}

BlockReader::Answer BlockReader::Close() {
  CloseBlock();
  return kAgain;
}

void BlockReader::CloseBlock() {
  // Lines were taken but no block came of them, so their traces are undone. The kAgain of GoBack
  // isn't needed here.
  if (!block_open_ && handler_ != &BlockReader::Idle) GoBack();
  if (block_open_) {
    FlushBytes();
    // Counters in subjects also count the files of a series.
    if (begin_seen_ && end_seen_ && !HoldsParts()) part_ = 0;
    StoreBlock();
    // StoreBlock needs the number of the part just read. Afterwards it moves on, so that a next
    // section without a header continues the count: part 0 is followed by 1.
    ++part_;
    block_open_ = false;
    block_closed_ = true;
  }
  handler_ = &BlockReader::Idle;
  begin_seen_ = false;
  header_seen_ = false;
  section_sum_ = 0;
  section_size_ = 0;
  section_check_.reset();
}

void BlockReader::EndText() {
  CloseBlock();
  part_ = kNoPart;
  block_closed_ = false;
  end_seen_ = false;
}

// One empty line may stand anywhere; a second one ends what was open.
bool BlockReader::AbsorbsBlank(std::string_view line) {
  // A blank line is absorbed only if the one before it was not, and a line with text starts this
  // afresh. Changing the state through GoOn does so too.
  blank_absorbed_ = line.empty() && !blank_absorbed_;
  return blank_absorbed_;
}

bool BlockReader::TakeBegin(std::string_view line) {
  const auto name = ParseBeginLine(line);
  if (!name) return false;
  Remember();
  name_ = *name;
  name_wrapped_ = false;
  begin_seen_ = true;
  CountLine(line);
  return true;
}

bool BlockReader::TakeHeader(std::string_view line) {
  if (header_seen_ || header_kind_ == PieceHeader::kBinHex) return false;
  auto header = ParsePieceHeader(line, header_kind_);
  if (!header) return false;
  const std::string& known = header_name_.empty() ? name_ : header_name_;
  // The tests come before the first assignment, so a header that is refused, such as one for
  // another file, changes nothing.
  if (!known.empty() && !SameFileName(header->kind, known, header->name)) return false;
  if (header->encoding != 0 && encoding_ != kUnknown && header->encoding != encoding_) return false;
  if (header->encoding != 0) encoding_ = Encoding(header->encoding);
  header_kind_ = header->kind;
  if (header_name_.empty()) header_name_ = header->name;
  if (name_.empty()) name_ = header->name;
  part_ = header->part;
  header_seen_ = true;
  block_closed_ = false;
  return true;
}

// Each counts once.
bool BlockReader::TakeCheck(std::string_view line) {
  const auto check = ParseCheckLine(line);
  if (!check) return false;
  if (!check->whole_file) {
    if (section_check_) return false;
    section_check_ = check;
    return true;
  }
  // A line with a sum is refused if a sum is known already, one with a size alone if a size is
  // known. A refused line ends the block in AfterEnd.
  if (check->sum ? file_sum_.has_value() : file_size_.has_value()) return false;
  if (check->sum) file_sum_ = check->sum;
  file_size_ = check->size;
  return true;
}

std::optional<std::size_t> BlockReader::StartBlock(std::string_view line) {
  if (encoding_ == kUuencode && table_.kind() != DecodeTable::kUuencode) table_.UseUuencode();
  if (encoding_ == kXxencode && table_.kind() != DecodeTable::kXxencode) table_.UseXxencode();
  auto size = DecodeLine(line);
  // With the encoding still open, xxencode is tried after the current table has failed. If that
  // fails too, the uuencode table is put back for the next attempt.
  if (!size && encoding_ == kUnknown && !HoldsParts()) {
    table_.UseXxencode();
    size = DecodeLine(line);
    if (!size) table_.UseUuencode();
  }
  if (size) encoding_ = Encoding(table_.kind());
  return size;
}

// Nothing means that the line is no data; zero means a valid line without bytes, which ends the
// data. Callers must keep the two apart.
std::optional<std::size_t> BlockReader::DecodeLine(std::string_view line) {
  const std::size_t before = bytes_.size();
  if (!table_.DecodeDataLine(line, bytes_)) return {};
  CountLine(line);
  return bytes_.size() - before;
}

void BlockReader::Accept() {
  probation_ = 0;
  // A block without a known part number counts as the first part.
  if (part_ == kNoPart) part_ = 0;
  block_open_ = true;
  OpenBlock();
}

void BlockReader::CountLine(std::string_view line) {
  if (!sum_sections_) return;
  // Lines come without their ends, so a "\n" is added to the sum and 1 to the size, just as the
  // encoder counts its sections.
  section_sum_ = BsdSum("\n", BsdSum(line, section_sum_));
  section_size_ += std::uint32_t(line.size() + 1);
}

void BlockReader::FlushBytes() {
  if (!bytes_.empty()) WriteBytes(bytes_);
  bytes_.clear();
}

}  // namespace message
