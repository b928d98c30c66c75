// The settings that every mail box, tray and news stand has of its own: who writes from it, how it looks, where it
// imports and exports. They lie in the place's section of the user's settings.
//
// Only what differs from the default mail box is kept there, so that the other places follow when that one changes.
// A "-" stands for a text that is meant to be empty.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "mailapp/editor/spelling/spell_options.h"
#include "platform/draw/gdi.h"

namespace core {
class ProfileStore;
}

namespace mailapp {

// The number is also that of the key: Color0 to Color16.
enum ColorSlot {
  kReaderText,
  kReaderBackground,
  kReaderSelectedText,
  kReaderSelectedBackground,
  kReaderQuotedText,
  kReaderHeaderText,
  kWriterText,
  kWriterBackground,
  kWriterSelectedText,
  kWriterSelectedBackground,
  kWriterQuotedText,
  kWriterSignatureText,
  kListText,
  kListBackground,
  kListSelectedText,
  kListSelectedBackground,
  kListAuthorText,
  kColorSlots,
};
using Colors = std::array<COLORREF, kColorSlots>;
const Colors& DefaultColors();

enum class Flash { kWhileMail, kWhileUnread, kNever };  // when a minimized mail box draws attention
enum class MdnAction { kSend, kDoNotSend, kDefer };     // for a message that asks for a read receipt

struct Identity {
  std::string sender;  // the e-mail name, before the "@"
  std::uint16_t sender_seat = 0;
  std::string full_name, domain, reply_to, organization;
  std::string attribution, forward;  // the standard texts, with their % codes
  std::string signature;             // the full path of its file
  std::string mdn_to;                // who asks for read receipts; "" for nobody

  Colors colors = DefaultColors();
  LOGFONT screen_font, html_font, stand_font;
  LOGFONT print_font;  // its height counts in points

  std::string import_path, export_path, decode_path;  // folders, each with its "/"

  std::uint16_t default_owner = 0;  // of the mail that arrives; 0 is the user
  std::uint8_t default_access = 0;  // items::MessageItem::Access
  Flash flash = Flash::kWhileMail;
  MdnAction mdn_action = MdnAction::kDefer;  // as a setting, kDefer means that none is ever sent
  bool ignore_addresses = false;             // the address book doesn't learn from this box's mail

  SpellOptions spelling;
};

// Where an identity is kept, and what it falls back on.
struct IdentityPlace {
  std::string section, sub_key;
  bool is_news = false;
  const Identity* inherited = nullptr;  // the default mail box's; null for that box itself
  std::optional<std::uint8_t> access;   // of a mail box's record, for when the settings name none
};

// The values of last resort.
struct IdentityDefaults {
  std::string user_name, full_name, domain, organization;
  std::uint16_t seat = 0;
  std::string user_folder, home_folder;  // each with its "/"
  // The seat that an e-mail name belongs to; none when the user may not use the name.
  std::function<std::optional<std::uint16_t>(std::string_view name)> find_email_name;
};

Identity LoadIdentity(const core::ProfileStore& settings, const IdentityPlace& place, const IdentityDefaults& defaults);
void SaveIdentity(core::ProfileStore& settings, const IdentityPlace& place, const IdentityDefaults& defaults,
                  const Identity& identity);

// A signature in the user's folder is named without that folder. No name means "standard.sig".
std::string FullSignaturePath(std::string_view name, const std::string& user_folder);
std::string ShortSignatureName(std::string_view path, const std::string& user_folder);

}  // namespace mailapp
