// The provider's three protocols. Each function serves one connection until it ends.
#pragma once

#include "samples/provider/connection.h"
#include "samples/provider/message_folder.h"

namespace samples {

void ServePop3(Connection& connection, MessageFolder& mailbox);
// Keeps each message in `sent`, with its envelope in front, and puts an answer into the mailbox.
void ServeSmtp(Connection& connection, MessageFolder& sent, MessageFolder& mailbox);
void ServeNntp(Connection& connection, MessageFolder& articles);

}  // namespace samples
