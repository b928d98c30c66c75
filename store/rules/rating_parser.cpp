// The grammar of a service's description. Keywords are read in any case.
//
//   service      := "-" "(" "rating-service" string ")"
//                 | "(" "(" "PICS-version" number ")" "(" "rating-system" string ")" "(" "rating-service" string ")"
//                   { "(" option ")" } "(" category ")" { "(" category ")" } ")"
//   option       := "default" { "(" value ")" } | "extension" extension | ( "description" | "icon" | "name" ) string
//   category     := "category" "(" "transmit-as" string ")"
//                   { "(" ( category | "label" label | ( "description" | "icon" | "name" ) string
//                         | ( "suggest-value" | "limit-value" ) signed | value ) ")" }
//   label        := "(" "name" string ")" [ "(" "description" string ")" ] "(" "value" signed ")" [ "(" "icon" string
//   ")" ] value        := "extension" extension | ( "max" | "min" ) ( signed | [ sign ] "inf" )
//                 | ( "integer" | "label-only" | "multivalue" | "unordered" ) ( "true" | "t" | "false" | "f" )
//   extension    := "(" ( "optional" | "mandatory" ) string { anything } ")"
#include <algorithm>
#include <charconv>
#include <initializer_list>

#include "core/base/text.h"
#include "store/rules/rating_services.h"
#include "store/rules/strings.h"

namespace store {

namespace {

// A category with more labels is still read to its end, but makes the service unsupported.
constexpr std::size_t kMostLabels = 10;
constexpr int kDeepest = 20;

// Reads the description by recursive descent, with one token of lookahead in `token_` and `kind_`.
// Methods named after a rule of the grammar consume just that rule, and the caller sees to the
// brackets around it. Whatever is consumed passes through Take, which also builds the tidied text
// of the result. A parser serves for one text, as Parse moves the result out.
class RatingParser {
 public:
  explicit RatingParser(std::string_view text) : left_(text) {}

  ParsedRatingService Parse() {
    try {
      Next();
      Service();
      // The service has been read in full here, and `unsupported` tells this outcome from a syntax
      // error.
      if (result_.unsupported) result_.error = text::kUnsupportedRatingFeature;
    } catch (SyntaxError) {
      result_.error = text::kInvalidRatingFile;
      // A syntax error outweighs any unsupported feature met before it. What was read of the
      // service up to then stays in the result.
      result_.unsupported = 0;
    }
    return std::move(result_);
  }

 private:
  struct SyntaxError {};
  enum Kind { kBracket, kSign, kNumber, kString, kWord, kEnd };

  // Each rule within another one costs some of the stack.
  class Level {
   public:
    explicit Level(int& depth) : depth_(depth) {
      // Twenty levels are allowed, and the next one throws. The destructor doesn't run then, but
      // the error ends the parsing anyway.
      if (++depth_ > kDeepest) throw SyntaxError();
    }
    ~Level() { --depth_; }

   private:
    int& depth_;
  };

  static bool IsLetter(char c) { return core::ToLower(c) >= 'a' && core::ToLower(c) <= 'z'; }

  void Next() {
    // The explicit length of 6 makes the zero character one of the blanks. If nothing but blanks
    // is left, the search gives npos, and min() turns that into the whole rest.
    left_.remove_prefix(std::min(left_.find_first_not_of(std::string_view(" \t\r\n\f\0", 6)), left_.size()));
    std::size_t length = 1;
    if (left_.empty()) {
      kind_ = kEnd;
      token_ = {};
      return;
    }
    char c = left_.front();
    if (c == '(' || c == ')') {
      kind_ = kBracket;
    } else if (c == '+' || c == '-') {
      kind_ = kSign;
    } else if (IsDigit(c)) {
      kind_ = kNumber;
      length = std::min(left_.find_first_not_of("0123456789"), left_.size());
      // A point belongs to the number only if a digit follows: "1.5" is one token, while "1."
      // gives "1" and then ".".
      if (length + 1 < left_.size() && left_[length] == '.' && IsDigit(left_[length + 1]))
        length = std::min(left_.find_first_not_of("0123456789", length + 1), left_.size());
    } else if (c == '"') {
      kind_ = kString;
      // Without a closing quote, npos + 1 wraps round to 0. There are no escapes: the next quote
      // ends the string.
      length = left_.find('"', 1) + 1;
      if (length == 0) throw SyntaxError();
    } else {
      // Hyphens continue a word, so "label-only" is one token. Any other character becomes a token
      // by itself, which no rule accepts outside an extension.
      kind_ = kWord;
      while (IsLetter(c) && length < left_.size() && (IsLetter(left_[length]) || left_[length] == '-')) ++length;
    }
    token_ = left_.substr(0, length);
    left_.remove_prefix(length);
  }

  // Puts the token into the text that is kept.
  void Take() {
    if (kind_ == kEnd) return;
    // Blanks are set anew, none beside a bracket or behind a sign: "( max  - 5 )" becomes "(max
    // -5)".
    if (needs_blank_ && kind_ != kBracket) result_.text += ' ';
    for (char c : token_)
      if (c != '\r' && c != '\n') result_.text += c;
    needs_blank_ = kind_ != kBracket && kind_ != kSign;
    Next();
  }

  // A string is never taken for a keyword or bracket, whatever it contains.
  bool Is(std::string_view token) const { return kind_ != kString && EqualsNoCase(token_, token); }
  bool Accept(std::string_view token) {
    if (!Is(token)) return false;
    Take();
    return true;
  }
  bool AcceptOneOf(std::initializer_list<std::string_view> tokens) {
    return std::ranges::any_of(tokens, [this](std::string_view token) { return Accept(token); });
  }
  void Expect(std::string_view token) {
    // At the end of the text a missing ")" is forgiven, so a description may lack its last
    // brackets.
    if (!Accept(token) && !(token == ")" && kind_ == kEnd)) throw SyntaxError();
  }

