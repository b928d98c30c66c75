/*
 * Loads and saves the description of a connection in a registry key that bears its name. Both
 * directions go through ForEachValue and so use the same value names; only the optional notice
 * board is handled apart.
 */
#include "games/client/settings/protocol.h"

#include "games/client/base/product_key.h"

namespace games {
namespace {

// Visits the values that a description must have. The protocol comes first, since it decides about the script.
template <class Description, class Visit>
void ForEachValue(Description& description, Visit visit) {
  visit(std::string(kConnectionValue), description.protocol);
  // Numbering starts at 1, so prompts[0] is "Prompt1" and commands[0] is "Command1". The prompts
  // set the length, and there may be fewer commands.
  for (std::size_t i = 0; description.IsSerial() && i < description.prompts.size(); i++) {
    visit("Prompt" + std::to_string(i + 1), description.prompts[i]);
    if (i < description.commands.size()) visit("Command" + std::to_string(i + 1), description.commands[i]);
  }
  visit("Billing", description.billing);
  visit("Dialer", description.dialer);
  visit("TSHost", description.host);
  visit("TSPort", description.port);
  visit("ProxyVersion", description.proxy_version);
}

}  // namespace

bool CTSProtocol::Load(CIFRegKey& connections, std::string_view key_name) {
  name = key_name;
  CIFRegKey& key = connections.CreateKey(name);
  ForEachValue(*this, [&](std::string_view value, std::string& text) { key.GetString(value, text); });
  if (key.GetError(true)) return false;
  // Read after the error check, so a missing notice board doesn't make Load fail.
  key.GetString("Noticeboard", noticeboard, Need::kQuiet);
  return true;
}

bool CTSProtocol::Save(CIFRegKey& connections) const {
  CIFRegKey& key = connections.CreateKey(name);
  ForEachValue(*this, [&](std::string_view value, const std::string& text) { key.SetString(value, text); });
  // An empty notice board deletes the value, so that none from an earlier save comes back.
  if (noticeboard.empty())
    key.DeleteValue("Noticeboard");
  else
    key.SetString("Noticeboard", noticeboard);
  return !key.GetError();
}

}  // namespace games
