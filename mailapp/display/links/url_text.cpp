/*
 * Finds URLs in running text, and turns selected text, escapes and file URLs into usable strings.
 * FindUrl walks from colon to colon and asks SchemeBefore whether a known scheme name ends there;
 * ClassifyUrl narrows that answer to the start of the text. The functions keep no state and depend
 * on no order of calls. Those that return a string_view point into the caller's text, which must
 * outlive the result.
 */
#include "mailapp/display/links/url_text.h"

#include <algorithm>
#include <charconv>

#include "core/base/text.h"
#include "platform/base/letters.h"

namespace mailapp {
namespace {

constexpr std::size_t kNone = std::string_view::npos;

struct UrlScheme {
  UrlKind kind;
  std::string_view name;
  bool needs_slashes;
  std::size_t shortest;  // of what follows the colon
};

// The row of kOther is the opening of a bracket.
constexpr UrlScheme kUrlSchemeTable[] = {
    {UrlKind::kHttp, "http", true, 6}, {UrlKind::kFtp, "ftp", true, 6},           {UrlKind::kGopher, "gopher", true, 3},
    {UrlKind::kNntp, "nntp", true, 3}, {UrlKind::kTelnet, "telnet", true, 3},     {UrlKind::kWais, "wais", true, 3},
    {UrlKind::kFile, "file", true, 3}, {UrlKind::kProspero, "prospero", true, 3}, {UrlKind::kHttps, "https", true, 3},
    {UrlKind::kWwws, "wwws", true, 3}, {UrlKind::kMailto, "mailto", false, 5},    {UrlKind::kNews, "news", false, 5},
    {UrlKind::kMid, "mid", false, 1},  {UrlKind::kCid, "cid", false, 1},          {UrlKind::kOther, "<url", false, 0},
};

bool AreUrlChars(std::string_view text) { return std::ranges::all_of(text, IsUrlChar); }

// Looks backwards from a colon for the name that ends there. No row can hide another: before the
// colon of "https:" the last four letters are "ttps", so "http" doesn't match.
const UrlScheme* SchemeBefore(std::string_view text, std::size_t colon, bool in_bracket) {
  const std::string_view rest = text.substr(colon + 1);
  for (const UrlScheme& scheme : kUrlSchemeTable) {
    if (colon < scheme.name.size()) continue;
    const std::size_t start = colon - scheme.name.size();
    if (!core::EqualsNoCase(text.substr(start, scheme.name.size()), scheme.name)) continue;
    // A letter or digit in front means that the name is only the tail of a longer word, as in
    // "xhttp:".
    if (start > 0 && (::IsLetter(text[start - 1]) || ::IsDigit(text[start - 1]))) continue;
    const std::size_t shortest = in_bracket ? 1 : scheme.shortest;
    if (rest.size() < shortest || !AreUrlChars(rest.substr(0, shortest))) continue;
    if (!scheme.needs_slashes || rest.starts_with("//")) return &scheme;
  }
  return nullptr;
}

bool HasBlank(std::string_view text) { return text.find(' ') != kNone; }

// The address in a text like "Ann <ann@example.com>", if it is one.
std::optional<std::string_view> AddressIn(std::string_view text) {
  const std::size_t at = text.find('@'), open = text.find('<'), close = text.find('>');
  if (at == kNone || at == 0 || text.find('/') != kNone) return std::nullopt;
  // An opening bracket needs a closing one. Unless it comes first, at least one character must
  // stand between it and the "@".
  if (open != kNone && (close == kNone || (open != 0 && open + 2 > at))) return std::nullopt;
  // At least three characters must stand between "@" and ">": with the "@" at 1, a ">" at 4 is
  // refused and one at 5 is accepted.
  if (close != kNone && close <= at + 3) return std::nullopt;
  const std::size_t begin = open == kNone ? 0 : open + 1;
  const std::string_view address = text.substr(0, close).substr(begin);
  return HasBlank(address) ? std::nullopt : std::optional(address);
}

}  // namespace

std::optional<UrlPrefix> FindUrl(std::string_view text) {
  std::size_t bracket_colon = kNone;
  // The search starts at index 1, since a colon at 0 has no name before it.
  for (std::size_t colon = 0; (colon = text.find(':', colon + 1)) != kNone;) {
    const bool in_bracket = bracket_colon != kNone;
    if (const UrlScheme* scheme = SchemeBefore(text, colon, in_bracket)) {
      if (scheme->kind != UrlKind::kOther)
        return UrlPrefix{scheme->kind, in_bracket, colon - scheme->name.size(), scheme->name.size() + 1};
      bracket_colon = colon;
    } else if (in_bracket) {
      // In "<url:host.example:80/x>" the colons are at 4 and 17, so the prefix starts at 5 and is
      // 13 long, its own colon included. A blank between the colons, as in "<URL:no host:", ends
      // the bracket, and later colons count as unbracketed.
      if (AreUrlChars(text.substr(bracket_colon, colon - bracket_colon)))
        return UrlPrefix{UrlKind::kOther, true, bracket_colon + 1, colon - bracket_colon};
      bracket_colon = kNone;
    }
  }
  return std::nullopt;
}

// A URL behind "<url:" starts at 5 or later, so it gives kNone here, and kOther is never returned.
UrlKind ClassifyUrl(std::string_view url) {
  const std::optional<UrlPrefix> prefix = FindUrl(url);
  return prefix && prefix->start == 0 ? prefix->kind : UrlKind::kNone;
}

// Without a colon, npos + 1 wraps to 0 and the whole text comes back.
std::string_view AfterScheme(std::string_view url) { return url.substr(url.find(':') + 1); }

bool IsHarmlessUrl(std::string_view url) {
  // Leading blanks have to go first, or the tests of the beginning below would miss "
  // JavaScript:".
  url = core::Trim(url);
  if (url.starts_with('-') || std::ranges::any_of(url, IsControlCharacter)) return false;
  return std::ranges::none_of(std::initializer_list<std::string_view>{"javascript:", "vbscript:", "data:"},
                              [url](std::string_view scheme) { return core::StartsWithNoCase(url, scheme); });
}

std::string GuessUrl(std::string_view text) {
  text = core::Trim(text);
  if (text.empty() || text.find(':') != kNone) return std::string(text);
  const std::optional<std::string_view> address = AddressIn(text);
  // Blanks are accepted only around an address: "Ann <ann@host>" goes on, a sentence is returned
  // as it is.
  if (!address && HasBlank(text)) return std::string(text);
  // Drops at most two leading slashes. The size is among the limits because find_first_not_of
  // gives npos for a text of slashes only.
  const std::size_t slashes = std::min({text.find_first_not_of('/'), text.size(), std::size_t{2}});
  const std::string_view host = text.substr(slashes);
  if (host.starts_with("ftp")) return "ftp://" + std::string(host);
  if (address) return "mailto:" + std::string(*address);
  return "http://" + std::string(host);
}

std::string EscapeUrlChar(char c, std::string_view extra) {
  constexpr std::string_view kUnsafe = "\"#%<>[\\]^`{|}~", kDigits = "0123456789abcdef";
  // A plain char may be negative, which would spoil the comparison and the indexes. As unsigned,
  // 0xE9 gives the digits 14 and 9, so "%e9".
  const auto byte = static_cast<unsigned char>(c);
  if (byte > ' ' && byte < 0x80 && kUnsafe.find(c) == kNone && extra.find(c) == kNone) return {};
  return {'%', kDigits[byte / 16], kDigits[byte % 16]};
}

// "%" is itself escaped, so a text must pass through here only once: "%20" would become "%2520".
std::string EscapeUrl(std::string_view text, std::string_view extra) {
  std::string escaped;
  for (const char c : text) {
    const std::string escape = EscapeUrlChar(c, extra);
    escaped += escape.empty() ? std::string(1, c) : escape;
  }
  return escaped;
}

std::string UnescapeUrl(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    unsigned byte = 0;
    // Two more characters must follow the "%", so a final "%4" stays as it is; so does "%zz",
    // where from_chars finds no digit.
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(text.data() + i + 1, text.data() + i + 3, byte, 16).ec == std::errc()) {
      plain += char(byte);
      i += 2;
    } else {
      plain += text[i];
    }
  }
  return plain;
}

std::vector<std::string> PathsOfFileUrl(std::string_view url) {
  constexpr std::string_view kScheme = "file:";
  url = core::Trim(url);
  if (url.starts_with('/')) return {std::string(url)};  // The user's own fetch program may take it as it is.
  if (!core::StartsWithNoCase(url, kScheme)) return {};
  url.remove_prefix(kScheme.size());
  if (url.starts_with("//")) url.remove_prefix(std::min(url.find('/', 2), url.size()));  // the host
  std::vector<std::string> paths{UnescapeUrl(url)};
  if (const std::size_t end = url.find_first_of("?#"); end != kNone) paths.push_back(UnescapeUrl(url.substr(0, end)));
  return paths;
}

}  // namespace mailapp
