// Reads and writes bytes on the head of a module stack, and reports failures.
#pragma once

#include "games/comms/stack/module_stack.h"
#include "games/protocol/error_list.h"

namespace games {

// Gives protocol code a byte-level view of whatever module is at the head of the stack. The head
// is looked up at each call, not kept. Negative results of Read and Write are reported to the
// shared ErrorList and still returned, so callers must check them too.
class StackIo {
 public:
  StackIo(ModuleStack& stack, ErrorList& errors) : stack_(stack), errors_(errors) {}

  int Read(std::span<char> buffer) { return Checked(stack_.head().Read(buffer), "read failed"); }
  int Write(std::string_view data) { return Checked(stack_.head().Write(data), "write failed"); }
  int Available() {
    // Lets the stack work first, so that the count takes in what this pass has brought up.
    stack_.head().Process();
    return stack_.head().Nread();
  }
  int Wait(Seconds time) { return stack_.head().Wait(time); }
  bool AtEnd() { return stack_.head().Eof() != 0; }

 private:
  int Checked(int result, std::string_view failure) {
    if (result < 0) errors_.Report(ErrorCode::kCommunication, failure);
    return result;
  }

  ModuleStack& stack_;
  ErrorList& errors_;
};

}  // namespace games
