/*
 * Shows the heading of a message that lies within another one and runs its buttons. The
 * constructor copies what it needs of the header into facts_, Finish adds the range of lines, and
 * a digest gives its entries their numbers and common id afterwards. Label, end caption and
 * buttons are worked out from facts_ each time they are asked for. Reply, forward, export, repost
 * and find go to the PartHost, while the header lines and the way to another entry are handled
 * here.
 */
#include "mailapp/display/parts/message_part.h"

#include "core/base/format.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/strings.h"
#include "mailapp/editor/view/eview.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr unsigned kMailIcons = 1833, kNewsIcons = 1836, kMailDigestIcons = 1852, kNewsDigestIcons = 1855;

// Reply-To takes the place of From when it isn't empty, then To and Cc follow. Nothing is merged,
// so an address in both To and Cc is listed twice.
message::Mailboxes PeopleOf(const message::MessageHeader& header) {
  message::Mailboxes people = header.reply_to.empty() ? header.from : header.reply_to;
  people.insert(people.end(), header.to.begin(), header.to.end());
  people.insert(people.end(), header.cc.begin(), header.cc.end());
  return people;
}

}  // namespace

// Word "enclosed message" and subject "Hello" give "enclosed message, Hello". MakeLabel calls this
// only when there is a subject, so the two can't call each other without end.
std::string MessageCaption::Title() const {
  return subject.empty() ? MakeLabel(0).lines.front() : word + ", " + subject;
}

// The subject keeps its line even when it is empty, so a date is the third line in either case.
LinePart::Label MessageCaption::MakeLabel(unsigned icon) const {
  LinePart::Label label{icon, {word + (sender.empty() ? "" : core::FormatRes(text::kMessageFrom, sender)), subject}};
  if (!date.empty()) label.lines.push_back(date);
  if (!subject.empty()) label.caption = Title();
  return label;
}

unsigned MessageCaption::FirstIcon() const { return is_mail ? kMailIcons : kNewsIcons; }

MessagePart::MessagePart(const message::HeaderInfo& info) : SectionPart(ObjectType::kMessage, info.level) {
  facts_.caption = {info.is_mail, info.caption, info.sender, info.subject, info.date};
  if (info.caption.empty())
    facts_.caption.word = LoadString(info.is_mail ? text::kEnclosedMessage : text::kEnclosedArticle);
  facts_.header_lines = info.lines;
  facts_.has_body = info.kind != message::HeaderInfo::kHeadersOnly;
  facts_.in_digest = info.in_digest;
  facts_.may_repost = info.about_own_message;
  // Without a header, people and message_id stay empty, and GetButtons then offers neither to find
  // nor to repost the message.
  if (info.header) {
    facts_.people = PeopleOf(*info.header);
    if (info.about_own_message || info.is_disposition_report) facts_.message_id = info.header->message_id;
  }
  BeginExpanded();
}

void MessagePart::Finish(message::LineRange lines) {
  facts_.lines = lines;
  // Entries of a digest get no end here. DigestView::Finish inserts a single one, behind the last
  // entry.
  if (!facts_.in_digest) InsertEnd();
}

// A count above zero also ends AwaitsDigestPosition, so an outer digest leaves this entry's number
// alone.
void MessagePart::SetDigestPosition(std::uint32_t id, std::size_t index, std::size_t count) {
  set_id(id);
  facts_.digest_index = index;
  facts_.digest_count = count;
  facts_.caption.word =
      core::FormatRes(text::kDigestEntry,
                      LoadString(facts_.caption.is_mail ? text::kDigestMessage : text::kDigestArticle), index, count);
}

unsigned MessagePart::FirstIcon() const {
  if (!facts_.in_digest) return facts_.caption.FirstIcon();
  return facts_.caption.is_mail ? kMailDigestIcons : kNewsDigestIcons;
}

LinePart::Label MessagePart::GetLabel() const { return facts_.caption.MakeLabel(IconOf(FirstIcon())); }

std::string MessagePart::GetEndCaption() const {
  return facts_.in_digest ? LoadString(text::kEndOfDigest) : LoadString(text::kEndOfEnclosed) + facts_.caption.Title();
}

