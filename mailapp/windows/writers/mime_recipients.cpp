#include "mailapp/windows/writers/mime_recipients.h"

#include <algorithm>

#include "core/base/text.h"
#include "mailapp/windows/readers/header_summary.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

MimeRecipients::MimeRecipients(const message::Correspondence& header, std::span<const std::string> known,
                               const LookUp& look_up) {
  message::Mailboxes copies = header.cc;
  copies.insert(copies.end(), header.bcc.begin(), header.bcc.end());
  Add(header.to, known, look_up);
  Add(copies, known, look_up);
}

void MimeRecipients::Add(const message::Mailboxes& people, std::span<const std::string> known, const LookUp& look_up) {
  count_ += people.size();
  const std::size_t first = unconfirmed_.size();
  bool last_is_undecided = false;
  for (const message::NamedAddress& person : people) {
    const MimeKnowledge knowledge = look_up(person);
    if (knowledge == MimeKnowledge::kReadsMime) continue;
    const bool is_known = knowledge != MimeKnowledge::kNoMime && std::ranges::any_of(known, [&](const auto& address) {
                            return core::EqualsNoCase(address, person.address);
                          });
    unconfirmed_.push_back({person, is_known, is_known || knowledge == MimeKnowledge::kNotListed});
    last_is_undecided = knowledge == MimeKnowledge::kUndecided;
  }
  // The user's answer is about an entry of the address book only when that stands alone.
  if (unconfirmed_.size() == first + 1 && last_is_undecided) unconfirmed_.back().is_learned = true;
}

bool MimeRecipients::HasDoubt() const { return !std::ranges::all_of(unconfirmed_, &Recipient::is_known); }

bool MimeRecipients::AllReadMime() const { return count_ > 0 && !HasDoubt(); }

bool MimeRecipients::Confirm(const Record& record) const {
  if (HasDoubt()) {
    std::string question = LoadString(count_ > 1 ? text::kRecipientsLackMime : text::kRecipientLacksMime);
    if (count_ > 1) {
      message::Mailboxes people;
      for (const Recipient& recipient : unconfirmed_) people.push_back(recipient.person);
      std::string names;
      AppendAddressList(names, people);
      question += names + "\n";
    }
    if (!AskYesNo(text::kPostingMimeTitle, question + "\n" + LoadString(text::kPostMimeAnyway))) return false;
  }
  for (const Recipient& recipient : unconfirmed_)
    if (recipient.is_learned && !record(recipient.person)) break;
  return true;
}

}  // namespace mailapp
