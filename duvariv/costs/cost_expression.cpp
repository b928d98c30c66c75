/*
 * Works out a cost function in one pass while reading it, without building a tree. Evaluate calls
 * Sum, which goes down through Product to Factor, and a bracket or a function leads from Factor
 * back to Sum. They share token_, the next token that isn't used yet, and at_, the place after it.
 * The first error empties token_, so that the levels return one after the other and Evaluate drops
 * the value.
 */
#include "duvariv/costs/cost_expression.h"

#include <algorithm>
#include <cmath>

#include "core/base/text.h"
#include "duvariv/costs/strings.h"

namespace duvariv {
namespace {

// The outermost sum counts too, so 20 brackets or functions can stand inside each other. This also
// bounds the recursion.
constexpr int kDeepest = 21;
constexpr std::size_t kExcerptReach = 10;

// Reads one token ahead. After an error every token is the end, so that all loops stop.
class Evaluator {
 public:
  Evaluator(std::string_view text, const CostExpression::Variables& variables) : text_(text), variables_(variables) {
    Advance();
  }

  double Sum() {
    if (++depth_ > kDeepest) return Fail(text::kTooManyBrackets);
    double value = Product();
    // Works from the left: 10-2-3 is (10-2)-3 = 5.
    while (token_ == "+" || token_ == "-") {
      const bool adds = Advance() == "+";
      value += adds ? Product() : -Product();
    }
    --depth_;
    return value;
  }

  CostExpression::Error error;

 private:
  double Product() {
    double value = Factor();
    while (token_ == "*" || token_ == "/") {
      const bool multiplies = Advance() == "*";
      const double factor = Factor();
      // A factor that failed is 0 as well, but then Fail keeps the earlier message.
      if (!multiplies && factor == 0) return Fail(text::kDivisionByZero);
      value = multiplies ? value * factor : value / factor;
    }
    return value;
  }

  double Factor() {
    // A factor can't begin with any of these, so there are no signs: -5 has to be written as 0-5.
    if (token_.empty() || std::string_view(")*+,-/").find(token_) != token_.npos) return Fail(text::kSyntaxError);
    const std::string_view token = Advance();
    if (token == "(") return SumUpTo(")");
    if (token == "s") return variables_.s;
    if (token == "e") return variables_.e;
    if (token == "l") return variables_.e - variables_.s;
    if (token == "c") return variables_.c;
    if (token == "t") return variables_.t;
    // TokenLength lets no other words through, so this is one of the four function names.
    if (!core::IsDigit(token.front())) return Function(token);
    double number = 0;
    // Summed up as a double, so that a long number loses precision instead of overflowing an
    // integer.
    for (const char digit : token) number = number * 10 + (digit - '0');
    return number;
  }

  double Function(std::string_view name) {
    Expect("(");
    if (name == "floor") return std::floor(SumUpTo(")"));
    if (name == "ceil") return std::ceil(SumUpTo(")"));
    // Separate declarations fix the order. As arguments of one call, the second sum might be read
    // first.
    const double first = SumUpTo(","), second = SumUpTo(")");
    return name == "max" ? std::max(first, second) : std::min(first, second);
  }

  double SumUpTo(std::string_view closing) {
    const double value = Sum();
    Expect(closing);
    return value;
  }

  void Expect(std::string_view token) {
    if (token_ == token)
      Advance();
    else
      Fail(text::kSyntaxError);
  }

  // Returns the token that it leaves behind.
  std::string_view Advance() {
    const std::string_view passed = token_;
    // If only blanks are left, the search gives npos, which min turns into the end of the text.
    at_ = std::min(text_.find_first_not_of(" \t", at_), text_.size());
    const std::string_view rest = text_.substr(at_);
    token_ = rest.substr(0, TokenLength(rest));
    at_ += token_.size();
    // Text is left but no token fits it, as at the point in 1.5.
    if (token_.empty() && !rest.empty()) Fail(text::kSyntaxError);
    return passed;
  }

  static std::size_t TokenLength(std::string_view rest) {
    if (rest.empty()) return 0;
    if (core::IsDigit(rest.front())) return std::ranges::find_if_not(rest, core::IsDigit) - rest.begin();
    // The words are tried before the single letters, or ceil would be read as c.
    for (const std::string_view word : {"ceil", "floor", "max", "min"})
      if (rest.starts_with(word)) return word.size();
    return std::string_view("()*+,-/selct").find(rest.front()) == rest.npos ? 0 : 1;
  }

  double Fail(unsigned message) {
    if (!error.message) {
      // With at_ at 15 the excerpt goes from 5 to 25; substr ends it earlier if the text does.
      const std::size_t from = at_ - std::min(at_, kExcerptReach);
      error.message = message;
      if (message != text::kTooManyBrackets) error.excerpt = text_.substr(from, at_ - from + kExcerptReach);
    }
    at_ = text_.size();
    token_ = {};
    return 0;
  }

  const std::string_view text_;
  const CostExpression::Variables& variables_;
  std::string_view token_;
  std::size_t at_ = 0;
  int depth_ = 0;
};

}  // namespace

std::optional<double> CostExpression::Evaluate(const Variables& variables, Error* error) const {
  if (text_.empty()) return (variables.e - variables.s) * variables.t;
  Evaluator evaluator(text_, variables);
  const double value = evaluator.Sum();
  if (!evaluator.error.message) return value;
  if (error) *error = std::move(evaluator.error);
  return std::nullopt;
}

}  // namespace duvariv
