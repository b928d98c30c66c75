// The program that makes a network link of the line, by default pppd.
//
// Its standard input is a terminal that stands for the line, both ways. Descriptor 3 is a file of options in pppd's
// form, with the user name and the password, which so appear in no list of processes. The link is up when the command
// has printed the lines "local  IP address A" and "remote IP address B"; it is down when the command ends. Exit code 19
// means that the login was refused.
#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>

#include "platform/lines/descriptor.h"
#include "platform/lines/ras.h"

class LinkCommand {
 public:
  LinkCommand() = default;
  LinkCommand(const LinkCommand&) = delete;
  LinkCommand& operator=(const LinkCommand&) = delete;
  ~LinkCommand() { Stop(); }

  [[nodiscard]] bool Start(std::string_view command, const RASENTRY& entry, const RASDIALPARAMS& parameters);
  // Ends the command, and returns the error that its exit code stands for.
  DWORD Stop();

  int line() const { return line_.get(); }
  int output() const { return output_.get(); }
  // Takes what the command has printed. Returns false when it has ended.
  [[nodiscard]] bool ReadOutput();

  bool IsUp() const { return !local_address_.empty() && !server_address_.empty(); }
  const std::string& local_address() const { return local_address_; }
  const std::string& server_address() const { return server_address_; }

 private:
  pid_t process_ = 0;
  Descriptor line_, output_;
  std::string printed_, local_address_, server_address_;
};
