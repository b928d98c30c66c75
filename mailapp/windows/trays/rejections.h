// Refuses mail by hand: the senders get a delivery report, and the user may delete the messages as well.
#pragma once

#include <vector>

#include "mailapp/windows/trays/tray_moves.h"

namespace mailapp {

void RejectItems(std::vector<items::MessageItem> items, const TrayPlace& shown_in, HWND owner);

// Puts reports, such as rejections and read receipts, into the out tray. They are given by their message numbers.
bool QueueOutgoing(const std::vector<std::uint32_t>& reports);
// Tells the windows and the online program of messages that were put into the out tray in another way.
void AnnounceOutgoing();

// After that, the out tray is looked after until nothing waits in it. The default mail box calls this when it
// closes.
void StopRejectionTimer();

}  // namespace mailapp
