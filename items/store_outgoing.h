// Stores what a writer window posts: the message goes into the mail base, with the writer's own copy and those for
// recipients in this household, and into the groups of the household's mailing lists. The programs then send what is
// in the out tray.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "items/reply_builder.h"
#include "message/body/text_blocks.h"

namespace items {

struct OutgoingMessage {
  ReplyBuilder& header;  // gets its id and date
  const ChunkList& body;
  const ChunkList* stored_copy = nullptr;  // for the writer window, until the message is sent
  int signature_lines = 0;
  bool is_part = false;  // of a message that is sent in several
  bool is_abandoned = false;

  // The writer's own copy.
  std::uint32_t box = 0;
  std::vector<std::uint32_t> tags;
  std::uint16_t owner = 0;
  std::uint8_t access = 0;
};

struct StoredOutgoing {
  std::uint32_t message = 0;
  std::uint16_t recipient = 0;      // number of the copy that is sent; 0 for an article that stays here
  std::vector<std::string> groups;  // whose lists show something new
  std::string message_id;
  std::vector<std::string> replaced_ids;  // of the articles that it cancels or supersedes
};

// Stores everything in one transaction, so that a failure leaves nothing behind.
[[nodiscard]] std::optional<StoredOutgoing> StoreOutgoing(const Installation& installation,
                                                          const OutgoingMessage& outgoing);

// Removes the article with that id from its local groups, and returns their numbers. There may be none; only a failure
// returns nothing.
[[nodiscard]] std::optional<std::vector<std::uint32_t>> UnfileFromGroups(const Installation& installation,
                                                                         std::string_view message_id);

// Withdraws an article that its author has cancelled or replaced, with the user's request for its text. A server may
// offer it once more, so it stays known until it expires.
[[nodiscard]] bool WithdrawReplaced(const Installation& installation, std::string_view message_id);

}  // namespace items
