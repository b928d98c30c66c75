/*
 * Expands a text from a head of length, checksum and mode byte, followed by stored bytes or a
 * stream of bits. Expand turns the mode into flags for an Expander, whose constructor sets up the
 * code tables and whose Run writes literal runs and matches with earlier text. Both draw on one
 * BitReader, so tables have to be read in exactly the order in which the stream holds them. Format
 * errors are thrown as ExpandResult and become the return value in ExpandBundle.
 */
#include "core/kit/expand_bundle.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <span>
#include <vector>

namespace core {
namespace {

using Symbols = std::vector<std::uint16_t>;

// Takes whole bytes for the head, then bits from the highest down. A new byte is fetched only when
// a bit is needed, so asking for 0 bits reads nothing.
class BitReader {
 public:
  explicit BitReader(std::string_view bytes) : bytes_(bytes) {}

  std::uint8_t Byte() {
    if (bytes_.empty()) throw ExpandResult::kTooShort;
    auto byte = std::uint8_t(bytes_[0]);
    bytes_.remove_prefix(1);
    return byte;
  }
  std::string_view Rest() const { return bytes_; }
  void Begin(std::uint8_t bits, int count) {  // what the mode byte had room for
    current_ = bits;
    left_ = count;
  }
  std::uint32_t Bits(int count) {
    std::uint32_t value = 0;
    for (; count > 0; --count) {
      if (left_ == 0) Begin(Byte(), 8);
      value = value << 1 | (current_ >> --left_ & 1);
    }
    return value;
  }
  // A number up to the greatest one, in no more bits than that needs.
  std::uint32_t UpTo(std::uint32_t greatest) {
    // For a greatest of 5 this takes 3 bits and refuses 6 and 7. For 0 it takes none.
    std::uint32_t value = Bits(int(std::bit_width(greatest)));
    if (value > greatest) throw ExpandResult::kBadFormat;
    return value;
  }

 private:
  std::string_view bytes_;
  std::uint8_t current_ = 0;
  int left_ = 0;
};

// Symbols by the length of their codes; codes of one length count upwards.
class CodeTable {
 public:
  struct FixedGroup {
    int length, count;
  };

  // The symbols 0, 1, 2... in order.
  explicit CodeTable(std::span<const FixedGroup> groups) {
    std::uint16_t symbol = 0;
    for (const auto& [length, count] : groups) {
      Symbols symbols;
      for (int i = 0; i < count; ++i) symbols.push_back(symbol++);
      groups_.push_back({length, std::move(symbols)});
    }
  }

  // Reads a table from the stream.
  CodeTable(BitReader& in, std::uint32_t symbol_count) {
    std::uint32_t last = in.UpTo(symbol_count - 1), first = in.UpTo(last), span = last - first;
    Symbols candidates;
    for (std::uint32_t symbol = first; symbol <= last; ++symbol) candidates.push_back(std::uint16_t(symbol));
    // One symbol gets a code of length 0, which Read finds without taking a bit; two symbols get
    // one bit each.
    if (span <= 1) {
      groups_.push_back({int(span), candidates});
      return;
    }
    // At most as many symbols as there are candidates. Both numbers shrink by the same count
    // below, so candidates can't run out while some are missing.
    std::uint32_t missing = in.UpTo(span) + 1;
    int width = int(in.Bits(2)) + 2;
    while (missing > 0) {
      int length = int(in.Bits(width)) + 1;
      std::uint32_t count = in.UpTo(std::uint32_t(candidates.size()) - 1) + 1;
      if (count > missing) throw ExpandResult::kBadFormat;
      missing -= count;
      // Groups go in at the front and the sort is stable, so among groups of equal length the one
      // read last gets the lowest codes.
      groups_.insert(groups_.begin(), {length, Choose(in, candidates, count)});
    }
    std::ranges::stable_sort(groups_, {}, &Group::length);
  }

  // Keeps the value relative to the first code of the current length. With kSteep, the bits 101
  // give 1, which is past the single symbol of length 1 and leaves 0; two more bits make it 1, the
  // second symbol of length 3, which is 2. A further group of the same length takes no bits.
  std::uint32_t Read(BitReader& in) const {
    std::uint64_t value = 0;
    int length = 0;
    for (const Group& group : groups_) {
      value = value << (group.length - length) | in.Bits(group.length - length);
      length = group.length;
      if (value < group.symbols.size()) return group.symbols[value];
      value -= group.symbols.size();
    }
    // Lengths that were sent may leave codes without a symbol.
    throw ExpandResult::kBadFormat;
  }

 private:
  struct Group {
    int length;
    Symbols symbols;
  };

