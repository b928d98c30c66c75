/*
 * Answers questions about a header that has been read, and reads the envelope line of mailbox
 * files. The queries draw on the fields and on primary_id_, which says which of three ids counts.
 * Those that return references point into the header, or to a static empty value when there is
 * nothing, so the header must outlive their use. ParseEnvelopeLine needs no header: it takes the
 * sender token by token and leaves the remaining text to the date parser.
 */
#include "message/header/message_header.h"

#include "core/base/text.h"
#include "core/text/header_dates.h"
#include "message/header/address_parser.h"

namespace message {

MessageHeader::MessageHeader(bool is_news)
    : flags(is_news ? 0 : kIsMail), received_zone(LocalZoneOffset()), is_news_(is_news) {}

const std::string& MessageHeader::PrimaryId() const {
  static const std::string none;
  switch (primary_id_) {
    case IdSource::kMessage:
      return message_id;
    case IdSource::kResent:
      return resent.message_id;
    case IdSource::kReceived:
      return own_received.id;
    default:
      return none;
  }
}

void MessageHeader::SetMessageId(std::string id) {
  message_id = std::move(id);
  primary_id_ = IdSource::kMessage;
}

const std::vector<std::string>& MessageHeader::DeliveryRecipients() const {
  return own_received.recipients.empty() ? foreign_recipients : own_received.recipients;
}

const NamedAddress& MessageHeader::Author() const {
  static const NamedAddress nobody;
  return from.empty() ? nobody : from[0];
}

bool MessageHeader::IsReport() const {
  return EqualsNoCase(content.type, "multipart") && EqualsNoCase(content.subtype, "report");
}

bool MessageHeader::HasReportType(std::string_view type) const {
  const std::string* found = FindParameter(content.type_parameters, "report-type");
  return found && EqualsNoCase(*found, type);
}

bool MessageHeader::IsDeliveryReport() const { return IsReport() && HasReportType("delivery-status"); }

bool MessageHeader::IsDispositionReport() const { return IsReport() && HasReportType("disposition-notification"); }

bool MessageHeader::NotifyMatchesReturnPath() const {
  // With several addresses the answer is no, even if one of them is the return path.
  if (notification.size() != 1) return false;
  // Without a return path there is nothing to contradict the request.
  if (return_path.empty()) return true;
  const RouteAddress path = ParseAngleAddress(return_path);
  return SameAddress(notification[0].address, JoinAddress(path.local_part, path.domain));
}

std::vector<std::string> MessageHeader::AttributionFields(std::string_view g) const {
  const NamedAddress& author = Author();
  return {
      "a" + (author.name.empty() ? author.address : author.name + " <" + author.address + ">"),
      "d" + date.FormatDate(true, date_zone),
      "f"
      "mailto:" +
          author.address,
      "g" + std::string(g),
      "l" + std::to_string(lines),
      "m" + message_id,
      "o" + organization,
      "p" + author.name,
      "s" + subject,
      "t" + date.FormatTime(date_zone),
  };
}

EnvelopeLine ParseEnvelopeLine(std::string_view line) {
  AddressParser parser;
  parser.BeginValue(line, HeaderTokenizer::Mode::kNormal);
  parser.Accept(parser.kWord);  // "From"
  parser.Accept('<');
  RouteAddress sender;
  if (!parser.Is('>')) {
    sender.route = parser.Route();
    sender.local_part = parser.LocalPart();
    // A word without "@", such as "-" or "MAILER-DAEMON", is read as a local part and then
    // discarded, so that the sender becomes "<>".
    if (parser.Accept('@'))
      sender.domain = parser.Domain(AddressParser::Strictness::kLoose);
    else
      sender = {};
  }
  parser.Accept('>');
  // The parser has already read one token past the sender, so the date starts at that token and
  // runs on through the unread text. This relies on both views lying next to each other in `line`.
  const std::string_view date(parser.raw().data(), parser.raw().size() + parser.rest().size());
  return {FormatRouteAddr(sender), ParseDateText(date)};
}

}  // namespace message
