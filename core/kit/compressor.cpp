#include "core/kit/compressor.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

#include "core/kit/compressor_dictionary.h"

namespace core {
namespace {

constexpr std::size_t kWindow = 4096;
constexpr std::size_t kLongest = 255;  // of matches and of runs of plain bytes
constexpr std::size_t kPiece = 4096;   // what the packed text is handed out in
constexpr std::size_t kBuffer = 65536;
// Pictures, archives and their Base64 don't get shorter. After a stretch that has gained nothing, the search for
// matches pauses, each time for twice as long.
constexpr std::size_t kStretch = 4096;
constexpr std::size_t kShortestPause = 16, kLongestPause = 256;  // in runs of kLongest bytes

std::string Preamble() {
  std::string preamble(kWindow - kDictionary.size(), '\0');
  return preamble += kDictionary;
}

// Where each string of two and of three bytes was seen last. Positions run on from one text to the next, so that
// nothing needs to be cleared: what stems from earlier texts lies outside of the window.
struct Occurrences {
  std::array<std::uint32_t, 1 << 16> pairs{};
  std::array<std::uint32_t, 1 << 15> triples{};       // by their hash
  std::array<std::uint32_t, kWindow> older_triple{};  // for each position in the window the one before, by hash
  std::uint32_t position = 2 * kWindow;
};

class Compressor {
 public:
  Compressor(const PieceReader& read, const PieceWriter& write) : read_(read), write_(write), buffer_(kBuffer) {
    thread_local const auto seen = std::make_unique<Occurrences>();
    seen_ = seen.get();
    seen_->position += 2 * kWindow;
    const std::string preamble = Preamble();
    std::copy(preamble.begin(), preamble.end(), buffer_.begin());
  }

  PackResult Run() {
    if (!Fill()) return PackResult::kReadFailed;
    // Matches can begin anywhere in the dictionary but at its last character.
    at_ -= kDictionary.size();
    Advance(kDictionary.size() - 1);
    ++at_;
    ++seen_->position;
    BeginStretch();
    while (Fill()) {
      if (Ahead() == 0) {
        if (!packed_.empty()) write_(packed_);
        return PackResult::kDone;
      }
      if (seen_->position - stretch_text_ >= kStretch) EndStretch();
      if (runs_to_pass_ > 0 && Ahead() >= kLongest) {
        PassRun();
        continue;
      }
      const Match match = Ahead() > 1 ? FindMatch() : Match();
      if (match.length >= 2) {
        PutMatch(match, false);
        Advance(match.length);
      } else {
        PlainRun();
      }
    }
    return PackResult::kReadFailed;
  }

 private:
  struct Match {
    std::size_t length = 1;
    std::size_t distance = 0;
  };

  std::size_t Ahead() const { return end_ - at_; }
  std::uint8_t Byte(std::size_t at) const { return std::uint8_t(buffer_[at]); }
  std::size_t Pair(std::size_t at) const { return std::size_t(Byte(at)) << 8 | Byte(at + 1); }
  std::size_t Triple(std::size_t at) const {
    return ((std::uint32_t(Pair(at)) << 8 | Byte(at + 2)) * 0x9E3779B1u) >> 17;
  }

  // Reads more input unless a whole run and a match after it are already buffered.
  bool Fill() {
    if (input_ended_ || Ahead() >= 2 * kLongest) return true;
    const std::size_t passed = at_ - kWindow;
    std::memmove(buffer_.data(), buffer_.data() + passed, end_ - passed);
    at_ -= passed;
    end_ -= passed;
    while (end_ < kBuffer) {
      if (piece_.empty()) {
        const std::optional<std::string_view> piece = read_();
        if (!piece) return false;
        if (piece->empty()) {
          input_ended_ = true;
          return true;
        }
        piece_ = *piece;
      }
      const std::size_t taken = piece_.copy(buffer_.data() + end_, kBuffer - end_);
      end_ += taken;
      piece_.remove_prefix(taken);
    }
    return true;
  }

  void Advance(std::size_t count) {
    for (; count > 0; --count, ++at_, ++seen_->position) {
      if (Ahead() >= 3) {
        std::uint32_t& newest = seen_->triples[Triple(at_)];
        seen_->older_triple[seen_->position % kWindow] = newest;
        newest = seen_->position;
      }
      if (Ahead() >= 2) seen_->pairs[Pair(at_)] = seen_->position;
    }
  }

