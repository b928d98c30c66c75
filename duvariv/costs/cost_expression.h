// A cost function of a tariff, such as "ceil(l/60)*60*t".
//
//   sum      product { (+ | -) product }
//   product  factor { (* | /) factor }
//   factor   (sum) | s | e | l | c | t | whole number | max(sum,sum) | min(sum,sum) | floor(sum) | ceil(sum)
//
// s and e are the seconds from the start of the call to the start and the end of a stretch, l is its length, t the
// rate per second and c the cost so far. Only the first sum of a text counts.
#pragma once

#include <optional>
#include <string>

namespace duvariv {

class CostExpression {
 public:
  struct Variables {
    double c = 0, s = 0, e = 0, t = 0;
  };
  struct Error {
    unsigned message = 0;  // the number of its text
    std::string excerpt;
  };

  CostExpression() = default;
  explicit CostExpression(std::string text) : text_(std::move(text)) {}

  bool empty() const { return text_.empty(); }
  // An empty text gives l * t.
  [[nodiscard]] std::optional<double> Evaluate(const Variables& variables, Error* error = nullptr) const;

 private:
  std::string text_;
};

}  // namespace duvariv
