// Checks addresses that the user types, and says what is wrong with them.
#pragma once

#include "message/header/address_parser.h"

namespace message {

class AddressChecker : private AddressParser {
 public:
  AddressChecker() = default;  // shows no errors
  explicit AddressChecker(std::string title) { SetReporting(std::move(title)); }

  bool CheckIdentity(std::string_view text);  // what stands before the "@"
  bool CheckDomain(std::string_view text);
  // Accepts a bare address or "Name <address>". `domain` receives as much of the domain as could be read.
  bool CheckAddress(std::string_view text, std::string_view name, std::string& domain);
};

}  // namespace message
