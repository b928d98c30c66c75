/*
 * Scans HTML in place, without building a tree. FindTagStart and FindTagEnd give the bounds of a
 * tag, HtmlTag splits what stands between them into name and attributes, and FindElementEnd tells
 * how far the element behind an opening tag reaches. Attributes are parsed anew at each request,
 * and no state is kept between calls.
 */
#include "message/html/html_tag.h"

#include <algorithm>

#include "core/base/text.h"
#include "message/namespace.h"

namespace message {
namespace {

// The order must be that of HtmlTag::Name, since FindName turns the index into the name.
constexpr std::string_view kNames[HtmlTag::kCount] = {
    "",       "a",    "address", "article", "aside",  "base",    "basefont", "blockquote", "body",
    "b",      "br",   "center",  "dd",      "div",    "dl",      "dt",       "em",         "figcaption",
    "figure", "font", "footer",  "form",    "head",   "header",  "h1",       "h2",         "h3",
    "h4",     "h5",   "h6",      "hr",      "img",    "input",   "i",        "li",         "main",
    "nav",    "p",    "pre",     "ol",      "script", "section", "span",     "strong",     "style",
    "table",  "ul",   "td",      "th",      "tr",     "u",       "s",        "strike",     "del"};

constexpr std::string_view kComment = "<!--", kCommentEnd = "-->";

// Without the cast, a byte such as \xE9 would be negative where char is signed, and would end the
// name.
bool EndsName(char c) { return std::uint8_t(c) <= ' ' || c == '/' || c == '>'; }

HtmlTag::Name FindName(std::string_view text) {
  constexpr std::size_t kLongest = 10;
  // One character more than the longest name is kept, so that "blockquotes" doesn't pass for
  // "blockquote".
  text = text.substr(0, kLongest + 1);
  text = text.substr(0, std::size_t(std::ranges::find_if(text, EndsName) - text.begin()));
  for (int name = HtmlTag::kA; name < HtmlTag::kCount; ++name)
    if (EqualsNoCase(text, kNames[name])) return HtmlTag::Name(name);
  return HtmlTag::kNone;
}

bool IsRawText(HtmlTag::Name name) { return name == HtmlTag::kScript || name == HtmlTag::kStyle; }

// An element that often has no closing tag ends before its next sibling, or with the table or list that it stands in.
bool EndsWithSibling(HtmlTag::Name name) {
  using enum HtmlTag::Name;
  return name == kP || name == kLi || name == kDt || name == kDd || name == kTr || name == kTd || name == kTh;
}

bool HoldsSiblings(HtmlTag::Name name) {
  using enum HtmlTag::Name;
  return name == kTable || name == kUl || name == kOl || name == kDl;
}

}  // namespace

bool IsHtmlSpace(char c) { return IsBlank(c) || c == '\r' || c == '\n'; }

HtmlTag::HtmlTag(std::string_view text) : closes(text.starts_with('/')) {
  text.remove_prefix(closes);
  name = FindName(text);
  attributes = {std::ranges::find_if(text, EndsName), text.end()};
}

// An attribute without "=" counts as missing, while alt="" is found and gives an empty string.
std::optional<std::string> HtmlTag::Find(std::string_view attribute) const {
  std::string_view left = attributes;
  auto skip_spaces = [&] {
    while (!left.empty() && IsHtmlSpace(left[0])) left.remove_prefix(1);
  };
  auto take = [&](auto ends) {
    const std::size_t size = std::size_t(std::find_if(left.begin(), left.end(), ends) - left.begin());
    const std::string_view taken = left.substr(0, size);
    left.remove_prefix(size);
    return taken;
  };
  while (skip_spaces(), !left.empty()) {
    const std::string_view name = take([](char c) { return IsHtmlSpace(c) || c == '='; });
    skip_spaces();
    if (!left.starts_with('=')) continue;
    left.remove_prefix(1);
    skip_spaces();
    std::string_view value;
    if (left.starts_with('"') || left.starts_with('\'')) {
      const char quote = left[0];
      left.remove_prefix(1);
      value = take([&](char c) { return c == quote; });
      if (!left.empty()) left.remove_prefix(1);
    } else {
      value = take(IsHtmlSpace);
    }
    if (EqualsNoCase(name, attribute)) return std::string(Trim(value));
  }
  return {};
}

std::string HtmlTag::Get(std::string_view attribute) const {
  std::string value = Find(attribute).value_or("");
  std::erase_if(value, [](char c) { return c == '\r' || c == '\n'; });
  return std::string(Trim(value));
}

// The property must be given in small letters. "display:none !important" gives "none !important",
// which is why IsHidden compares only the start.
std::string HtmlTag::GetStyle(std::string_view property) const {
  const std::string style = ToLower(Get("style"));
  std::string_view left = style, value;
  while (!left.empty()) {
    const std::string_view declaration = left.substr(0, left.find(';'));
    left.remove_prefix(std::min(declaration.size() + 1, left.size()));
    const std::size_t colon = declaration.find(':');
    if (colon != declaration.npos && Trim(declaration.substr(0, colon)) == property)
      value = Trim(declaration.substr(colon + 1));  // the last one counts
  }
  return std::string(value);
}

std::size_t FindTagStart(std::string_view html) {
  const auto begins_tag = [](char c) {
    return c == '/' || c == '!' || c == '?' || (ToLower(c) >= 'a' && ToLower(c) <= 'z');
  };
  // A "<" that ends the text is returned, too.
  std::size_t at = html.find('<');
  while (at != html.npos && at + 1 < html.size() && !begins_tag(html[at + 1])) at = html.find('<', at + 1);
  return at;
}

// In <a title="x > y" href='z'> the first ">" lies within the quotes, so the end moves to the next
// one behind them, and the search for quoted values goes on up to there. A "<" on the way, or a
// quotation mark that isn't closed, makes the first ">" count after all.
std::size_t FindTagEnd(std::string_view html, std::size_t begin) {
  const std::size_t first = html.find('>', begin);
  std::size_t end = first;
  for (std::size_t at = begin; end != html.npos;) {
    at = html.substr(0, end).find('=', at);
    if (at == html.npos) return end;
    const char mark = html[++at];
    if (mark != '"' && mark != '\'') continue;
    const std::size_t close = html.find_first_of(mark == '"' ? "\"<" : "'<", at + 1);
    if (close == html.npos || html[close] == '<') return first;
    at = close + 1;
    if (at > end) end = html.find_first_of("<>", at);
    if (end != html.npos && html[end] == '<') return first;
  }
  return first;
}

std::size_t FindElementEnd(std::string_view html, HtmlTag::Name name, std::size_t last_comment_end) {
  int depth = 1, inner_groups = 0;
  for (std::size_t at = 0; (at = html.find('<', at)) != html.npos;) {
    const std::size_t begin = at++;
    if (!IsRawText(name) && html.substr(begin).starts_with(kComment)) {
      const std::size_t inside = begin + kComment.size();
      // Both sides are distances from the end of the text, so the value holds for whatever rest is
      // searched. If the rest is long enough, a "-->" is sure to follow; if not, the search is
      // spared, and the tags behind the "<!--" count.
      if (html.size() - inside >= last_comment_end) at = html.find(kCommentEnd, inside) + kCommentEnd.size();
      continue;
    }
    const bool closes = html.substr(at).starts_with('/');
    const HtmlTag::Name found = FindName(html.substr(at + closes));
    // For a cell, a table inside it is skipped with its own cells. A closing tag without such an
    // inner opening belongs to the table around the cell and stays in the text for the caller.
    if (EndsWithSibling(name) && HoldsSiblings(found)) {
      if (closes && inner_groups == 0) return begin;
      inner_groups += closes ? -1 : 1;
    }
    if (found != name || inner_groups > 0 || (IsRawText(name) && !closes)) continue;
    // The sibling's tag isn't part of the element, so the end lies in front of it.
    if (!closes && EndsWithSibling(name)) return begin;
    depth += closes ? -1 : 1;
    // If the closing tag lacks its ">", find gives npos, and the element reaches to the end of the
    // text.
    if (depth == 0) return std::min(html.find('>', begin), html.size() - 1) + 1;
  }
  return html.npos;
}

}  // namespace message
