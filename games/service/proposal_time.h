// When a proposed game is to be played.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace games::service {

// On which clock a client reads and writes dates. The texts don't say.
enum class Clock { kService, kUtc };

class ProposalTime {
 public:
  using Moment = std::int64_t;  // seconds since 1970

  // "NOW", "TODAY" or "dd/mm/yy hh:mm:ss", as clients send it.
  static std::optional<ProposalTime> Parse(std::string_view text, Clock clock, Moment now);
  static std::optional<Moment> ParseDate(std::string_view text, Clock clock);
  static Moment EndOfDay(Moment moment);  // the service's day

  // "NOW", "TODAY" or "hh:mmpm dd/mm", as clients read it.
  std::string Text(Clock clock) const;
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
