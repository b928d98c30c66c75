// The window of one conversation with a mail or news server. It opens from the Window menu; once open, it stays after
// the conversation has ended. Closing it earlier ends the conversation.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "duvariv/net/session/net_host.h"

namespace duvariv {

std::unique_ptr<SessionWindow> MakeSessionWindow(const std::string& kind, const std::string& detail,
                                                 std::function<void()> stop);

}  // namespace duvariv
