/*
 * Turns the engine's answers into the events that callers receive. A table pairs an answer's kind
 * with an event's and says which member each field of the message fills; ToEvent finds the row and
 * copies field by field. Object records don't fit in a message, so they wait in a queue of their
 * own, and the message only says that the next one is its own. Answers with records must therefore
 * be converted once each, in the order in which they were queued.
 */
#include "games/comms/engine/answer_queue.h"

#include <algorithm>
#include <array>

namespace games {
namespace {

using enum MessageKind;

// The members of an event that an answer's fields can go to.
enum Slot {
  // Must stay first: its value is zero, so the slots that a row leaves out mean that the field is
  // ignored.
  kNowhere,
  kError,
  kHandle,
  kSequence,
  kSize,
  kRecord,
  kId,
  kStatus,
  kNickname,
  kAddressee,
  kName,
  kText,
  kLetter
};

// The position in slots is the number of the message's field. The letter is for answers whose kind
// alone decides it, so that several kinds can share one event.
struct Conversion {
  MessageKind answer;
  mtype event;
  std::array<Slot, 4> slots{};
  char letter = 0;
};

// For Aleft, field 0 goes to id, field 1 to nickname and field 2 to text, while field 3 is
// ignored. A kind may have only one row, since the search stops at the first match.
constexpr Conversion kConversions[] = {
    {Merror, mtype::kError, {kError}},
    {Aopen, mtype::kOpen, {kHandle, kSequence, kSize}},
    {Anext, mtype::kNext, {kHandle, kRecord}},
    {Aclose, mtype::kClose, {kHandle, kSequence}},
    {Acreate, mtype::kCreate, {kName, kRecord}},
    {Afind, mtype::kFind, {kName, kRecord}},
    {Aupdate, mtype::kUpdate, {kName, kRecord}},
    {Adelete, mtype::kDelete, {kName, kRecord}},
    {Aoffer, mtype::kOffer, {kId, kNickname}},
    {Aretract, mtype::kRetract, {kId}},
    {Aretraction, mtype::kRetraction, {kId, kNickname}},
    {Aaccept, mtype::kAccept, {kId, kNickname}},
    {Aselect, mtype::kSelect, {kId, kNickname}},
    {Areject, mtype::kReject, {kId, kNickname}},
    {Adeselect, mtype::kDeselect, {kId, kNickname}},
    {Alockin, mtype::kLockin, {kId}},
    {Alockout, mtype::kLockout},
    {Aleft, mtype::kLeft, {kId, kNickname, kText}},
    {Aarrived, mtype::kArrived, {kId, kStatus, kNickname}},
    {Awithdrawn, mtype::kWithdrawn},
    {Acancel, mtype::kCancel},
    {Amessage, mtype::kMessage, {kNickname, kText}},
    {Asetparam, mtype::kSetparam, {kName, kText}},
    {Astart, mtype::kStart},
    {Aplay, mtype::kPlay},
    {Aendplay, mtype::kEndplay},
    {Aforumin, mtype::kForumin, {kId}},
    {Aforumout, mtype::kForumout, {kId}},
    {Afarrived, mtype::kForumArrived, {kId, kStatus, kNickname}},
    {Afleft, mtype::kForumLeft, {kId, kNickname, kText}},
    {Aforumchat, mtype::kForumChat, {kId, kNickname, kAddressee, kText}},
    {Anickname, mtype::kPager, {kNickname, kAddressee, kText}, pager_letter::kNickname},
    {Aclub, mtype::kPager, {kNickname, kAddressee, kText}, pager_letter::kClub},
    {Adonotdisturb, mtype::kPager, {kNickname, kLetter}},
    {Aresultstr, mtype::kResultText, {kNickname, kText}},
    {Alogin, mtype::kLogin},
    {Msvrerror, mtype::kServerText, {kText}},
};

}  // namespace

tsEvent AnswerQueue::ToEvent(const EngineMessage& message) {
  // Has no row because its error is fixed and not read from a field.
  if (message.kind == Mproto) return ErrorEvent(ts_error::kProtocol);
  const Conversion* conversion = std::ranges::find(kConversions, message.kind, &Conversion::answer);
  // An answer without a row becomes an empty event, which looks to the caller as if nothing had
  // arrived.
  if (conversion == std::end(kConversions)) return {};

  tsEvent event{.kind = conversion->event, .letter = conversion->letter};
  for (std::size_t field = 0; field < conversion->slots.size(); ++field) {
    switch (conversion->slots[field]) {
      case kNowhere:
        break;
      case kError:
        event.error = message.Number(field);
        break;
      case kHandle:
        event.handle = message.Number(field);
        break;
      case kSequence:
        event.sequence = message.Number(field);
        break;
      case kSize:
        event.size = message.Number(field);
        break;
      case kRecord:
        // This takes the record out of the queue, so converting the same message again would get
        // the next answer's record.
        event.record = TakeRecord(message.Number(field));
        break;
      case kId:
        event.id = message.Number(field);
        break;
      case kStatus:
        event.status = message.Number(field);
        break;
      case kNickname:
        event.nickname = message.Text(field);
        break;
      case kAddressee:
        event.addressee = message.Text(field);
        break;
      case kName:
        event.name = message.Text(field);
        break;
      case kText:
        event.text = message.Text(field);
        break;
      case kLetter:
        // Replaces the row's letter. It matches tsMessageEx, which sends the letter as a
        // one-character text.
        event.letter = message.Text(field)[0];
        break;
    }
  }
  return event;
}

// A reference other than kNextRecord gives no record and leaves the queue alone. With kNextRecord
// a record must be waiting, because front is not valid on an empty queue.
std::optional<ObjectRecord> AnswerQueue::TakeRecord(std::int32_t reference) {
  if (reference != kNextRecord) return std::nullopt;
  ObjectRecord record = std::move(records_.front());
  records_.pop_front();
  return record;
}

// Both queues are emptied together, since a record left behind would be handed to a later answer.
void AnswerQueue::Clear() {
  messages_.Clear();
  records_.clear();
}

}  // namespace games
