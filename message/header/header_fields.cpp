/*
 * Turns the fields of a message into a flat list of strings and back, and writes them as header
 * lines. Two tables of keys and member pointers drive both SaveFields and LoadFields, so a new row
 * works in both directions. A text is saved as its key and value, a list as its key, its entries
 * and an empty string. NewMessageId and SetDateNow change the texts together with their copies in
 * `parsed`, which must stay in step. The lines for the whole message and for a part share
 * WriteMimeLines.
 */
#include "message/header/header_fields.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/base/text.h"
#include "core/base/version.h"
#include "core/kit/message_id.h"
#include "message/body/charset_converter.h"
#include "message/header/encoded_words.h"
#include "message/header/header_writer.h"
#include "message/header/quoting.h"

namespace message {
namespace {

using Texts = std::vector<std::string>;

// What is saved, in this order.
struct TextKey {
  std::string_view key;
  std::string HeaderFields::*text;
  // Used where `text` is null. Each row must set one of the two, since they are followed without a
  // further check.
  std::string ContentFields::*content_text = nullptr;
};
// LoadFields finds fields by these keys, so changing one makes it pass over what was saved under
// the old key. It also searches this table first, so no key may stand in both tables.
constexpr TextKey kTextKeys[] = {
    {"content_description", nullptr, &ContentFields::description},
    {"content_disposition", nullptr, &ContentFields::disposition},
    {"content_id", nullptr, &ContentFields::id},
    {"content_md5", nullptr, &ContentFields::md5},
    {"content_transfer_encoding", nullptr, &ContentFields::transfer_encoding},
    {"content_subtype", nullptr, &ContentFields::subtype},
    {"content_type", nullptr, &ContentFields::type},
    {"date", &HeaderFields::date},
    {"followup_to", &HeaderFields::followup_to},
    {"from", &HeaderFields::from},
    {"in_reply_to", &HeaderFields::in_reply_to},
    {"keywords", &HeaderFields::keywords},
    {"lines", &HeaderFields::lines},
    {"message_id", &HeaderFields::message_id},
    {"newsgroups", &HeaderFields::newsgroups},
    {"organization", &HeaderFields::organization},
    {"path", &HeaderFields::path},
    {"references", &HeaderFields::references},
    {"reply_to", &HeaderFields::reply_to},
    {"disposition_notification_to", &HeaderFields::notification_to},
    {"sender", &HeaderFields::sender},
    {"subject", &HeaderFields::subject},
    {"x_reader", &HeaderFields::user_agent},
};

// The names and the values of parameters are lists of their own, in step.
struct ListKey {
  std::string_view key;
  Texts HeaderFields::*list;
  Parameters ContentFields::*parameters = nullptr;
  // Says whether the row saves the names or the values; it goes with `parameters`.
  std::string Parameter::*part = nullptr;
};
constexpr ListKey kListKeys[] = {
    {"bcc", &HeaderFields::bcc},
    {"cc", &HeaderFields::cc},
    {"content_disposition_attribute", nullptr, &ContentFields::disposition_parameters, &Parameter::name},
    {"content_disposition_value", nullptr, &ContentFields::disposition_parameters, &Parameter::value},
    {"content_type_attribute", nullptr, &ContentFields::type_parameters, &Parameter::name},
    {"content_type_value", nullptr, &ContentFields::type_parameters, &Parameter::value},
    {"forward_header", &HeaderFields::forward_header},
    {"initial_newsgroups", &HeaderFields::initial_newsgroups},
    {"others", &HeaderFields::others},
    {"summary", &HeaderFields::summary},
    {"to", &HeaderFields::to},
};

std::string WithoutBlanks(std::string text) {
  CollapseBlanks(text, Blanks::kRemove);
  return text;
}

void AddReferences(std::vector<std::string>& lines, std::string_view references) {
  std::string_view ids = Trim(references);
  if (ids.empty()) return;
  FoldedHeader header(lines, "References:");
  // Trim runs before each round, so several blanks count as one. Without it a blank in front would
  // give an empty id, and the loop would never move on.
  for (; !ids.empty(); ids = Trim(ids)) {
    const std::string_view id = ids.substr(0, ids.find_first_of(" \t"));
    header.Add(id);
    ids.remove_prefix(id.size());
  }
}

}  // namespace

std::vector<std::string> HeaderFields::SaveFields() const {
  Texts saved;
  for (const TextKey& key : kTextKeys) {
    const std::string& text = key.text ? this->*key.text : content.*key.content_text;
    // Empty texts are left out, so loading leaves such a field as it was.
    if (!text.empty()) saved.insert(saved.end(), {std::string(key.key), text});
  }
  for (const ListKey& key : kListKeys) {
    Texts entries{std::string(key.key)};
    if (key.list) {
      // An empty entry would be taken for the end of the list when it is loaded.
      std::ranges::copy_if(this->*key.list, std::back_inserter(entries), [](auto& entry) { return !entry.empty(); });
    } else {
      // Both rows of a parameter list use this same test. If one of them kept an entry that the
      // other drops, the later values would move to the wrong names.
      for (const Parameter& parameter : content.*key.parameters)
        if (!parameter.name.empty() && !parameter.value.empty()) entries.push_back(parameter.*key.part);
    }
    // Only the key is there, so the list is empty and isn't saved.
    if (entries.size() == 1) continue;
    entries.emplace_back();
    std::ranges::move(entries, std::back_inserter(saved));
  }
  return saved;
}

// Texts replace what the fields hold, while list entries are added to it. A name that is in
// neither table is passed over, and the next string is read as a name.
void HeaderFields::LoadFields(const std::vector<std::string>& saved) {
  for (auto entry = saved.begin(); entry != saved.end();) {
    const std::string& name = *entry++;
    const auto text = std::ranges::find(kTextKeys, name, &TextKey::key);
    if (text != std::end(kTextKeys)) {
      if (entry != saved.end()) (text->text ? this->*text->text : content.*text->content_text) = *entry++;
      continue;
    }
    const auto key = std::ranges::find(kListKeys, name, &ListKey::key);
    if (key == std::end(kListKeys)) continue;
    // Without an empty string at the end, the list takes all that is left.
    const auto end = std::find(entry, saved.end(), "");
    if (key->list) {
      Texts& list = this->*key->list;
      list.insert(list.end(), entry, end);
    } else {
      Parameters& parameters = content.*key->parameters;
      // Finds the first parameter whose part is still missing. With "charset" and "name" saved as
      // names, the first row adds two parameters without values, and the second row starts again
      // at "charset" and fills them in order.
      auto next = std::ranges::find(parameters, "", key->part);
      for (; entry != end; ++entry) {
        if (next == parameters.end()) next = parameters.insert(next, Parameter{});
        *next++.*key->part = *entry;
      }
    }
    entry = end == saved.end() ? end : end + 1;
  }
}

// A message that already has an id becomes a reply to itself: the old id is added as the last
// reference before the new one takes its place. The blank put before it does no harm with empty
// references, for AddReferences trims it.
void HeaderFields::NewMessageId(int author, std::string_view domain) {
  if (!message_id.empty()) {
    references += " " + message_id;
    parsed.references.push_back(message_id);
    parsed.flags |= MessageHeader::kIsReply;
  }
  message_id = core::NewMessageId(author, domain);
  parsed.SetMessageId(message_id);
}

void HeaderFields::SetDateNow() {
  parsed.date = CurrentTime();
  parsed.date_zone = LocalZoneOffset();
  // Made from the parsed date and zone, so that the text and `parsed` name the same moment.
  date = parsed.date.FormatRfc822(parsed.date_zone);
}

void HeaderFields::SetUserAgent() {
  // Holds a whole header line, name included, unlike most of the other texts. IsNews() is asked at
  // this moment, so a message that later turns from mail to news needs another call.
  user_agent = IsNews() ? "X-Newsreader" : "X-Mailer";
  user_agent += ": Larkmoor ";
  user_agent += kProgramVersion;
}

void HeaderFields::WriteMimeLines(std::vector<std::string>& out, bool with_version) const {
  if (with_version) out.push_back("MIME-Version: 1.0");
  AddFoldedText(out, "Content-Description", EncodeWords(content.description));
  if (!content.disposition.empty()) {
    FoldedHeader header(out, "Content-Disposition: " + content.disposition);
    for (const Parameter& parameter : content.disposition_parameters)
      header.Add(FormatDispositionParameter(parameter), ";");
  }
  AddHeaderLine(out, "Content-ID", content.id);
  AddHeaderLine(out, "Content-MD5", content.md5);
  AddHeaderLine(out, "Content-Transfer-Encoding", content.transfer_encoding);
  if (!content.type.empty()) {
    FoldedHeader header(out, "Content-Type: " + content.type + "/" + content.subtype);
    // Names with eight-bit characters become quoted encoded words here, but get percent codes in
    // the disposition above.
    for (const Parameter& parameter : content.type_parameters) header.Add(FormatTypeParameter(parameter), ";");
  }
}

std::vector<std::string> HeaderFields::WriteHeaderLines(const WriteOptions& options) const {
  // When a message is sent on, its new lines get the prefix "Resent-" and the old header follows
  // at the end. Subject and MIME lines are then left out, so that they don't stand beside those of
  // the old header.
  const bool resent = options.resend && HasForwardHeader();
  const std::string prefix = resent ? "Resent-" : "";

  Texts out;
  AddHeaderLine(out, prefix + "Message-ID", message_id);
  AddHeaderLine(out, prefix + "Date", date);
  WriteAddressLines(out, prefix + "To", to);
  WriteAddressLines(out, prefix + "Cc", cc);
  WriteAddressLines(out, prefix + "Bcc", bcc);
  AddHeaderLine(out, prefix + "From", from);
  // Written only if it says something new; the same holds for the sender and for the groups of a
  // follow-up.
  if (reply_to != from) AddHeaderLine(out, prefix + "Reply-To", reply_to);
  if (!IsNews()) AddHeaderLine(out, "Disposition-Notification-To", notification_to);
  if (sender != from) AddHeaderLine(out, prefix + "Sender", sender);
  AddHeaderLine(out, options.mailing_lists ? "X-Mailing-Lists" : "Newsgroups", WithoutBlanks(newsgroups));
  if (!resent) AddFoldedText(out, "Subject", EncodeWords(subject));
  AddHeaderLine(out, "Path", path);
  if (followup_to != newsgroups) {
    const std::string groups = WithoutBlanks(followup_to);
    // The keyword goes out in lower case, however the user typed it.
    AddHeaderLine(out, "Followup-To", EqualsNoCase(groups, "poster") ? "poster" : groups);
  }
  AddReferences(out, references);
  AddHeaderLine(out, "In-Reply-To", in_reply_to);
  AddHeaderLine(out, "Keywords", keywords);
  std::string summary_start = "Summary:";
  for (const std::string& entry : summary) {
    if (entry.empty()) continue;
    const std::string text = EncodeWords(entry);
    // The first entry that isn't empty takes the name, and the others become continuation lines:
    // "one" and "two" give "Summary: one" and " two". An entry that begins with a blank gets no
    // second one.
    out.push_back(OnOneLine(std::exchange(summary_start, "") + (IsBlank(text[0]) ? "" : " ") + text));
  }
  AddHeaderLine(out, "Lines", lines);
  AddHeaderLine(out, "Organization", EncodeWords(organization));
  // Content fields bring the MIME lines even if the options don't ask for them.
  const bool has_content = !content.type.empty() || !content.transfer_encoding.empty() || !content.disposition.empty();
  if (!resent && (options.mime || has_content)) WriteMimeLines(out, true);
  auto add_whole = [&](const Texts& whole) {
    for (const std::string& line : whole)
      if (!line.empty()) out.push_back(OnOneLine(line));
  };
  add_whole(others);
  add_whole({user_agent});
  if (options.resend) add_whole(forward_header);
  return out;
}

std::vector<std::string> HeaderFields::WritePartHeaderLines() {
  Texts out;
  AddHeaderLine(out, "Message-ID", message_id);
  // A part without a subject still gets the line.
  if (subject.empty()) out.push_back("Subject: ");
  AddFoldedText(out, "Subject", EncodeWords(subject));
  WriteMimeLines(out, true);
  // The address is cleared as it is written, so a WriteHeaderLines call after this one doesn't ask
  // for the notification again. This is why the method isn't const.
  AddHeaderLine(out, "Disposition-Notification-To", std::exchange(notification_to, ""));
  return out;
}

}  // namespace message
