/*
 * Gives a part the type, subtype and encoding that hold when the message names none, and works out
 * from its fields how it wants to be shown. PartDisposition reads a PartHeader once, when it is
 * made, so the header's fields must be filled in before.
 */
#include "message/mime/part_header.h"

#include "core/base/text.h"
#include "core/file/path_names.h"

namespace message {

PartHeader::PartHeader(Default default_type, std::size_t lines) : first_line(lines) {
  type = default_type == kMessage ? "message" : "text";
  subtype = default_type == kMessage ? "rfc822" : "plain";
  transfer_encoding = "7bit";
}

bool PartHeader::IsType(std::string_view wanted) const { return EqualsNoCase(type, wanted); }

bool PartHeader::IsType(std::string_view wanted, std::string_view wanted_subtype) const {
  return IsType(wanted) && EqualsNoCase(subtype, wanted_subtype);
}

std::string PartHeader::TypeParameter(std::string_view name) const {
  const std::string* value = FindParameter(type_parameters, name);
  return value ? *value : std::string();
}

PartDisposition::PartDisposition(const PartHeader& part) {
  const std::string* name = FindParameter(part.disposition_parameters, "filename");
  // The `name` of the type is looked at only without a `filename`. It gives kNamed, which a known
  // disposition below replaces.
  if (!name && (name = FindParameter(part.type_parameters, "name"))) code = kNamed;
  if (EqualsNoCase(part.disposition, "attachment"))
    code = kAttachment;
  else if (EqualsNoCase(part.disposition, "inline"))
    code = kInline;
  if (name && !name->empty()) file_name = MakeSafeFileName(*name).name;

  if (code == kAttachment || (!part.IsType("text") && !part.IsType("application"))) return;
  if (EqualsNoCase(part.subtype, "sgml") || EqualsNoCase(part.subtype, "rtf")) code = kAttachment;
  // Even inline HTML without a file name becomes kNamed, so WantsBox() is true for it. An
  // attachment has returned above and stays one.
  if (EqualsNoCase(part.subtype, "html")) code = kNamed;
}

bool IsMimeHeader(const MessageHeader& header) {
  const ContentFields& content = header.content;
  if (!content.transfer_encoding.empty() || (!content.type.empty() && !content.subtype.empty())) return true;
  // The version field alone isn't enough: one of these fields must stand beside it.
  return header.has_mime_version &&
         !(content.description.empty() && content.id.empty() && content.md5.empty() && content.disposition.empty());
}

}  // namespace message
