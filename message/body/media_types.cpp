/*
 * Answers from two fixed tables, one for each MediaKind, which media types and subtypes are
 * offered, and puts a type into words. The list functions copy the names in table order, so the
 * caller owns what it gets. Type names are compared without regard to case.
 */
#include "message/body/media_types.h"

#include <span>

#include "core/base/format.h"
#include "core/base/text.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

// The views point to string literals, which last as long as the program.
struct MediaType {
  std::string_view name;
  std::vector<std::string_view> subtypes;
};

std::span<const MediaType> Types(MediaKind kind) {
  // Built once, at the first call, and never changed, so spans into it stay valid. A new entry
  // shows up in the lists where it stands here; the order isn't strictly alphabetical, as gif
  // before g3fax shows.
  static const MediaType kDiscrete[] = {
      {"application",
       {"activemessage",
        "andrew_inset",
        "applefile",
        "atomicmail",
        "commonground",
        "cybercash",
        "dca-rft",
        "dec-dx",
        "eshop",
        "iges",
        "mac-binhex40",
        "mathematica",
        "macwriteii",
        "msword",
        "news-message-id",
        "news-transmission",
        "octet-stream",
        "oda",
        "pdf",
        "pgp-encrypted",
        "pgp-keys",
        "pgp-signature",
        "postscript",
        "riscos",
        "remote-printing",
        "rtf",
        "sgml",
        "slate",
        "vnd.ms-excel",
        "vnd.ms-powerpoint",
        "vnd.ms-project",
        "vnd.ms-works",
        "wita",
        "wordperfect5.1",
        "x400-bp",
        "zip"}},
      {"audio", {"basic", "32kadpcm"}},
      {"image", {"cgm", "gif", "g3fax", "ief", "jpeg", "naplps", "png", "tiff"}},
      {"model", {"iges", "mesh", "vrml"}},
      {"text", {"enriched", "html", "plain", "rfc822-headers", "richtext", "sgml", "tab-separated-values", "x-vcard"}},
      {"video", {"mpeg", "quicktime"}},
  };
  static const MediaType kComposite[] = {
      {"message", {"delivery-status", "external-body", "news", "partial", "rfc822"}},
      {"multipart",
       {"alternative", "appledouble", "digest", "encrypted", "form-data", "header-set", "mixed", "parallel", "related",
        "report", "signed"}},
  };
  // The two arrays differ in length and so in type; naming the span on one side gives both a
  // common type.
  return kind == MediaKind::kDiscrete ? std::span<const MediaType>(kDiscrete) : kComposite;
}

}  // namespace

std::vector<std::string> ListMediaTypes(MediaKind kind) {
  std::vector<std::string> names;
  for (const MediaType& type : Types(kind)) names.emplace_back(type.name);
  return names;
}

bool ListMediaSubtypes(std::string_view type, std::vector<std::string>* subtypes, MediaKind kind) {
  for (const MediaType& known : Types(kind)) {
    if (!EqualsNoCase(known.name, type)) continue;
    // This replaces what the list held; for an unknown type the list is left as it was.
    if (subtypes) subtypes->assign(known.subtypes.begin(), known.subtypes.end());
    return true;
  }
  return false;
}

std::string DescribeMediaType(std::string_view type, std::string_view subtype) {
  // Only text types are worded from the resources; application and zip simply become
  // application/zip, in the case given.
  if (!EqualsNoCase(type, "text")) return std::string(type) + "/" + std::string(subtype);
  if (EqualsNoCase(subtype, "plain")) return LoadString(text::kPlainTextType);
  if (EqualsNoCase(subtype, "enriched")) return LoadString(text::kEnrichedTextType);
  if (EqualsNoCase(subtype, "html")) return LoadString(text::kHtmlTextType);
  if (EqualsNoCase(subtype, "richtext")) return LoadString(text::kRichTextType);
  // Text subtypes without a string of their own end here, such as x-vcard.
  return FormatRes(text::kOtherTextType, subtype);
}

}  // namespace message
