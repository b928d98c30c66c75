// One channel of the service, as the games list file describes it.
#pragma once

#include <string>
#include <string_view>

#include "games/client/base/string_array.h"

namespace games {

// In a list of protocols or billing methods, it stands for all of them.
inline constexpr std::string_view kAny = "ANY";

struct CTSChannel {
  std::string GetProtocol() const { return SplitFields(protocols).front(); }
  bool ProtocolSupported(std::string_view protocol) const {
    const CTSStringArray entries = SplitFields(protocols);
    return !protocol.empty() && (entries.GetIndex(protocol) >= 0 || entries.GetIndex(kAny) >= 0);
  }

  std::string name;
  std::string description;
  std::string protocols;  // parted by commas
  std::string billing;
  std::string noticeboard;
  CTSStringArray games;  // their codes, sorted
  std::string html;      // the page that describes it
  std::string bitmap;    // the name of its picture
};

}  // namespace games
