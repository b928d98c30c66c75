// One call of remote access, from opening the port to hanging up. It runs in a process of its own, linekeeper, so that
// it can outlive the program that asked for it, and so that the modem hangs up also when that program is killed.
//
// The modem dials; a dial module logs in, if the entry names one; then the line's bytes are passed to and from the
// link command, and counted.
#pragma once

#include "platform/lines/call_record.h"
#include "platform/lines/dial_module.h"
#include "platform/lines/keeper/link_command.h"
#include "platform/lines/modem_driver.h"

class Call : private ModuleLine {
 public:
  // Raising `stop` hangs up. `program` is the socket to the program that asked.
  Call(RASDIALPARAMS parameters, int program, const PollFlag& stop)
      : parameters_(std::move(parameters)), program_(program), stop_(stop) {}
  void Run();

 private:
  DWORD Begin();
  DWORD Connect();
  DWORD LogIn();
  DWORD KeepLink();
  DWORD KeepBareLine();
  void WatchProgram();
  void Report(RASCONNSTATE state, DWORD error = ERROR_SUCCESS);
  void ReportLinkUp(const LinkCommand& link);
  DWORD EndOfCall() const;

  // These count the bytes, and return false when the line is gone.
  bool ReadLine(std::string* bytes);
  bool WriteLine(std::string_view* bytes);

  std::optional<std::string> Read() override;
  void StopReading() override { reading_stopped_.Raise(); }
  bool HasEnded() const override { return stop_.raised() || modem_->CarrierLost(); }
  bool Write(std::string_view bytes) override;

  const RASDIALPARAMS parameters_;
  const int program_;
  const PollFlag& stop_;
  PollFlag reading_stopped_, ended_;
  RASENTRY entry_;
  std::string server_type_, link_command_;
  std::optional<ModemDriver> modem_;
  DWORD port_error_ = ERROR_SUCCESS;
  SharedCall record_;
};
