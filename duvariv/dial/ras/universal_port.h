// The COM port of the universal modem, while a script talks to it.
#pragma once

#include "duvariv/script/script_line.h"
#include "platform/base/types.h"

namespace duvariv {

class UniversalPort : public ModemPort {
 public:
  // Null when the port is missing or in use.
  static std::unique_ptr<ModemPort> Open(unsigned number);
  ~UniversalPort() override;

  std::string Read() override;
  bool Write(std::string_view bytes) override;
  void SetDtr(bool on) override;

 private:
  explicit UniversalPort(HANDLE port) : port_(port) {}

  const HANDLE port_;
};

}  // namespace duvariv
