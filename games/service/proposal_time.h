// When a proposed game is to be played. Dates are in the service's local time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace games::service {

class ProposalTime {
 public:
  using Moment = std::int64_t;  // seconds since 1970

  // "NOW", "TODAY" or "dd/mm/yy hh:mm:ss", as clients send it.
  static std::optional<ProposalTime> Parse(std::string_view text, Moment now);
  static std::optional<Moment> ParseDate(std::string_view text);
  static Moment EndOfDay(Moment moment);

  // "NOW", "TODAY" or "hh:mmpm dd/mm", as clients read it.
  std::string Text() const;
  bool is_now() const { return form_ == Form::kNow; }
  // A time that has come counts as the present.
  Moment Due(Moment now) const { return std::max(moment_, now); }
  bool HasExpired(Moment now) const;

 private:
  enum class Form { kNow, kToday, kDate };

  Form form_ = Form::kNow;
  Moment moment_ = 0;
};

}  // namespace games::service
