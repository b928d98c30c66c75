// A module that hands every operation to the one below.
#pragma once

#include "games/comms/stack/module.h"

namespace games {

// Gives a stack module its default behaviour: a call goes to next() with the same arguments and
// the result comes back unchanged, so a derived module overrides only what it handles itself.
// Start, Stop, Suspend and Resume also depend on started_, and answer -1 without reaching next()
// when they come out of order. Derived modules can test the same flag, as
// CSocketDialler::Disconnect does.
class PassThroughModule : public CModule {
 public:
  int Start() override {
    if (started_) return -1;
    const int result = next().Start();
    // Only a result of 0 counts as started. After a failure below the flag stays false, so Start
    // may be tried again.
    started_ = result == 0;
    return result;
  }
  int Stop() override {
    if (!started_) return -1;
    // Cleared before the call, so this module counts as stopped even if the one below reports a
    // failure.
    started_ = false;
    return next().Stop();
  }
  int Suspend() override { return started_ ? next().Suspend() : -1; }
  int Resume() override { return started_ ? next().Resume() : -1; }
  int Read(std::span<char> buffer) override { return next().Read(buffer); }
  int Fetch(std::span<char> buffer) override { return next().Fetch(buffer); }
  int Write(std::string_view data) override { return next().Write(data); }
  int Writev(std::span<const std::string_view> pieces) override { return next().Writev(pieces); }
  int Nread() override { return next().Nread(); }
  int Nwrite() override { return next().Nwrite(); }
  int Eof() override { return next().Eof(); }
  int Process() override { return next().Process(); }
  int Connect() override { return next().Connect(); }
  int Disconnect() override { return next().Disconnect(); }
  int Wait(Seconds time) override { return next().Wait(time); }
  int Config(ConfigCode code, std::string_view text) override { return next().Config(code, text); }
  int Ioctl(IoctlCode code, int value = 0) override { return next().Ioctl(code, value); }
  int GetCommString(std::string& text) override { return next().GetCommString(text); }
  int SetCommString(std::string_view text) override { return next().SetCommString(text); }
  int Control(IoctlCode code, int value) override { return next().Control(code, value); }
  int Control(ConfigCode code, std::string_view text) override { return next().Control(code, text); }
};

}  // namespace games
