// Where a link leads.
#pragma once

#include <string>
#include <string_view>

namespace pages {

// The whole address of a link in the document at `base`.
std::string ResolveLink(std::string_view link, std::string_view base);

}  // namespace pages