  // Moves that many symbols out of the candidates. Each choice says how many to pass over first.
  static Symbols Choose(BitReader& in, Symbols& candidates, std::uint32_t count) {
    std::uint32_t spare = std::uint32_t(candidates.size()) - count;
    enum class Coding { kNotRead, kUnary, kBinary } coding = Coding::kNotRead;
    Symbols chosen;
    auto at = candidates.begin();
    while (chosen.size() < count) {
      std::uint32_t skip = 0;
      // The bit for the coding comes once, before the second choice, and only if something can
      // still be skipped. The first skip is therefore always binary.
      if (spare > 0 && !chosen.empty() && coding == Coding::kNotRead)
        coding = in.Bits(1) ? Coding::kUnary : Coding::kBinary;
      if (spare > 0 && coding == Coding::kUnary) {
        while (in.Bits(1) == 0)
          if (++skip > spare) throw ExpandResult::kBadFormat;
      } else if (spare > 0) {
        skip = in.UpTo(spare);
      }
      spare -= skip;
      at += skip;
      chosen.push_back(*at);
      at = candidates.erase(at);
    }
    return chosen;
  }

  std::vector<Group> groups_;
};

constexpr CodeTable::FixedGroup kSteep[] = {{1, 1}, {3, 2}, {5, 4}, {7, 8}, {9, 16}, {11, 35}, {12, 58}};
constexpr CodeTable::FixedGroup kSteepest[] = {{1, 1}, {2, 1}, {4, 2}, {6, 4}, {8, 8}, {10, 16}, {12, 36}, {13, 56}};
constexpr CodeTable::FixedGroup kFlat[] = {{3, 4}, {5, 8}, {7, 16}, {9, 32}, {10, 64}};
constexpr CodeTable::FixedGroup kDistances[] = {{3, 1}, {5, 4}, {6, 5}, {7, 20}, {8, 74}, {9, 92}, {10, 36}, {11, 24}};
constexpr CodeTable::FixedGroup kEightBits[] = {{8, 256}};
constexpr CodeTable::FixedGroup kSevenBits[] = {{7, 128}};
constexpr std::uint32_t kLengthSymbols = 124;

// The codes for the lengths of literal runs, of matches with earlier text, and of those right behind a run.
enum class Source { kFixed, kSent, kAsMatches };
struct LengthTables {
  Source runs, matches, after_run;
};
// By the last three bits of the mode.
constexpr LengthTables kLengthTables[] = {
    {Source::kFixed, Source::kFixed, Source::kFixed},     // 000
    {Source::kSent, Source::kFixed, Source::kFixed},      // 001
    {Source::kFixed, Source::kSent, Source::kFixed},      // 010
    {Source::kFixed, Source::kFixed, Source::kSent},      // 011
    {Source::kFixed, Source::kSent, Source::kAsMatches},  // 100
    {Source::kSent, Source::kSent, Source::kAsMatches},   // 101
    {Source::kFixed, Source::kSent, Source::kSent},       // 110
    {Source::kSent, Source::kSent, Source::kSent},        // 111
};

class Expander {
 public:
  Expander(BitReader& in, std::uint32_t total, std::uint32_t window, int flags, std::string& text)
      : in_(in), total_(total), window_(window), text_(text) {
    if (flags & 0x08) literals_.emplace(in, 256);
    if (flags & 0x10) {
      std::uint32_t greatest = std::min(total, window) - 1;
      // Leaves at most 8 bits for the high part, so its table has up to 256 symbols. A total of
      // 1000 gives a greatest of 999, 2 low bits and 250 high symbols.
      low_bits_ = std::max(int(std::bit_width(greatest)) - 8, 0);
      if (low_bits_ > 0) low_.emplace(in, 1u << low_bits_);
      high_.emplace(in, (greatest >> low_bits_) + 1);
    } else {
      limit_ = 256;
      high_.emplace(kDistances);
    }
    if (!literals_) literals_.emplace(flags & 0x40 ? std::span<const Fixed>(kSevenBits) : kEightBits);

    const LengthTables& lengths = kLengthTables[flags & 7];
    const bool second = flags & 0x20;
    const auto table = [&](Source source, std::span<const Fixed> first_choice, std::span<const Fixed> second_choice) {
      // Copies the table for matches, which therefore has to be set before the one for lengths
      // after a run.
      if (source == Source::kAsMatches) return *match_lengths_;
      return source == Source::kSent ? CodeTable(in, kLengthSymbols) : CodeTable(second ? second_choice : first_choice);
    };
    run_lengths_ = table(lengths.runs, kSteep, kFlat);
    match_lengths_ = table(lengths.matches, kFlat, kSteepest);
    lengths_after_run_ = table(lengths.after_run, kFlat, kSteep);
  }

  void Run() {
    while (text_.size() < total_) {
      // Symbol 0 announces a literal run, others a match of at least 2 bytes.
      std::uint32_t length = match_lengths_->Read(in_);
      if (length > 0) {
        Match(length + 1);
        continue;
      }
      std::uint32_t run = run_lengths_->Read(in_) + 1;
      CheckRoom(run);
      for (std::uint32_t i = 0; i < run; ++i) text_ += char(literals_->Read(in_));
      // A run of the full 124 bytes may be continued by another run, so no match is implied behind
      // it. After a shorter one a match of 3 bytes or more follows, unless the text is complete.
      if (run < kLengthSymbols && text_.size() < total_) Match(lengths_after_run_->Read(in_) + 3);
    }
  }

