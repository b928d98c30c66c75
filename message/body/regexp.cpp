#include "message/body/regexp.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "core/base/text.h"
#include "message/body/strings.h"
#include "platform/base/letters.h"

namespace message {
namespace {

constexpr std::size_t kLongestPattern = 65535;
constexpr int kGroups = 9;
constexpr std::size_t kShortPattern = 64;  // steps that take a character: one for each bit of Ways::next

}  // namespace

class RegExpCompiler {
 public:
  RegExpCompiler(RegExp& result, std::string_view pattern, bool fold_case)
      : result_(result), steps_(result.steps_), left_(pattern), fold_case_(fold_case) {}

  void Compile() {
    bool has_width;
    Expression(has_width);
    if (!left_.empty()) throw text::kRegExpUnmatchedGroup;
    steps_.push_back({Step::kDone});
  }

 private:
  using Step = RegExp::Step;
  using Set = RegExp::Set;

  bool At(std::string_view any) const { return !left_.empty() && any.find(left_[0]) != any.npos; }
  char Take() {
    const char c = left_[0];
    left_.remove_prefix(1);
    return fold_case_ ? ::ToLower(c) : c;
  }
  int Length(std::size_t begin) const { return int(steps_.size() - begin); }
  void Fork(std::size_t at, int jump) { steps_.insert(steps_.begin() + std::ptrdiff_t(at), {Step::kFork, 0, 0, jump}); }

  // Sets `has_width` if the expression always matches at least one character.
  void Expression(bool& has_width) {
    std::vector<std::size_t> ends;
    const bool is_whole = depth_ == 0;
    has_width = true;
    for (;;) {
      const std::size_t begin = steps_.size();
      bool branch_has_width = false;
      while (!left_.empty() && !At("|)")) branch_has_width |= Piece();
      has_width &= branch_has_width;
      if (is_whole) EndText();
      if (!At("|")) break;
      Take();
      Fork(begin, Length(begin) + 2);
      ends.push_back(steps_.size());
      steps_.push_back({Step::kJump});
    }
    for (std::size_t end : ends) steps_[end].jump = Length(end);
    if (is_whole && !ends.empty()) result_.required_.clear();
  }

  bool Piece() {
    const std::size_t begin = steps_.size();
    bool has_width = true;
    const std::optional<char> character = Atom(has_width);
    const char repeat = At("*+?") ? Take() : 0;
    if (repeat && !has_width && repeat != '?') throw text::kRegExpCouldBeEmpty;
    if (repeat == '+') {
      steps_.push_back({Step::kFork, 0, 0, -Length(begin)});
    } else if (repeat) {
      Fork(begin, Length(begin) + (repeat == '*' ? 2 : 1));
      if (repeat == '*') steps_.push_back({Step::kJump, 0, 0, -Length(begin)});
      has_width = false;
    }
    if (repeat && At("*+?")) throw text::kRegExpNested;

    if (depth_ == 0) {
      if (character && !repeat)
        text_ += *character;
      else
        EndText();
    }
    return has_width;
  }

  // The text that all matches have in common is the longest run of plain characters outside of groups.
  void EndText() {
    if (text_.size() > result_.required_.size()) result_.required_ = text_;
    text_.clear();
  }

  // Returns the character if the atom is a literal one.
  std::optional<char> Atom(bool& has_width) {
    char c = Take();
    switch (c) {
      case '^':
      case '$':
        steps_.push_back({c == '^' ? Step::kBegin : Step::kEnd});
        has_width = false;
        return {};
      case '.':
        AddSet(Set().set());
        return {};
      case '[':
        AddSet(ParseSet());
        return {};
      case '(':
        if (++groups_ > kGroups) throw text::kRegExpTooManyGroups;
        ++depth_;
        Expression(has_width);
        --depth_;
        if (!At(")")) throw text::kRegExpUnmatchedGroup;
        Take();
        return {};
      case '*':
      case '+':
      case '?':
        throw text::kRegExpFollowsNothing;
      case '\\': {
        if (left_.empty()) throw text::kRegExpTrailingBackslash;
        if (const Set set = Class(left_[0]); set.any()) {
          AddSet(set);
          left_.remove_prefix(1);
          return {};
        }
        c = TakeEscaped();
        break;
      }
    }
    steps_.push_back({Step::kCharacter, c});
    return c;
  }

