/*
 * Sorts the To, Cc and Bcc recipients by what the look-up and the list of known addresses say
 * about each. The constructor does the sorting, and the queries and Confirm work from its result.
 */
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
  for (const message::Mailboxes* people : {&header.to, &header.cc, &header.bcc})
    for (const message::NamedAddress& person : *people) {
      ++count_;
      const MimeKnowledge knowledge = look_up(person);
      if (knowledge == MimeKnowledge::kReadsMime) continue;
      // The look-up's "no" is tested first, so a known address that is marked as lacking MIME
      // still leads to the question.
      if (knowledge == MimeKnowledge::kNoMime)
        lacking_.push_back(person);
      else if (std::ranges::any_of(known, [&](auto& address) { return core::EqualsNoCase(address, person.address); }))
        learned_.push_back(person);
      else
        ++undecided_;
    }
}

// Learned recipients count as readers: two people, one looked up as a reader and one learned, give
// true.
bool MimeRecipients::AllReadMime() const { return count_ > 0 && lacking_.empty() && undecided_ == 0; }

bool MimeRecipients::Confirm(const Record& record) const {
  if (!lacking_.empty()) {
    std::string question = LoadString(count_ > 1 ? text::kRecipientsLackMime : text::kRecipientLacksMime);
    if (count_ > 1) {
      std::string names;
      AppendAddressList(names, lacking_);
      question += names + "\n";
    }
    if (!AskYesNo(text::kPostingMimeTitle, question + "\n" + LoadString(text::kPostMimeAnyway))) return false;
  }
  // The first record that fails ends the loop, but the answer stays true, as posting doesn't
  // depend on it.
  for (const message::NamedAddress& person : learned_)
    if (!record(person)) break;
  return true;
}

}  // namespace mailapp
