// A combo box of news servers.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "store/news/news_server.h"
#include "uikit/dialogs/xcombo_box.h"

namespace mailapp {

std::vector<store::NewsServer> LoadNewsServers();  // by their numbers

class ServerCombo : public uikit::XComboBox {
 public:
  enum class AllServers { kOffered, kNotOffered };
  ServerCombo(uikit::FieldOwner& owner, unsigned id, AllServers all) : XComboBox(owner, id), all_(all) {}

  // Lists the servers that have a bit in the mask.
  void Fill(std::uint8_t mask, std::optional<std::uint8_t> selected);
  std::optional<std::uint8_t> GetServer() const;  // none for "All servers" or nothing

 private:
  const AllServers all_;
  std::vector<std::optional<std::uint8_t>> entries_;
};

}  // namespace mailapp
