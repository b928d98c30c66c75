// The parts of a URL, and what a relative one means within a document.
#pragma once

#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

// scheme://location/path;parameters?query#fragment
struct UrlParts {
  std::string scheme, location, path, parameters, query, fragment;
};
UrlParts ParseUrl(std::string_view url);

std::string ResolveUrl(std::string_view url, std::string_view base);

}  // namespace message