  void AddSet(const Set& set) {
    steps_.push_back({Step::kSet, 0, std::uint32_t(result_.sets_.size())});
    result_.sets_.push_back(set);
  }

  // Empty when that letter stands for no class.
  static Set Class(char letter) {
    Set set;
    for (int i = 0; i < 256; ++i) {
      const char c = char(i);
      switch (core::ToLower(letter)) {
        case 'd':
          set[std::size_t(i)] = core::IsDigit(c);
          break;
        case 's':
          set[std::size_t(i)] = IsBlank(c);
          break;
        case 'w':
          set[std::size_t(i)] = core::IsDigit(c) || (core::ToLower(c) >= 'a' && core::ToLower(c) <= 'z') || c == '_';
          break;
      }
    }
    return set.any() && letter < 'a' ? ~set : set;
  }

  char TakeEscaped() {
    if (left_.empty()) throw text::kRegExpTrailingBackslash;
    constexpr std::string_view kLetters = "fnrt", kMeanings = "\f\n\r\t";
    const std::size_t found = kLetters.find(left_[0]);
    const char c = Take();
    return found == kLetters.npos ? c : kMeanings[found];
  }

  Set ParseSet() {
    Set set;
    const bool is_negated = At("^");
    if (is_negated) Take();
    int last = -1;  // the character that a range can begin with
    for (bool first = true; first || !At("]"); first = false) {
      if (left_.empty()) throw text::kRegExpUnmatchedSet;
      if (At("-") && last >= 0 && left_.size() > 1 && left_[1] != ']') {
        left_.remove_prefix(1);
        const int end = std::uint8_t(left_[0]);
        left_.remove_prefix(1);
        if (end < last) throw text::kRegExpInvalidRange;
        for (; last < end; ++last) Add(set, char(last));
        Add(set, char(end));
      } else if (At("\\")) {
        left_.remove_prefix(1);
        const Set known = left_.empty() || left_[0] < 'a' ? Set() : Class(left_[0]);
        set |= known;
        if (known.any()) {
          left_.remove_prefix(1);
          last = -1;
        } else {
          last = std::uint8_t(TakeEscaped());
          Add(set, char(last));
        }
      } else {
        last = std::uint8_t(left_[0]);
        left_.remove_prefix(1);
        Add(set, char(last));
      }
    }
    Take();
    return is_negated ? ~set : set;
  }

  void Add(Set& set, char c) const { set.set(std::uint8_t(fold_case_ ? ::ToLower(c) : c)); }