  std::string String() {
    if (kind_ != kString) throw SyntaxError();
    // The copy without quotes must be made before Take, which moves on to the next token.
    std::string text(token_.substr(1, token_.size() - 2));
    std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; });
    Take();
    return text;
  }
  std::string StringField(std::string_view name) {
    Expect("(");
    Expect(name);
    std::string text = String();
    Expect(")");
    return text;
  }
  double Signed() {
    // Looked up before the sign is consumed, because the token is gone afterwards.
    bool negative = Is("-");
    AcceptOneOf({"+", "-"});
    double number = 0;
    if (kind_ != kNumber) throw SyntaxError();
    std::from_chars(token_.data(), token_.data() + token_.size(), number);
    Take();
    return negative ? -number : number;
  }

  void Service() {
    RatingService& service = result_.service;
    if (Accept("-")) {
      service.deleted = true;
      service.url = StringField("rating-service");
    } else {
      Expect("(");
      Expect("(");
      Expect("PICS-version");
      // The version has to be a number, but its value isn't compared with anything.
      Signed();
      Expect(")");
      service.system = StringField("rating-system");
      service.url = StringField("rating-service");
      while (Accept("(")) {
        // Is() only peeks, since Category expects the keyword itself. Options must precede the
        // first category; one that comes later is a syntax error.
        if (Is("category"))
          Category(&service.categories);
        else if (service.categories.empty())
          Option();
        else
          throw SyntaxError();
        Expect(")");
      }
      if (service.categories.empty()) throw SyntaxError();
      Expect(")");
    }
    if (kind_ != kEnd) throw SyntaxError();
  }

  void Option() {
    if (Accept("default")) {
      while (Accept("(")) {
        Value();
        Expect(")");
      }
    } else if (Accept("description")) {
      result_.service.description = String();
    } else if (Accept("name")) {
      result_.service.name = String();
    } else if (Accept("icon")) {
      String();
    } else {
      Expect("extension");
      Extension();
    }
  }

  // Checks the form only: values aren't stored in the service and remain just in the kept text.
  void Value() {
    if (Accept("extension")) {
      Extension();
    } else if (AcceptOneOf({"max", "min"})) {
      AcceptOneOf({"+", "-"});
      if (!Accept("inf")) Signed();
    } else if (!AcceptOneOf({"integer", "label-only", "multivalue", "unordered"}) ||
               !AcceptOneOf({"true", "t", "false", "f"})) {
      throw SyntaxError();
    }
  }

  void Extension() {
    Expect("(");
    if (Accept("mandatory"))
      result_.unsupported = text::kMandatoryExtension;
    else
      Expect("optional");
    String();
    // Skips up to the bracket that closes the extension. In "(a (b)) )" the count goes 1, 2, 1, 0,
    // and the last bracket ends the loop. Brackets within strings don't count.
    for (int open = 0; kind_ != kEnd && (open > 0 || !Is(")")); Take()) open += Is("(") - Is(")");
    Expect(")");
  }

  void Category(std::vector<RatingCategory>* categories) {
    Level level(depth_);
    Expect("category");
    RatingCategory category;
    category.transmit_name = StringField("transmit-as");
    while (Accept("(")) {
      if (Is("category")) {
        result_.unsupported = text::kNestedCategories;
        // Nested categories are checked like others, then dropped for want of a list to go into.
        Category(nullptr);
      } else if (Accept("description")) {
        category.description = String();
      } else if (Accept("name")) {
        category.name = String();
      } else if (Accept("icon")) {
        String();
      } else if (Accept("label")) {
        RatingLabel label = Label();
        // Keeps the labels in ascending order of value: 1 goes between 0 and 2. A label with a
        // value already there goes in front of it.
        auto behind = std::ranges::lower_bound(category.labels, label.value, {}, &RatingLabel::value);
        category.labels.insert(behind, std::move(label));
      } else if (Accept("suggest-value")) {
        category.suggested_value = Signed();
      } else if (Accept("limit-value")) {
        category.limit_value = Signed();
      } else {
        Value();
      }
      Expect(")");
    }
    if (category.labels.size() > kMostLabels) result_.unsupported = text::kTooManyLabels;
    // There is room for one reason only, so the one found last is reported. Nested categories are
    // checked here too, before they are dropped.
    if (category.labels.empty()) result_.unsupported = text::kNoLabels;
    if (!categories) return;
    auto behind = std::ranges::lower_bound(*categories, category.transmit_name, {}, &RatingCategory::transmit_name);
    categories->insert(behind, std::move(category));
  }

  RatingLabel Label() {
    RatingLabel label;
    label.name = StringField("name");
    Expect("(");
    // The bracket already opened belongs to the description or, without one, to the value. After a
    // description another must be opened for the value.
    if (Accept("description")) {
      label.description = String();
      Expect(")");
      Expect("(");
    }
    Expect("value");
    label.value = Signed();
    Expect(")");
    // The icon is checked and dropped. The bracket that closes the label itself is left to
    // Category.
    if (Is("(")) StringField("icon");
    return label;
  }

  // Both point into the caller's text, which must outlive the parser.
  std::string_view left_, token_;
  Kind kind_ = kEnd;
  bool needs_blank_ = false;
  int depth_ = 0;
  ParsedRatingService result_;
};

}  // namespace

ParsedRatingService ParseRatingService(std::string_view text) { return RatingParser(text).Parse(); }

}  // namespace store
