// What the keeper of a call shares with the programs of the session, and how a program starts one.
//
// The keeper's standard input is a socket of whole messages. The program sends the request: "1" if the call ends with
// the program, else "0", then the entry's name, the number, the user name and the password, each followed by a 0. The
// keeper answers with a CallStart, and then with a CallReport for each state. SIGTERM tells it to hang up.
#pragma once

#include <atomic>
#include <memory>

#include "platform/base/named_memory.h"
#include "platform/lines/ras.h"

struct CallStart {
  DWORD error = 0;
  HRASCONN connection = 0;
};
using CallReport = RASCONNSTATUS;

// It lies in memory that vanishes with the keeper, also when that crashes. Only the keeper writes.
struct CallRecord {
  static constexpr unsigned kSlots = 16;

  std::atomic<int> keeper;  // its process id; 0 before the call begins and after it has ended
  alignas(std::uint64_t) std::atomic<CallReport> status;
  std::atomic<DWORD> bytes_sent, bytes_received;
  char entry_name[257];
  char local_address[16], server_address[16];  // valid once the link is up
};

class SharedCall {
 public:
  // Each of them may be empty.
  static SharedCall InFreeSlot();
  static SharedCall InSlot(unsigned slot);
  static SharedCall Of(HRASCONN connection);

  explicit operator bool() const { return memory_ != nullptr; }
  CallRecord* operator->() const { return static_cast<CallRecord*>(memory_->data()); }
  HRASCONN handle() const { return HRASCONN((*this)->keeper) * CallRecord::kSlots + slot_; }

 private:
  std::shared_ptr<NamedMemory> memory_;
  unsigned slot_ = 0;
};
