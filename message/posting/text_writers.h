// Writes a stretch of written text, without attachments, as the body of a message.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "message/posting/written_text.h"

namespace message {

using TextElements = std::span<const WrittenText::Element>;

// A text goes out as UTF-8 only when it has characters outside ISO 8859-1.
enum class WireCharset { kLatin1, kUtf8 };
std::string ForWire(std::string_view characters, WireCharset charset);

// Both return the line of the current piece at which the signature begins, if there is one.
std::optional<std::size_t> WritePlain(LineWriter& out, const WrittenText& text, TextElements elements,
                                      WireCharset charset = WireCharset::kLatin1);
std::optional<std::size_t> WriteEnriched(LineWriter& out, TextElements elements,
                                         WireCharset charset = WireCharset::kLatin1);  // RFC 1896

}  // namespace message
