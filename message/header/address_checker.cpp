/*
 * Checks a whole text against one rule of the address grammar. Each check starts the tokenizer in
 * raw mode, runs the parser and then expects the end, so that leftover text counts as an error
 * too.
 */
#include "message/header/address_checker.h"

namespace message {

bool AddressChecker::CheckIdentity(std::string_view text) {
  BeginText(text, "Identity", Mode::kRaw);
  LocalPart();
  Expect(kEnd);
  return errors() == 0;
}

bool AddressChecker::CheckDomain(std::string_view text) {
  BeginText(text, "Domain", Mode::kRaw);
  Domain(Strictness::kStrict);
  Expect(kEnd);
  return errors() == 0;
}

bool AddressChecker::CheckAddress(std::string_view text, std::string_view name, std::string& domain) {
  BeginText(text, name, Mode::kRaw);
  std::string address;
  if (text.find('<') != text.npos) {
    while (IsWord()) {
      Next();
      Expect(kWhitespace);
    }
    Expect('<');
    address = AddrSpec();
    Expect('>');
  } else {
    address = AddrSpec();
    if (Accept(kWhitespace)) Expect(kComment);
  }
  Expect(kEnd);
  domain = SplitAddress(address).domain;
  return errors() == 0;
}

}  // namespace message
