// The dialog in which one connection is set up.
#pragma once

#include <optional>
#include <string>

#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "platform/base/types.h"

namespace duvariv {

// `stored_name` is the name that the connection has in the settings; "" for a new one. Returns its name once it is
// saved; its provider is then the current one.
std::optional<std::string> RunConnectionEditor(HWND owner, unsigned title, ConnectionEntry connection,
                                               const std::string& stored_name,
                                               std::optional<ProviderSetUp> set_up = {});

}  // namespace duvariv
