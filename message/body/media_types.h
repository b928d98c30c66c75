// The media types that the programs offer and name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/namespace.h"

namespace message {

// Composite types hold other parts; discrete types have a single content.
enum class MediaKind { kComposite, kDiscrete };

std::vector<std::string> ListMediaTypes(MediaKind kind);
// Returns false if the type isn't known. The list may be left out.
bool ListMediaSubtypes(std::string_view type, std::vector<std::string>* subtypes, MediaKind kind);
std::string DescribeMediaType(std::string_view type, std::string_view subtype);

}  // namespace message