  std::size_t EqualBytes(std::size_t a, std::size_t b, std::size_t longest) const {
    std::size_t count = 0;
    while (count < longest && buffer_[a + count] == buffer_[b + count]) ++count;
    return count;
  }

  // Finds the longest match, and among equals the nearest.
  Match FindMatch() const {
    const std::size_t longest = std::min(Ahead(), kLongest);
    const std::uint32_t position = seen_->position;
    Match best;
    if (longest >= 3) {
      std::uint32_t distance = 0;
      for (std::uint32_t candidate = seen_->triples[Triple(at_)];;
           candidate = seen_->older_triple[candidate % kWindow]) {
        const std::uint32_t next = position - candidate;
        if (next <= distance || next > kWindow) break;
        distance = next;
        const std::size_t from = at_ - distance;
        if (buffer_[from + best.length] != buffer_[at_ + best.length]) continue;
        const std::size_t length = EqualBytes(from, at_, longest);
        if (length < 3 || length <= best.length) continue;
        best = {length, distance};
        if (length == longest) return best;
      }
    }
    const std::uint32_t distance = position - seen_->pairs[Pair(at_)];
    if (best.length < 2 && distance <= kWindow && Pair(at_ - distance) == Pair(at_)) best = {2, distance};
    return best;
  }

  void PlainRun() {
    std::size_t length = 0;
    for (;;) {
      Advance(1);
      ++length;
      if (Ahead() < 3) {  // only at the end of the input
        const std::size_t rest = std::min(Ahead(), kLongest - length);
        Advance(rest);
        return PutPlain(length + rest);
      }
      if (length == kLongest) return PutPlain(length);
      const Match match = FindMatch();
      if (match.length >= 3) {
        PutPlain(length);
        PutMatch(match, true);
        return Advance(match.length);
      }
    }
  }

  void BeginStretch() {
    stretch_text_ = seen_->position;
    stretch_packed_ = handed_out_ + packed_.size();
  }

  void EndStretch() {
    const std::size_t text = seen_->position - stretch_text_;
    const std::size_t packed = handed_out_ + packed_.size() - stretch_packed_;
    pause_ = packed < text ? 0 : std::clamp(2 * pause_, kShortestPause, kLongestPause);
    runs_to_pass_ = pause_;
    BeginStretch();
  }

  // Stores a run as it is. Later matches can't begin in it.
  void PassRun() {
    --runs_to_pass_;
    at_ += kLongest;
    seen_->position += kLongest;
    PutPlain(kLongest);
    BeginStretch();
  }

  void PutPlain(std::size_t length) {
    if (length > 15) packed_ += '\0';
    packed_ += char(length);
    packed_.append(buffer_.data() + at_ - length, length);
    HandOut();
  }

  void PutMatch(Match match, bool behind_plain) {
    const std::size_t distance = match.distance - 1;
    const std::size_t short_code = match.length - (behind_plain ? 3 : 1);
    if (short_code < 15) {
      packed_ += char(short_code << 4 | distance >> 8);
    } else {
      packed_ += char(0xF0 | distance >> 8);
      packed_ += char(match.length);
    }
    packed_ += char(distance);
    HandOut();
  }

  void HandOut() {
    if (packed_.size() < kPiece) return;
    write_(std::string_view(packed_).substr(0, kPiece));
    packed_.erase(0, kPiece);
    handed_out_ += kPiece;
  }

  const PieceReader& read_;
  const PieceWriter& write_;
  Occurrences* seen_;
  std::vector<char> buffer_;  // at least a window behind the current byte
  std::size_t at_ = kWindow, end_ = kWindow;
  std::string_view piece_;  // of the input, not yet in the buffer
  bool input_ended_ = false;
  std::string packed_;
  std::size_t handed_out_ = 0;
  std::uint32_t stretch_text_ = 0;  // the position where the stretch begins
  std::size_t stretch_packed_ = 0;  // how much was packed before it
  std::size_t pause_ = 0, runs_to_pass_ = 0;
};

class Expander {
 public:
  Expander(const PieceReader& read, const PieceWriter& write)
      : read_(read), write_(write), packed_(kBuffer + kLongestToken), text_(kBuffer + kLongestToken) {
    const std::string preamble = Preamble();
    std::copy(preamble.begin(), preamble.end(), text_.begin());
  }

