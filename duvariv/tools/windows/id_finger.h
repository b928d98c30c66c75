// Asks a machine about a user, or about all who are logged in (RFC 1288).
#pragma once

#include <string>

#include "duvariv/tools/windows/tool_doc.h"

namespace duvariv {

class IdFinger : public ToolDoc {
 public:
  Tool tool() const override { return Tool::kFinger; }
  void StartWithHost(const std::string& query) override;  // "user@host" or "host"

 private:
  void OnSessionReady() override;
  void OnSessionFailed() override;
  void OnSessionClosed() override;

  std::string host_, user_;
};

}  // namespace duvariv
