/*
 * Turns what TnefReader finds into lines of a message's text. Both public functions go through
 * ShowTnef, which differs only by whether it has a PartFactory: with one, files become attachment
 * views; without, each is a line of text. Embedded objects and receipt details are text in both
 * cases.
 */
#include "message/mime/tnef_text.h"

#include "core/base/format.h"
#include "core/file/path_names.h"
#include "message/mime/strings.h"
#include "message/mime/tnef_reader.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::size_t kValueColumn = 15;  // behind the label's beginning

std::string Describe(const TnefAttachment& attachment) {
  if (!attachment.is_file) return FormatRes(text::kTnefDataSummary, attachment.data->size());
  return FormatRes(text::kTnefFileSummary, attachment.title.empty() ? "" : " (" + attachment.title + ")");
}

std::string Describe(const TnefDetails& details) {
  std::string text = std::string(5, ' ') + details.heading + "\r\n";
  for (const auto& [label, value] : details.values) {
    // Lines the values up: "Subject:" has 8 characters and gets 7 blanks. A label of 15 or more
    // still gets one, so that it never touches its value.
    const std::size_t blanks = label.size() < kValueColumn ? kValueColumn - label.size() : 1;
    text += std::string(10, ' ') + label + std::string(blanks, ' ') + value + "\r\n";
  }
  return text + "\r\n";
}

bool ShowTnef(DisplayText& text, PartData& data, PartFactory* parts) {
  const TnefReader reader(data);
  // Nothing may be written before this check, as the caller takes false to mean that the text is
  // unchanged.
  if (!reader.has_attachments() && !reader.is_read_receipt() && !reader.is_unread_notice()) return false;
  const auto add = [&](const std::string& lines) {
    CharsetConverter converter;
    text.AddText(lines, CharsetConverter::kLatin1, converter);
  };
  // Views speak for themselves, so the heading is left out if there is a factory and the part has
  // attachments.
  if (!parts || !reader.has_attachments()) {
    const unsigned heading = reader.has_attachments()   ? text::kTnefAttachment
                             : reader.is_read_receipt() ? text::kTnefReadReceipt
                                                        : text::kTnefDeliveryReport;
    add(LoadString(heading) + LoadString(text::kTnefFormat) + "\r\n\r\n");
  }
  for (const TnefReader::Item& item : reader.Items()) {
    if (const auto& attachment = item.attachment) {
      if (parts && attachment->is_file) {
        AttachmentInfo info;
        info.type = "application";
        info.subtype = "octet-stream";
        // The title comes from the mail and may hold anything, so it is not used as a file name as
        // it stands.
        info.file_name = MakeSafeFileName(attachment->title).name;
        info.data = attachment->data;
        info.encoding = Encoding::kBinary;
        info.summary = Describe(*attachment);
        parts->AddAttachment(text, info);
      } else {
        add("\r\n" + Describe(*attachment));
      }
      add("\r\n");
    }
    for (const TnefDetails& details : item.details) add(Describe(details));
  }
  return true;
}

}  // namespace

bool ShowTnefAsText(DisplayText& text, PartData& data) { return ShowTnef(text, data, nullptr); }

bool ShowTnefWithViews(DisplayText& text, PartData& data, PartFactory& parts) { return ShowTnef(text, data, &parts); }

}  // namespace message
