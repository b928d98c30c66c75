/*
 * Writes a message anew without some of its parts and puts the result in the place of the old
 * item. RewriteText yields the remaining header and body; a Received field with a comment on the
 * removal goes in front, and RedeliverItem stores the whole. The caller's item is then read again
 * from the new message. FindRemovals later recognizes these fields by the same comment, so both
 * sides take its wording from CommentOn.
 */
#include "items/transfer/attachment_removal.h"

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "items/offline_mail_base.h"
#include "items/transfer/strings.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "platform/base/resources.h"
#include "store/admin/site_settings.h"
#include "store/spool/mail_spool.h"

namespace items {

namespace {

// There are just two wordings: 1 gives the singular, and 2 or 5 the same plural.
std::string CommentOn(std::size_t removed) {
  return "(" + LoadString(removed > 1 ? text::kAttachmentsRemoved : text::kAttachmentRemoved) + ")";
}

}  // namespace

bool RemoveAttachments(MessageItem& item, const std::vector<RemovedPart>& removed,
                       std::vector<std::uint32_t> fragments) {
  if (item.tray() == Tray::kOutTray) {
    GetPrompts().Show(
        {.title = LoadString(text::kRemoveAttachmentsTitle), .lines = {LoadString(text::kNoRemovalInOutTray)}});
    return false;
  }
  OfflineMailBase& mail = item.mail();
  const std::string domain = mail.installation().site->values().domain;
  // 0 if the item has no message id or the id doesn't match as one of our own.
  const int author = MatchOwnMessageId(item.GetMessageId().value_or("")).value_or(0);
  if (fragments.empty()) fragments = {item.message};
  std::optional<RewrittenText> text = RewriteText(*mail.installation().mail_spool, fragments, removed, true);
  if (!text) return false;

  std::vector<std::string> header;
  {
    FoldedHeader received(header, "Received:");
    received.Add("by " + domain);
    received.Add("id " + NewMessageId(author, domain));
    received.Add("; " + CurrentTime().FormatRfc822());
    received.Add(CommentOn(removed.size()));
  }
  header.insert(header.end(), text->header.begin(), text->header.end());
  std::optional<std::uint32_t> stored =
      mail.RedeliverItem(item.message, item.recipient, header, text->body, item.IsRead());
  // A stored number of 0 means that no new item came of it. That still counts as success, but the
  // item's number becomes 0. Only a failed store or a failed read returns false.
  const Found found = stored && *stored ? mail.ReadItem(*stored, 1, item) : Found::kNone;
  if (found != Found::kFound) item.message = 0;
  return stored && found != Found::kFailed;
}

std::vector<std::string> FindRemovals(std::span<const std::string> header_lines) {
  std::vector<std::string> removals;
  // Trying 1 and 2 covers both wordings, and so every number of removed parts.
  for (HeaderLines field(header_lines); field.Next();)
    if (EqualsNoCase(field.name(), "Received") &&
        (field.text().ends_with(CommentOn(1)) || field.text().ends_with(CommentOn(2))))
      removals.emplace_back(field.text());
  return removals;
}

}  // namespace items
