/*
 * Decides, after a writer has posted, what becomes of the stored message it was about.
 * FileOriginal looks up the present place of all sections, lets ChooseAction ask the user or
 * follow the automatic setting, and moves the sections in one call at the end. The places are
 * found before the question and passed on unchanged, so the move works from where the sections lay
 * then. The helpers keep no state between them, and the store is changed only by that last call.
 */
#include "mailapp/windows/writers/original_message.h"

#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/strings.h"
#include "message/posting/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

using core::FormatRes;
using items::OfflineMailBase;
using message::ReadPurpose;
using store::Tray;

namespace {

enum class Action { kLeave, kFile, kDelete };

bool IsBoxTray(Tray tray) { return tray == Tray::kInTray || tray == Tray::kPending; }
// Takes in the views across trays as well: a writer opened from a tag or from all mail counts as
// looking at a filed message.
bool IsFiled(Tray tray) { return !IsBoxTray(tray) && tray != Tray::kOutTray && tray != Tray::kWasteBasket; }

// Where its sections lie; none when one of them has moved, or belongs to somebody else.
std::vector<OfflineMailBase::Place> FindPlaces(OfflineMailBase& mail, const OriginalMessage& original, Tray tray) {
  std::vector<OfflineMailBase::Place> places;
  for (std::uint32_t record : original.records) {
    items::MessageItem item(mail);
    // One section that can't be found gives up the whole list, so that a message is never moved in
    // part.
    if (mail.ReadItem(record, original.entry, item) != store::Found::kFound) return {};
    // In an in-tray or pending-tray the item must also belong to this seat. For a filed one it is
    // enough that it may be changed.
    if (!item.MayChange() || (IsBoxTray(tray) && item.seat != mail.seat())) return {};
    places.push_back({record, original.entry, tray, mail.seat(), IsBoxTray(tray) ? item.box : 0});
    if (mail.CheckItemPlace(places.back()) != OfflineMailBase::MoveResult::kMoved) return {};
  }
  // An original without records ends here with an empty list too, which the caller takes for a
  // refusal.
  return places;
}

std::string Outcome(const OriginalMessage& original, ReadPurpose type) {
  if (type == ReadPurpose::kQuoting) return LoadString(text::kReplyPosted);
  if (type == ReadPurpose::kCancelling) return LoadString(text::kOriginalCancelled);
  if (type == ReadPurpose::kForwarding && original.is_forwarded_part) return LoadString(text::kForwardedPartForwarded);
  if (type == ReadPurpose::kForwarding && original.contains_forwards) return LoadString(text::kForwardsForwarded);
  return LoadString(text::kOriginalForwarded);
}

Action AskAfterAnswer(const OriginalMessage& original, ReadPurpose type, Tray tray) {
  const bool is_reply = type == ReadPurpose::kQuoting;
  if (!IsBoxTray(tray) && tray != Tray::kWasteBasket) {
    const std::string question = FormatRes(text::kDeleteListedOriginal, LoadString(text::kAMailList));
    // For a reply the condition stops before the question, so a listed original stays where it is
    // and nobody is asked.
    const bool deletes =
        !is_reply && AskYesNo(text::kPostingTitle, Outcome(original, type) + question, DefaultAnswer::kNo);
    return deletes ? Action::kDelete : Action::kLeave;
  }

  const unsigned place = tray == Tray::kInTray    ? text::kAnInTray
                         : tray == Tray::kPending ? text::kAPendingTray
                                                  : text::kTheWasteBasket;
  // The enclosed part is tested first and wins if both flags are set. Forwarding doesn't need
  // these texts, because Outcome has already made the distinction.
  const unsigned offer = is_reply && original.is_forwarded_part   ? text::kFileForwardedPart
                         : is_reply && original.contains_forwards ? text::kFileForwards
                                                                  : text::kFileOriginal;
  const std::string question = Outcome(original, type) + FormatRes(offer, LoadString(place));
  // What is in the waste basket can't be deleted again, so filing is the only offer.
  if (tray == Tray::kWasteBasket) return AskYesNo(text::kPostingTitle, question) ? Action::kFile : Action::kLeave;
  const core::Answer answer =
      AskChoice(text::kPostingTitle, question, {text::kFileIt, text::kLeaveItAlone, text::kDeleteOriginal});
  // Only the first and the third button change anything. Every other answer leaves the original
  // alone.
  return answer == core::kFirstOwn ? Action::kFile : answer == core::kThirdOwn ? Action::kDelete : Action::kLeave;
}

Action ChooseAction(const OriginalMessage& original, ReadPurpose type, Tray tray) {
  switch (type) {
    case ReadPurpose::kQuoting:
    case ReadPurpose::kForwarding:
    case ReadPurpose::kCancelling:
    case ReadPurpose::kForwardingUnchanged:
      return original.files_automatically ? Action::kFile : AskAfterAnswer(original, type, tray);
    case ReadPurpose::kEditing: {
      const core::Answer answer = AskChoice(text::kPostingTitle, LoadString(text::kOriginalReposted),
                                            {text::kKeepOriginal, text::kDeleteOriginal});
      // Any answer but the second button means filing. For an original that counts as filed
      // already, FileOriginal then finds nothing to move.
      return answer == core::kSecondOwn ? Action::kDelete : Action::kFile;
    }
    default:
      return Action::kLeave;
  }
}

}  // namespace

bool FileOriginal(OfflineMailBase& mail, const OriginalMessage& original, ReadPurpose writer_type) {
  if (!original.tray) return false;
  // The out tray has withdrawn what is edited again: it is filed if some of it was sent, and else waste already.
  const bool was_withdrawn = writer_type == ReadPurpose::kEditing && original.tray == Tray::kOutTray;
  const Tray tray = was_withdrawn || IsFiled(*original.tray) ? Tray::kFiled : *original.tray;
  const std::vector<OfflineMailBase::Place> places = FindPlaces(mail, original, tray);
  if (places.empty()) return false;

  const Action action = ChooseAction(original, writer_type, tray);
  const Tray target = action == Action::kFile ? Tray::kFiled : Tray::kWasteBasket;
  // If automatic filing meets a message listed under all mail, both tray and target are kFiled,
  // and the result is false without a move.
  if (action == Action::kLeave || target == tray) return false;
  // A refusal can only mean that it was moved while the question was up.
  static_cast<void>(mail.MoveItems(places, {.tray = target}));
  return true;
}

}  // namespace mailapp
