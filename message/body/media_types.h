// The media types that the programs offer and name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/names.h"

namespace message {

// Those of a single content, or those that hold other parts.
enum class MediaKind { kComposite, kDiscrete };

std::vector<std::string> ListMediaTypes(MediaKind kind);
// False when the type isn't known. The list may be left out.
bool ListMediaSubtypes(std::string_view type, std::vector<std::string>* subtypes, MediaKind kind);
std::string DescribeMediaType(std::string_view type, std::string_view subtype);

}  // namespace message
