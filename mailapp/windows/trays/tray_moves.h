// Moves messages between trays for the user: shows the progress, explains each refusal, and tells the windows.
#pragma once

#include <cstdint>
#include <vector>

#include "items/message_item.h"
#include "mailapp/windows/boxes/tray_kind.h"
#include "platform/base/types.h"
#include "store/mail/mail_base.h"

namespace mailapp {

// A tray as the base knows it. Any kind of filed list means "filed".
struct TrayPlace {
  TrayKind kind = TrayKind::kFiled;
  std::uint32_t box = 0;  // counts only for an in or pending tray
};

// Where a move takes the item from. Filed lists also show what still lies in the user's boxes and out tray.
TrayPlace ResolveSource(const items::MessageItem& item, const TrayPlace& shown_in);

struct MoveRequest {
  TrayPlace from;  // the tray that shows the items
  TrayPlace to;
  HWND owner = 0;       // of the progress box and the alerts
  bool moves = true;    // false: only the tags change
  bool reports = true;  // false: refusals aren't shown
  std::vector<std::uint32_t> add_tags, remove_tags;
};

constexpr std::size_t kItemsPerTransaction = 1000;

// Returns true when all of them are where they should be.
bool MoveItems(const std::vector<items::MessageItem>& items, const MoveRequest& request);

enum class MoveOutcome {
  kMoved,
  kNotFound,
  kInTrayOfAnother,
  kOutgoing,
  kInTransit,
  kNotAllowed,
  kTagsNotAllowed,
  kPartOfMessage,
  kFailed,
};
MoveOutcome OutcomeOf(store::MailBase::MoveResult result);

// The warning for a single move that was refused.
void ReportMoveFailure(MoveOutcome why, const items::MessageItem& item, TrayKind target, HWND owner);

}  // namespace mailapp
