// URLs as text: finding where one begins, and the escapes in it.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mailapp {

enum class UrlKind {
  kNone = 0,
  kHttp,
  kFtp,
  kGopher,
  kNntp,
  kTelnet,
  kWais,
  kFile,
  kProspero,
  kHttps,
  kWwws,
  kOther = 21,  // an unknown scheme, or a host and port in brackets
  kMailto,
  kNews,
  kMid,
  kCid,
};

// The beginning of a URL: its scheme and the colon.
struct UrlPrefix {
  UrlKind kind = UrlKind::kNone;
  bool is_bracketed = false;  // it stands in "<URL:...>", so it may go on in the next line
  std::size_t start = 0, length = 0;
};
std::optional<UrlPrefix> FindUrl(std::string_view text);

// The kind of the known scheme that the text begins with.
UrlKind ClassifyUrl(std::string_view url);
std::string_view AfterScheme(std::string_view url);  // what follows the first colon

constexpr bool IsUrlChar(char c) { return c > ' ' && c < '\x7F' && c != '<' && c != '>'; }
constexpr bool IsControlCharacter(char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x7F'; }

// False for what must reach neither another program nor the page of stored links: a text that would count as an option
// or holds control characters, and a URL that is itself a script or a page.
bool IsHarmlessUrl(std::string_view url);

// Makes a URL of what the user selected: "host/page", "ftp.example.com", "Ann <ann@example.com>". A sentence stays one.
std::string GuessUrl(std::string_view text);

// "%20" for a byte that is unsafe in a URL or among the extra ones; empty for any other.
std::string EscapeUrlChar(char c, std::string_view extra = {});
std::string EscapeUrl(std::string_view text, std::string_view extra = {});
std::string UnescapeUrl(std::string_view text);

// The paths that a "file" URL or a bare path may mean; none for any other URL. Desktops differ in whether a name ends
// at "?" or "#".
std::vector<std::string> PathsOfFileUrl(std::string_view url);

}  // namespace mailapp