 private:
  using Fixed = CodeTable::FixedGroup;

  void CheckRoom(std::uint32_t length) {
    // The text never grows past the total, so the subtraction can't wrap.
    if (length > total_ - text_.size()) throw ExpandResult::kBadFormat;
  }

  void Match(std::uint32_t length) {
    CheckRoom(length);
    // The largest possible distance grows with the length of the text so far.
    while (limit_ > 0 && text_.size() > limit_ && limit_ * 2 < window_) {
      ++low_bits_;
      limit_ *= 2;
    }
    std::uint32_t low = low_ ? low_->Read(in_) : limit_ > 0 ? in_.Bits(low_bits_) : 0;
    std::size_t distance = (high_->Read(in_) << low_bits_ | low) + 1;
    if (distance > text_.size()) throw ExpandResult::kBadFormat;
    // Goes byte by byte because a match may overlap its own output: distance 1 repeats the last
    // byte.
    for (; length > 0; --length) text_ += text_[text_.size() - distance];
  }

  BitReader& in_;
  std::uint32_t total_, window_;
  std::string& text_;
  std::optional<CodeTable> literals_, low_, high_, run_lengths_, match_lengths_, lengths_after_run_;
  int low_bits_ = 0;
  std::uint32_t limit_ = 0;  // of the text up to which the low bits suffice; 0 when their table was sent
};

// The ranges join without gap or overlap: one byte gives 1 to 128, two give 129 to 16512, and so
// on. The result is never 0, which the Expander needs when it takes 1 from the total.
std::uint32_t ReadLength(BitReader& in) {
  std::uint32_t first = in.Byte();
  if (first < 0x80) return first + 1;
  int more = first < 0xC0 ? 1 : first < 0xE0 ? 2 : 3;
  std::uint32_t length = first & (more == 1 ? 0x3F : 0x1F);
  for (int i = 0; i < more; ++i) length = length << 8 | in.Byte();
  constexpr std::uint32_t kLeast[] = {0, 0x81, 0x4081, 0x204081};
  return length + kLeast[more];
}

void Expand(BitReader in, std::size_t limit, std::string& text) {
  constexpr std::uint32_t kWindow = 32764, kShortWindow = 12288;
  std::uint32_t total = ReadLength(in);
  // Checked before anything is written, so the length in the head can't make the text outgrow the
  // limit.
  if (total > limit) throw ExpandResult::kTooLong;
  int high = in.Byte(), checksum = high << 8 | in.Byte();
  int mode = in.Byte();
  if (mode == 0xF7) {
    text = in.Rest();
    if (text.size() < total) throw ExpandResult::kTooShort;
    if (text.size() > total) throw ExpandResult::kTooLong;
  } else if (mode >= 0xC8 && mode <= 0xCB) {
    // The two low bits of the mode become the flags 0x20 and 0x40; no tables are sent.
    Expander(in, total, kShortWindow, (mode & 3) << 5, text).Run();
  } else if (mode < 0x80) {
    // The low five bits of the mode are already the start of the stream, so they have to be in
    // place before the Expander reads.
    in.Begin(std::uint8_t(mode & 0x1F), 5);
    Expander(in, total, kWindow, mode & 0x60, text).Run();
  } else {
    // Refuses seven-bit literals together with a sent literal table, and the second set of fixed
    // length tables when none would be used. 0xC8 to 0xCB and 0xF7 match these patterns too, so
    // they have to be handled above.
    if ((mode & 0xC8) == 0xC8 || (mode & 0xA7) == 0xA7) throw ExpandResult::kBadFormat;
    Expander(in, total, kWindow, mode, text).Run();
  }
  if (BundleChecksum(text) != checksum) throw ExpandResult::kBadChecksum;
}

}  // namespace

// On an error the text keeps what was expanded so far. It is cleared before reading, so the packed
// bytes must not lie in it.
ExpandResult ExpandBundle(std::string_view packed, std::size_t limit, std::string& text) {
  text.clear();
  try {
    Expand(BitReader(packed), limit, text);
    return ExpandResult::kDone;
  } catch (ExpandResult error) {
    return error;
  }
}

// A 16-bit CRC with the polynomial 0x1021, highest bit first, starting from all ones and inverted
// at the end. An empty text gives 0.
std::uint16_t BundleChecksum(std::string_view text) {
  std::uint16_t crc = 0xFFFF;
  for (char c : text) {
    crc ^= std::uint16_t(std::uint8_t(c) << 8);
    for (int bit = 0; bit < 8; ++bit) crc = std::uint16_t(crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0));
  }
  return std::uint16_t(~crc);
}

}  // namespace core
