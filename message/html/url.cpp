/*
 * Splits addresses into their parts and completes relative ones from a base. ResolveUrl parses
 * both, fills the gaps of the one from the other, removes dot segments where two paths were
 * joined, and puts the parts together again. An empty part and a missing one are the same here, so
 * a bare "?" at the end is lost in joining.
 */
#include "message/html/url.h"

#include <algorithm>
#include <vector>

#include "core/base/text.h"

namespace message {
namespace {

// Takes what follows the mark off the text.
std::string CutBehind(std::string_view& text, char mark) {
  const std::size_t at = text.find(mark);
  if (at == text.npos) return {};
  std::string rest(text.substr(at + 1));
  text = text.substr(0, at);
  return rest;
}

bool IsSchemeChar(char c) {
  return IsDigit(c) || (ToLower(c) >= 'a' && ToLower(c) <= 'z') || c == '+' || c == '.' || c == '-';
}

// "a/./b/../c" is "a/c". What leads out of the path stays.
std::string RemoveDotSegments(std::string_view path) {
  std::vector<std::string_view> kept;
  for (;;) {
    const std::size_t end = std::min(path.find('/'), path.size());
    const std::string_view segment = path.substr(0, end);
    const bool is_last = end == path.size();
    const bool goes_up = segment == ".." && !kept.empty() && !kept.back().empty() && kept.back() != "..";
    if (goes_up) kept.pop_back();
    // A "." or ".." at the end leaves an empty segment, so that the result keeps its final slash:
    // "a/b/.." becomes "a/".
    if (!goes_up && segment != ".")
      kept.push_back(segment);
    else if (is_last)
      kept.push_back({});
    if (is_last) break;
    path.remove_prefix(end + 1);
  }
  std::string joined;
  for (std::string_view segment : kept) (joined += segment) += '/';
  // The last segment has always added an entry, so there is a slash to take off.
  joined.pop_back();
  return joined;
}

}  // namespace

UrlParts ParseUrl(std::string_view url) {
  UrlParts parts;
  // The fragment goes first, since a ":", "?" or ";" behind "#" belongs to it.
  parts.fragment = CutBehind(url, '#');
  const std::size_t colon = url.find(':');
  if (colon != url.npos && colon > 0 && std::all_of(url.begin(), url.begin() + std::ptrdiff_t(colon), IsSchemeChar)) {
    parts.scheme = url.substr(0, colon);
    url.remove_prefix(colon + 1);
  }
  if (url.size() >= 3 && url.starts_with("//")) {
    url.remove_prefix(2);
    const std::size_t end = std::min(url.find('/'), url.size());
    parts.location = url.substr(0, end);
    url.remove_prefix(std::min(end + 1, url.size()));
  }
  parts.query = CutBehind(url, '?');
  parts.parameters = CutBehind(url, ';');
  parts.path = url;
  return parts;
}

std::string ResolveUrl(std::string_view url, std::string_view base) {
  if (url.empty()) return std::string(base);
  UrlParts parts = ParseUrl(url);
  if (base.empty() || !parts.scheme.empty()) return std::string(url);
  UrlParts from = ParseUrl(base);
  // Parts come from the base only up to the first that the address has itself: "?y" keeps the path
  // and "p", while ";x" also drops the query "q".
  if (parts.location.empty()) {
    parts.location = from.location;
    if (parts.path.empty()) {
      parts.path = from.path;
      if (parts.parameters.empty()) {
        parts.parameters = from.parameters;
        if (parts.query.empty()) parts.query = from.query;
      }
    } else if (!parts.path.starts_with('/')) {
      parts.path = RemoveDotSegments(from.path.substr(0, from.path.rfind('/') + 1) + parts.path);
    }
  }
  std::string result;
  if (!from.scheme.empty()) result += from.scheme + ":";
  if (!parts.location.empty()) result += "//" + parts.location;
  // ParseUrl drops the slash between location and path, so it is put back here.
  if (!parts.path.empty()) result += (parts.path.starts_with('/') ? "" : "/") + parts.path;
  if (!parts.parameters.empty()) result += ";" + parts.parameters;
  if (!parts.query.empty()) result += "?" + parts.query;
  if (!parts.fragment.empty()) result += "#" + parts.fragment;
  return result;
}

}  // namespace message