  RegExp& result_;
  std::vector<Step>& steps_;
  std::string_view left_;
  bool fold_case_;
  int groups_ = 0;
  int depth_ = 0;
  std::string text_;
};

bool RegExp::Compile(std::string_view pattern, bool fold_case) {
  *this = {};
  try {
    if (pattern.size() > kLongestPattern) throw text::kRegExpTooBig;
    RegExpCompiler(*this, pattern, fold_case).Compile();
  } catch (unsigned error) {
    *this = {};
    error_ = error;
  }
  only_text_ = !required_.empty() && steps_.size() == required_.size() + 1;
  if (!only_text_) FindWays();
  return error_ == 0;
}

bool RegExp::Match(std::string_view text) const {
  if (steps_.empty() || text.find(required_) == text.npos) return false;
  return only_text_ || (ways_.empty() ? MatchLong(text) : MatchShort(text));
}

void RegExp::FindWays() {
  for (std::uint32_t i = 0; i < steps_.size(); ++i)
    if (steps_[i].kind == Step::kCharacter || steps_[i].kind == Step::kSet) places_.push_back(i);
  if (places_.size() > kShortPattern || error_) return;
  for (std::uint32_t place : places_) ways_.push_back(WaysFrom(place + 1, false));
  ways_.push_back(WaysFrom(0, true));
  ways_.push_back(WaysFrom(0, false));
}

RegExp::Ways RegExp::WaysFrom(std::size_t step, bool at_begin) const {
  Ways ways;
  for (bool at_end : {false, true}) {
    std::vector<std::size_t> open{step};
    std::vector<bool> reached(steps_.size());
    while (!open.empty()) {
      const std::size_t at = open.back();
      open.pop_back();
      if (reached[at]) continue;
      reached[at] = true;
      switch (steps_[at].kind) {
        case Step::kCharacter:
        case Step::kSet:
          // Nothing follows the end.
          if (!at_end) ways.next |= std::uint64_t{1} << (std::ranges::lower_bound(places_, at) - places_.begin());
          break;
        case Step::kBegin:
          if (at_begin) open.push_back(at + 1);
          break;
        case Step::kEnd:
          if (at_end) open.push_back(at + 1);
          break;
        case Step::kFork:
          open.push_back(at + 1);
          [[fallthrough]];
        case Step::kJump:
          open.push_back(std::size_t(std::ptrdiff_t(at) + steps_[at].jump));
          break;
        case Step::kDone:
          (at_end ? ways.done_at_end : ways.done) = true;
          break;
      }
    }
  }
  return ways;
}

bool RegExp::MatchShort(std::string_view text) const {
  const Ways &first = ways_[places_.size()], &later = ways_[places_.size() + 1];
  if (first.done || (text.empty() && first.done_at_end)) return true;
  std::uint64_t now = first.next;
  for (std::size_t position = 0; position < text.size() && now; ++position) {
    if (now == later.next && steps_[0].kind == Step::kCharacter) {
      position = text.find(steps_[0].character, position);
      if (position == text.npos) return false;
    }
    const char c = text[position];
    const bool at_end = position + 1 == text.size();
    std::uint64_t next = later.next;
    for (; now; now &= now - 1) {
      const auto place = std::size_t(std::countr_zero(now));
      const Step& step = steps_[places_[place]];
      if (step.kind == Step::kSet ? !sets_[step.set][std::uint8_t(c)] : step.character != c) continue;
      const Ways& ways = ways_[place];
      if (ways.done || (at_end && ways.done_at_end)) return true;
      next |= ways.next;
    }
    now = next;
  }
  return later.done_at_end;
}

bool RegExp::MatchLong(std::string_view text) const {
  std::vector<std::uint32_t> now, next, open;                  // numbers of steps
  std::vector<std::size_t> reached(steps_.size(), text.npos);  // at which position a step was last
  bool is_done = false;
  auto add = [&](std::vector<std::uint32_t>& ways, std::uint32_t first, std::size_t position) {
    for (open.push_back(first); !open.empty();) {
      const std::uint32_t at = open.back();
      open.pop_back();
      if (reached[at] == position) continue;
      reached[at] = position;
      const Step& step = steps_[at];
      switch (step.kind) {
        case Step::kCharacter:
        case Step::kSet:
          ways.push_back(at);
          break;
        case Step::kBegin:
          if (position == 0) open.push_back(at + 1);
          break;
        case Step::kEnd:
          if (position == text.size()) open.push_back(at + 1);
          break;
        case Step::kFork:
          open.push_back(at + 1);
          [[fallthrough]];
        case Step::kJump:
          open.push_back(std::uint32_t(int(at) + step.jump));
          break;
        case Step::kDone:
          is_done = true;
          break;
      }
    }
  };

  for (std::size_t position = 0;; ++position) {
    if (now.empty() && position > 0 && steps_[0].kind == Step::kBegin) return false;
    if (now.empty() && steps_[0].kind == Step::kCharacter) {
      position = text.find(steps_[0].character, position);
      if (position == text.npos) return false;
    }
    add(now, 0, position);
    if (is_done) return true;
    if (position == text.size()) return false;
    next.clear();
    for (std::uint32_t at : now) {
      const Step& step = steps_[at];
      const char c = text[position];
      if (step.kind == Step::kSet ? sets_[step.set][std::uint8_t(c)] : step.character == c)
        add(next, at + 1, position + 1);
    }
    if (is_done) return true;
    now.swap(next);
  }
}

}  // namespace message
