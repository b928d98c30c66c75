// What another program takes for the same work. It works in turn with ours, so that a busy machine slows both alike.
//
//   Yardstick inc(state, "inc");
//   for (auto _ : state) inc.Compare(SecondsOf([&] { Import(mailbox); }), SecondsOfCommand("inc -file " + mailbox));
//
// The benchmark has to use manual time.
#pragma once

#include <benchmark/benchmark.h>
#include <sys/wait.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <optional>
#include <string>

namespace testkit {

inline std::string WithCommas(long long number) {
  std::string text = std::to_string(number);
  for (std::size_t at = text.size(); at > 3;) text.insert(at -= 3, ",");
  return text;
}

// "0.41", "2.4", "61", "1,900,000"
inline std::string TwoDigits(double value) {
  if (value < 9.95) {
    std::string text = std::to_string(std::round(value * (value < 0.995 ? 100 : 10)) / (value < 0.995 ? 100 : 10));
    text.erase(text.find_last_not_of('0') + 1);
    return text.ends_with('.') ? text.substr(0, text.size() - 1) : text;
  }
  const double last_digit = std::pow(10, std::floor(std::log10(value)) - 1);
  return WithCommas(std::llround(std::round(value / last_digit) * last_digit));
}

inline double SecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs a shell command. Returns nothing if it fails, as it does when its program isn't installed.
inline std::optional<double> SecondsOfCommand(const std::string& command) {
  int status = 0;
  const double seconds = SecondsOf([&] { status = std::system(command.c_str()); });
  return status == 0 ? std::optional(seconds) : std::nullopt;
}

class Yardstick {
 public:
  Yardstick(benchmark::State& state, std::string program) : state_(state), program_(std::move(program)) {}

  void Compare(double ours, std::optional<double> theirs) {
    state_.SetIterationTime(ours);
    ours_ += ours;
    theirs_ += theirs.value_or(0);
    is_missing_ = is_missing_ || !theirs;
    state_.SetLabel(is_missing_ ? program_ + " is missing or failed"
                                : TwoDigits(ours_ / theirs_) + " times as long as " + program_);
  }

 private:
  benchmark::State& state_;
  const std::string program_;
  double ours_ = 0, theirs_ = 0;
  bool is_missing_ = false;
};

}  // namespace testkit
