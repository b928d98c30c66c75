/*
 * Takes web addresses apart and makes text fit to stand in an address or to name a file. Parse and
 * PercentEncode share Encode and differ in which characters they let stand. The other functions
 * work on the address as text, without parsing it.
 */
#include "games/launchers/web/address.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/hex.h"

namespace games {
namespace {

bool IsUnreserved(char c) {
  const char letter = core::ToLower(c);
  return (letter >= 'a' && letter <= 'z') || core::IsDigit(c) || c == '-' || c == '.' || c == '_' || c == '~';
}

bool IsPrintable(char c) { return c > ' ' && c <= '~'; }

// Whatever the given test refuses becomes "%" and two hex digits, so a blank turns into "%20".
std::string Encode(std::string_view text, bool (*stays)(char)) {
  std::string encoded;
  for (const char c : text) {
    encoded += stays(c) ? c : '%';
    if (!stays(c)) core::AppendHexByte(encoded, c);
  }
  return encoded;
}

}  // namespace

std::optional<HttpAddress> HttpAddress::Parse(std::string_view address) {
  constexpr std::string_view kScheme = "http://";
  if (!core::StartsWithNoCase(address, kScheme)) return std::nullopt;
  address = address.substr(0, address.find('#')).substr(kScheme.size());
  const std::string_view host = address.substr(0, address.find_first_of("/?"));
  const std::size_t colon = host.find(':');

  // "%" is printable and stays, so a target that is already encoded is not encoded twice: "/a
  // b%20c" becomes "/a%20b%20c".
  HttpAddress parts{.server = std::string(host.substr(0, colon)),
                    .target = Encode(address.substr(host.size()), IsPrintable)};
  // This also refuses a user name before the host, since "@" is not unreserved.
  if (parts.server.empty() || !std::ranges::all_of(parts.server, IsUnreserved)) return std::nullopt;
  if (colon != host.npos) {
    const auto port = core::ParseWholeNumber(host.substr(colon + 1));
    if (!port || *port > UINT16_MAX) return std::nullopt;
    parts.port = std::uint16_t(*port);
  }
  if (!parts.target.starts_with('/')) parts.target = "/" + parts.target;
  return parts;
}

std::string HttpAddress::Host() const { return port == kUsualPort ? server : server + ":" + std::to_string(port); }

std::string PercentEncode(std::string_view text) { return Encode(text, IsUnreserved); }

// The search begins at the second character, so a leading "?" or "#" is kept.
std::string_view WithoutQuery(std::string_view address) { return address.substr(0, address.find_first_of("?#", 1)); }

std::string PlainFileName(std::string_view address) {
  constexpr std::size_t kLongest = 100;
  address = WithoutQuery(address);
  // Without a slash, npos + 1 wraps to 0 and the whole text stays.
  address.remove_prefix(address.find_last_of("/\\") + 1);
  std::string name;
  for (std::size_t i = 0; i < address.size(); i++) {
    // Decoding comes after the cut at the last slash, so an encoded slash cannot start a new
    // folder: "a%2Fb.qvw" becomes "a_b.qvw".
    const std::optional<char> encoded = address[i] == '%' ? core::ParseHexByte(address.substr(i + 1)) : std::nullopt;
    const char c = encoded.value_or(address[i]);
    name += IsUnreserved(c) ? c : '_';
    if (encoded) i += 2;
  }
  if (name.size() > kLongest) name.erase(0, name.size() - kLongest);  // The extension stays.
  // A name such as "-x" could pass for an option, so it becomes "_-x". An empty name stays empty.
  return name.find_first_of(".-~") == 0 ? "_" + name : name;
}

std::string WithPlayerId(std::string address, std::string_view player_id) {
  const std::string field = "pl_id=" + PercentEncode(player_id);
  if (address.find(field) != address.npos) return address;
  // A fragment is never sent to the server, so the id goes before it.
  const std::size_t end = std::min(address.find('#'), address.size());
  // A "?" counts only before the fragment: "a.htm?x=1#top" with id 7 becomes
  // "a.htm?x=1&pl_id=7#top".
  return address.insert(end, (address.find('?') < end ? "&" : "?") + field);
}

}  // namespace games
