// Writes single header lines. A line end within a value can't start a new header.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "message/header/mailbox.h"
#include "message/namespace.h"

namespace message {

// "name: value"; nothing for an empty value.
void AddHeaderLine(std::vector<std::string>& lines, std::string_view name, std::string_view value);

// The same for free text, such as a subject: a long one is broken at its blanks.
void AddFoldedText(std::vector<std::string>& lines, std::string_view name, std::string_view value);

// A header of several pieces. It breaks between them, so that its lines stay short.
class FoldedHeader {
 public:
  FoldedHeader(std::vector<std::string>& lines, std::string start) : lines_(lines), line_(std::move(start)) {}
  ~FoldedHeader();
  // The separator is appended to the previous piece.
  void Add(std::string_view piece, std::string_view separator = {});

 private:
  std::vector<std::string>& lines_;
  std::string line_;
};

// The entries of an address line, such as "Ann Example <ann@example.com>".
std::vector<std::string> FormatMailboxes(const Mailboxes& mailboxes);
// What stands between the commas of an entry that the user typed. Those within a name or a comment don't count.
std::vector<std::string> SplitAddresses(std::string_view entry);
// The entries, separated by commas. One that the user typed may hold many addresses; the lines break between them.
void WriteAddressLines(std::vector<std::string>& lines, std::string_view name, const std::vector<std::string>& entries);

// A copy of a header in which 8-bit characters are encoded where the syntax allows it.
std::vector<std::string> EncodeEightBitLines(std::span<const std::string> lines);

}  // namespace message