  PackResult Run() {
    for (;;) {
      if (!Fill()) return PackResult::kReadFailed;
      const bool is_sound = ExpandTokens();
      HandOut();
      if (!is_sound) return PackResult::kCutOff;
      if (at_ == packed_end_) return PackResult::kDone;
    }
  }

 private:
  static constexpr std::size_t kStep = 16;
  static constexpr std::size_t kLongestToken = 2 * kLongest + 2 * kStep;

  bool Fill() {
    std::copy(packed_.begin() + std::ptrdiff_t(at_), packed_.begin() + std::ptrdiff_t(packed_end_), packed_.begin());
    packed_end_ -= std::exchange(at_, 0);
    while (!input_ended_ && packed_end_ < kBuffer) {
      if (piece_.empty()) {
        const std::optional<std::string_view> piece = read_();
        if (!piece) return false;
        piece_ = *piece;
        input_ended_ = piece_.empty();
      }
      const std::size_t taken = piece_.copy(packed_.data() + packed_end_, kBuffer - packed_end_);
      packed_end_ += taken;
      piece_.remove_prefix(taken);
    }
    return true;
  }

  // Expands as many tokens as the buffers hold. Returns false if the last one is incomplete.
  bool ExpandTokens() {
    const char* const packed_end = packed_.data() + packed_end_;
    const char* const last_token = input_ended_ ? packed_end : packed_end - kLongestToken;
    const char* const last_text = text_.data() + kBuffer;
    const char* packed = packed_.data() + at_;
    char* text = text_.data() + text_end_;
    auto next = [&] { return std::size_t(std::uint8_t(*packed++)); };
    while (packed < last_token && text < last_text) {
      at_ = std::size_t(packed - packed_.data());
      text_end_ = std::size_t(text - text_.data());
      std::size_t first = next();
      std::size_t base = 1;
      if (first < 0x10) {
        const std::size_t length = first ? first : next();
        if (packed + length > packed_end) return false;
        Copy(text, packed, length);
        text += length;
        packed += length;
        if (length == kLongest || packed == packed_end) continue;
        first = next();
        base = 3;
      }
      const std::size_t length = first < 0xF0 ? (first >> 4) + base : next();
      const std::size_t distance = ((first & 15) << 8 | next()) + 1;
      if (packed > packed_end) return false;
      if (distance >= kStep)
        Copy(text, text - distance, length);
      else
        for (std::size_t i = 0; i < length; ++i) text[i] = text[i - distance];  // repeats what it has just written
      text += length;
    }
    at_ = std::size_t(packed - packed_.data());
    text_end_ = std::size_t(text - text_.data());
    return true;
  }

  // May write a little too much: the next one writes over it.
  static void Copy(char* to, const char* from, std::size_t length) {
    for (const char* end = to + length; to < end; to += kStep, from += kStep) std::memcpy(to, from, kStep);
  }

  // Keeps the window.
  void HandOut() {
    if (text_end_ > kWindow) write_({text_.data() + kWindow, text_end_ - kWindow});
    std::memmove(text_.data(), text_.data() + text_end_ - kWindow, kWindow);
    text_end_ = kWindow;
  }

  const PieceReader& read_;
  const PieceWriter& write_;
  std::string_view piece_;  // of the input, not yet in the buffer
  bool input_ended_ = false;
  std::vector<char> packed_, text_;
  std::size_t at_ = 0, packed_end_ = 0;  // in the packed text
  std::size_t text_end_ = kWindow;       // the window, then what is not handed out yet
};

PieceReader ReadOnce(std::string_view text) {
  return [text]() mutable { return std::optional(std::exchange(text, {})); };
}

}  // namespace

PackResult KitCompress(const PieceReader& read, const PieceWriter& write) { return Compressor(read, write).Run(); }

PackResult KitExpand(const PieceReader& read, const PieceWriter& write) { return Expander(read, write).Run(); }

std::string KitCompress(std::string_view text) {
  std::string packed;
  (void)KitCompress(ReadOnce(text), [&](std::string_view piece) { packed += piece; });  // reading can't fail
  return packed;
}

std::optional<std::string> KitExpand(std::string_view packed) {
  std::string text;
  if (KitExpand(ReadOnce(packed), [&](std::string_view piece) { text += piece; }) != PackResult::kDone) return {};
  return text;
}

}  // namespace core
