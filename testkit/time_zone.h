// Another time zone for this process, and for the programs that it starts meanwhile.
//
//   const testkit::TimeZone zone("CET-1");
#pragma once

#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

namespace testkit {

class TimeZone {
 public:
  explicit TimeZone(const char* zone) {
    if (const char* before = std::getenv("TZ")) before_ = before;
    setenv("TZ", zone, 1);
    tzset();
  }
  TimeZone(const TimeZone&) = delete;
  ~TimeZone() {
    before_ ? setenv("TZ", before_->c_str(), 1) : unsetenv("TZ");
    tzset();
  }

 private:
  std::optional<std::string> before_;
};

}  // namespace testkit
