/*
 * Reads the stream in one pass: the constructor checks the signature, then ReadAttribute collects
 * the attributes of the listed ids until one cannot be read. Class attributes set the receipt and
 * notice flags on the way. Items() later walks the collected list and joins the separate
 * attributes of an attachment, so their order in the stream matters.
 */
#include "message/mime/tnef_reader.h"

#include <algorithm>

#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "message/mime/tnef_properties.h"

namespace message {
namespace {

constexpr std::uint32_t kSignature = 0x223E9F78;
constexpr std::size_t kMaxText = 1 << 20;  // of everything but an attachment's data

enum Id : std::uint32_t {
  kTitle = 0x00018010,
  kData = 0x0006800F,
  kRendering = 0x00069002,  // begins an attachment
  kProperties = 0x00069003,
  kOriginalClass = 0x00070006,
  kClass = 0x00078008,
};

template <class T>
std::optional<T> ReadNumber(PartData& data) {
  char bytes[sizeof(T)];
  if (data.Read(bytes, sizeof bytes) != sizeof bytes) return {};
  return LoadLittle<T>(bytes);
}

bool IsKept(std::uint32_t id) {
  return id == kTitle || id == kData || id == kRendering || id == kProperties || id == kOriginalClass || id == kClass;
}

}  // namespace

TnefReader::TnefReader(PartData& data) {
  data.Seek(0);
  if (ReadNumber<std::uint32_t>(data) != kSignature || !ReadNumber<std::uint16_t>(data)) return;
  while (ReadAttribute(data)) {
  }
}

bool TnefReader::ReadAttribute(PartData& data) {
  const auto level = ReadNumber<std::uint8_t>(data);
  const auto id = ReadNumber<std::uint32_t>(data);
  const auto length = ReadNumber<std::uint32_t>(data);
  // A length that was read implies a level and an id, as these stand before it. Comparing with
  // what is left, instead of adding to the position first, cannot overflow.
  if (!length || *length > data.size() - data.position()) return false;
  const std::size_t end = data.position() + *length;

  if (IsKept(*id)) {
    Attribute attribute{.level = *level, .id = *id};
    if (*id == kData) {
      attribute.data = std::make_shared<PartData>();
      for (std::size_t left = *length; left > 0;) {
        const std::string_view bytes = data.NextSegment().substr(0, left);
        if (bytes.empty() || !attribute.data->Append(bytes)) return false;
        left -= bytes.size();
      }
      has_attachments_ = true;
    } else if (*length <= kMaxText) {
      attribute.bytes.resize(*length);
      if (data.Read(attribute.bytes.data(), *length) != *length) return false;
      if (*id == kClass || *id == kOriginalClass) RecogniseClass(attribute.bytes);
    }
    // A text longer than kMaxText is still added, but with empty bytes: a title is then empty and
    // a rendering has kind 0.
    attributes_.push_back(std::move(attribute));
  }
  // Moves past data that was not read. If the sum behind it is missing, reading ends, but the
  // attribute just added stays.
  data.Seek(end);
  return ReadNumber<std::uint16_t>(data).has_value();
}

void TnefReader::RecogniseClass(std::string_view message_class) {
  is_read_receipt_ |= StartsWithNoCase(message_class, "Report.IPM.Note.RN") ||
                      StartsWithNoCase(message_class, "IPM.Microsoft Mail.Read Receipt");
  is_unread_notice_ |= StartsWithNoCase(message_class, "Report.IPM.Note.IPNNRN");
}

std::vector<TnefReader::Item> TnefReader::Items() const {
  constexpr std::uint8_t kOfAttachment = 2;
  std::vector<Item> items;
  std::optional<TnefAttachment> open;
  const auto close = [&] {
    // An attachment that never got data is dropped. The reset is needed even after the move, since
    // a moved-from optional still holds a value.
    if (open && open->data) items.push_back({.attachment = std::move(open), .details = {}});
    open.reset();
  };
  for (const Attribute& attribute : attributes_) {
    if (attribute.level != kOfAttachment) {
      close();
      // Both flags are final by now, so a class that stands behind the properties counts too.
      if (attribute.id != kProperties || !(is_read_receipt_ || is_unread_notice_)) continue;
      if (auto details = ReadTnefDetails(attribute.bytes); !details.empty())
        items.push_back({.attachment = {}, .details = std::move(details)});
    } else if (attribute.id == kRendering) {
      close();
      const int kind = attribute.bytes.empty() ? 0 : attribute.bytes[0];
      open = TnefAttachment{.title = {}, .data = {}, .is_file = kind == 1 || kind == 3};
    } else if (open && attribute.id == kTitle) {
      open->title = attribute.bytes.substr(0, attribute.bytes.find('\0'));
    } else if (open && attribute.id == kData) {
      open->data = attribute.data;
    }
  }
  close();
  return items;
}

}  // namespace message
