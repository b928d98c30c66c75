// This program's place in its session's folder (see session.h). Internal to platform/base.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class SessionFolder {
 public:
  // The first call joins the session, and the program leaves it on exit. Without a usable folder the program runs
  // alone.
  static SessionFolder& Get();

  bool joined() const { return programs_ >= 0; }
  int folder() const { return folder_; }    // -1 when not joined
  int program() const { return program_; }  // 1 to kLastProgram
  bool IsRunning(int program) const;
  std::vector<int> Others() const;                   // Returns the other running programs.
  std::string PathOf(std::string_view entry) const;  // short enough for a socket

  // While it lives, no other program changes what the session shares.
  class Gate {
   public:
    explicit Gate(SessionFolder& folder);
    ~Gate();

   private:
    SessionFolder& folder_;
    std::lock_guard<std::mutex> threads_;
  };

  static constexpr int kLastProgram = 2046;

 private:
  SessionFolder();
  bool Join(const std::string& path);
  void Leave();

  std::string path_;
  int folder_ = -1, programs_ = -1, program_ = 1;
  std::mutex mutex_;
};