std::vector<ButtonInfo> MessagePart::GetButtons() const {
  using namespace part_command;
  std::vector<ButtonInfo> buttons;
  if (IsExpanded() && facts_.has_body) buttons.emplace_back(text::kMessageHeaderButton, kHeader);
  if (IsInWriter()) return buttons;

  // A message_id is kept only for reports and messages about the user's own, and for them finding
  // and reposting replace reply and forward.
  if (IsExpanded() && !facts_.message_id.empty()) {
    if (facts_.may_repost) buttons.emplace_back(text::kRepostEnclosedButton, kRepost);
    buttons.emplace_back(text::kFindMessageButton, kFindMessage);
  } else if (IsExpanded() && facts_.has_body) {
    buttons.emplace_back(facts_.caption.is_mail ? text::kReplyEnclosedButton : text::kFollowUpEnclosedButton, kReply);
    buttons.emplace_back(text::kForwardEnclosedButton, kForward);
  }
  buttons.emplace_back(facts_.has_body ? text::kExportEnclosedButton : text::kMessageSaveButton, kSave);
  buttons.push_back(IsExpanded() ? ButtonInfo(text::kMessageHideButton, kHide)
                                 : ButtonInfo(text::kMessageShowButton, kShow));
  if (facts_.in_digest) {
    // The numbers start at 1: in entry 1 of 3, 1 < 3 enables the next button and 1 > 1 disables
    // the previous one.
    buttons.emplace_back(text::kNextEntryButton, kNextEntry, facts_.digest_index < facts_.digest_count);
    buttons.emplace_back(text::kPreviousEntryButton, kPreviousEntry, facts_.digest_index > 1);
  }
  return buttons;
}

bool MessagePart::RunCommand(unsigned command, const PartContext& context) {
  using Then = PartHost::Then;
  // The host may close the window or show another text, so it gets copies.
  const Facts facts = facts_;
  const EnclosedMessage enclosed{facts.lines, facts.caption.is_mail};
  // The window stays open for an entry of a digest, where others may still be read.
  const Then then = facts.in_digest ? Then::kStayOpen : Then::kClose;
  switch (command) {
    case part_command::kHeader:
      ToggleHeaderLines();
      return true;
    case part_command::kForward:
      context.host.ForwardEnclosed(enclosed, then);
      return false;
    case part_command::kReply:
      context.host.ReplyToEnclosed(enclosed, facts.people, then);
      return false;
    case part_command::kSave:
      context.host.SaveEnclosed(enclosed);
      return false;
    case part_command::kRepost:
      context.host.RepostEnclosed(facts.message_id, enclosed, Then::kClose);
      return false;
    case part_command::kFindMessage:
      context.host.FindOriginal(facts.message_id, Then::kStayOpen);
      return false;
    case part_command::kNextEntry:
    case part_command::kPreviousEntry:
      // A step before the first or behind the last entry gives a number that no entry has, and
      // GoToEntry then does nothing.
      GoToEntry(command == part_command::kNextEntry ? facts.digest_index + 1 : facts.digest_index - 1, context.view);
      return false;
    default:
      return SectionPart::RunCommand(command, context);
  }
}

// The common id picks the digest and the number picks the entry in it. Without a view nothing
// happens.
void MessagePart::GoToEntry(std::size_t index, EView* view) const {
  for (const auto& object : model()->objects()) {
    const auto* const entry = object->id() == id() ? dynamic_cast<const MessagePart*>(object.get()) : nullptr;
    if (view && entry && entry->facts_.digest_index == index) return view->ActivatePart(*entry, true);
  }
}

std::unique_ptr<InlineObject> MessagePart::Clone(TextModel& target, bool) const {
  if (target.settings().is_clipboard || target.settings().writer_text) return nullptr;
  // The constructor that takes Facts is private, so make_unique can't call it. The copied facts
  // include the entry's number.
  std::unique_ptr<MessagePart> copy(new MessagePart(facts_, GetLevel()));
  copy->CopySection(*this, target, true);
  copy->CopyHiddenText(*this);
  return copy;
}

}  // namespace mailapp
