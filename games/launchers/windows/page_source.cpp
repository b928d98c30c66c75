/*
 * Makes pages out of received bytes and finds the shipped ones in an archive. MakePage wraps
 * pictures and plain text in HTML, so that the page view has one format to deal with.
 */
#include "games/launchers/windows/page_source.h"

#include "core/base/text.h"
#include "games/client/base/folder.h"
#include "games/client/base/product_key.h"
#include "games/launchers/web/address.h"

namespace games {
namespace {

constexpr std::string_view kLocal = "file:///";

std::string EscapeHtml(std::string_view text) {
  std::string html;
  for (const char c : text) {
    // "<" becomes "&#60;", so that text and addresses cannot turn into tags or end an attribute.
    if (c == '<' || c == '>' || c == '&' || c == '"')
      html += "&#" + std::to_string(c) + ";";
    else
      html += c;
  }
  return html;
}

}  // namespace

std::optional<pages::Page> MakePage(const std::string& address, std::string_view type, std::string bytes) {
  if (type.starts_with("image/")) {
    pages::Page page(address, "<img src=\"" + EscapeHtml(address) + "\" alt=\"" + PlainFileName(address) + "\">");
    for (const std::string& picture : page.PictureAddresses()) page.SetPicture(picture, bytes);
    return page;
  }
  if (type.empty() || type == "text/html") return pages::Page(address, bytes);
  // A zero byte is taken as the sign of a binary file, which is not shown.
  if (bytes.find('\0') != bytes.npos) return std::nullopt;
  return pages::Page(address, "<pre>" + EscapeHtml(bytes) + "</pre>");
}

LocalPages::LocalPages()
    : archive_(pages::Archive::Open(ShippedFile("tessaril.ff"))), language_(ReadTessarilRegistry("", "Language")) {}

const std::string* LocalPages::Find(std::string_view address) const {
  if (!archive_ || !core::StartsWithNoCase(address, kLocal)) return nullptr;
  const std::string name(WithoutQuery(address).substr(kLocal.size()));
  // For "NL" this tries "NL/a.html" before "a.html".
  const pages::Archive::Entry* entry = archive_->Find(language_ + "/" + name);
  if (!entry) entry = archive_->Find(name);
  return entry ? &entry->bytes : nullptr;
}

}  // namespace games
