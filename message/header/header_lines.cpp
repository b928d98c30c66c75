/*
 * Finds the headers among raw lines and drops those that must not reach other people. Next joins a
 * header with its continuation lines into one text; the filters judge that text but copy the
 * physical lines, so folding survives. The walk ends at the first empty line, and Remaining gives
 * what comes from there on.
 */
#include "message/header/header_lines.h"

#include <algorithm>

#include "core/base/text.h"

namespace message {
namespace {

// Providers note here whose mailbox it was, which isn't always an address that people know.
constexpr std::string_view kMailboxLines[] = {"Delivered-To", "X-Delivered-To", "X-Original-To", "Envelope-To",
                                              "X-Envelope-To"};

}  // namespace

NameAndValue SplitHeaderLine(std::string_view line) {
  const std::size_t colon = line.find(':');
  if (colon == line.npos) return {};
  // The length is given because the characters begin with a NUL, which would end the literal. In
  // "Subject : x" the name stops before the blank.
  const std::size_t name_end = line.find_first_of(std::string_view("\0\t :", 4));
  const std::size_t value = line.find_first_not_of(" \t", colon + 1);
  return {line.substr(0, name_end), value == line.npos ? "" : line.substr(value)};
}

bool HeaderLines::Next() {
  begin_ = end_;
  if (begin_ == lines_.size()) return false;
  text_ = lines_[end_++];
  if (text_.empty()) return false;
  auto continues = [&] { return end_ < lines_.size() && !lines_[end_].empty() && IsBlank(lines_[end_][0]); };
  if (!continues()) return true;
  // Only a folded header is copied. text_ then points into joined_, which the next folded header
  // overwrites.
  joined_ = text_;
  for (; continues(); ++end_) {
    joined_ += lines_[end_];
    // Once set, this stays set, even after Rewind.
    if (lines_[end_].find_first_not_of(" \t") == std::string::npos) blank_continuation_ = true;
  }
  text_ = joined_;
  return true;
}

bool IsFetchLine(std::string_view text) {
  const auto [name, value] = SplitHeaderLine(text);
  if (std::ranges::any_of(kMailboxLines, [&](std::string_view line) { return EqualsNoCase(name, line); })) return true;
  // A message that was joined from several keeps their lines under other names.
  if (!EqualsNoCase(name, "Received") && !StartsWithNoCase(name, "X-Received-part-")) return false;
  if (StartsWithNoCase(value, "(duplicate)")) return true;
  // Blanks are evened out so that "with LMTP" behind a tab matches too. The LMTP pattern has no
  // closing blank, so "LMTPS" matches as well.
  std::string relay = ToLower(value);
  CollapseBlanks(relay, Blanks::kSingle);
  // Servers put a message into a mailbox by LMTP, and say into whose.
  return relay.find(" with pop3 ") != relay.npos || relay.find(" with lmtp") != relay.npos;
}

std::vector<std::string> WithoutFetchLines(std::span<const std::string> lines) {
  std::vector<std::string> kept;
  HeaderLines header(lines);
  while (header.Next())
    if (!IsFetchLine(header.text())) header.CopyField(kept);
  const auto rest = header.Remaining();
  kept.insert(kept.end(), rest.begin(), rest.end());
  return kept;
}

// Unlike WithoutFetchLines, this stops at the empty line and leaves out the body.
std::vector<std::string> HeaderToForward(std::span<const std::string> lines) {
  std::vector<std::string> kept;
  for (HeaderLines field(lines); field.Next();)
    if (!EqualsNoCase(field.name(), "Bcc") && !EqualsNoCase(field.name(), "Resent-Bcc") && !IsFetchLine(field.text()))
      field.CopyField(kept);
  return kept;
}

void PrepareForSending(std::vector<std::string>& lines, bool is_article) {
  struct Recipients {
    bool any = false, visible = false, blind = false;
  } plain, resent;
  HeaderLines header(lines);
  while (header.Next()) {
    std::string_view name = header.name();
    Recipients& recipients = StartsWithNoCase(name, "Resent-") ? resent : plain;
    if (&recipients == &resent) name.remove_prefix(7);
    const bool visible = EqualsNoCase(name, "To") || EqualsNoCase(name, "Cc");
    const bool blind = EqualsNoCase(name, "Bcc");
    recipients.visible |= visible;
    recipients.blind |= blind;
    recipients.any |= visible || blind || EqualsNoCase(name, "From");
  }

  // A message that is sent on is judged by its "Resent-" lines alone: with "Resent-From: a" and
  // "To: c" there is no visible recipient.
  const std::string prefix = resent.any ? "Resent-" : "";
  const Recipients& recipients = resent.any ? resent : plain;
  const bool replace_blind = recipients.blind && !recipients.visible;
  bool insert_blind = !is_article && !recipients.blind && !recipients.visible;

  std::vector<std::string> kept;
  kept.reserve(lines.size() + 1);
  for (header.Rewind(); header.Next();) {
    const std::string_view name = header.name();
    if (EqualsNoCase(name, prefix + "Bcc")) {
      if (replace_blind) kept.push_back(prefix + "Bcc:");
    } else if (EqualsNoCase(name, "Bcc")) {
      // Whoever gets the message sent on needn't know them either.
    } else if (!name.empty() && !EqualsNoCase(name, "Return-Path") && !IsFetchLine(header.text())) {
      // The empty Bcc goes before the first From, once; a header without From gets none.
      if (insert_blind && EqualsNoCase(name, prefix + "From")) {
        kept.push_back(prefix + "Bcc:");
        insert_blind = false;
      }
      header.CopyField(kept);
    }
  }
  const auto rest = header.Remaining();
  kept.insert(kept.end(), rest.begin(), rest.end());
  // Both header and rest look into lines, so lines may change only after the last use of them.
  lines = std::move(kept);
}

}  // namespace message
