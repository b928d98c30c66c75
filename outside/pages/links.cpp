#include "outside/pages/links.h"

#include "message/html/url.h"

namespace pages {

std::string ResolveLink(std::string_view link, std::string_view base) {
  constexpr std::string_view kShort = "file:/", kLocal = "file:///";
  std::string address = message::ResolveUrl(link, base);
  if (address.starts_with(kShort) && !address.starts_with("file://")) address.replace(0, kShort.size(), kLocal);
  return address;
}

}  // namespace pages
