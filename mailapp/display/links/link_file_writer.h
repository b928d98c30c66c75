// The page of stored links, linkfile.htm in the user's folder, which he opens in a browser once he is online.
//
//   the header, whose last comment says not to alter what follows
//   <!-- LARKMOORSTOREDLINK(1) -->   where the links were found, a link for an answer, the links, a button
//   <!-- ENDLINK -->
//   further blocks
//   the footer
//
// The button of block 1 opens its removal file, qxlinks/L1.qlf, which names the page and the block.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/header/mailbox.h"

namespace mailapp {

struct LinkBlock {
  std::vector<std::string> prompt;  // its lines
  std::vector<std::string> urls;

  // For answering the message that the links stood in.
  std::string reply_text;  // what the link shows
  message::Mailboxes reply_addresses;
  std::string reply_subject, message_id;
};

class LinkFileWriter {
 public:
  explicit LinkFileWriter(std::string user_folder) : folder_(std::move(user_folder)) {}

  std::string LinkFilePath() const;
  // Adds the block. False when it wasn't stored: the user was told why, or chose to keep a foreign file.
  [[nodiscard]] bool Update(const LinkBlock& block) const;

 private:
  std::string RemovalFolder() const;
  std::string RemovalFilePath(unsigned number) const;
  std::string FormatBlock(const LinkBlock& block, unsigned number) const;
  [[nodiscard]] bool MayOverwrite() const;
  [[nodiscard]] bool WriteRemovalFile(unsigned number) const;
  [[nodiscard]] bool TidyRemovalFiles(const std::vector<unsigned>& blocks) const;

  std::string folder_;  // with its slash
};

}  // namespace mailapp
