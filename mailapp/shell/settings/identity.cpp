/*
 * Turns a place's section of the settings into an Identity and back. Both directions first work
 * out the usual values, from the default mail box's identity where the place inherits one and from
 * the user's defaults otherwise. Loading lays the stored values over these, and saving compares
 * with them, so the two must agree on what is usual. The reply address and the receipt address
 * depend on other values of the same identity, which therefore have to be settled before them.
 */
#include "mailapp/shell/settings/identity.h"

#include "core/file/own_choices.h"
#include "core/file/path_names.h"
#include "core/file/profile_store.h"
#include "mailapp/shell/settings/strings.h"
#include "message/header/mailbox.h"
#include "platform/base/resources.h"
#include "uikit/settings/appearance_settings.h"

namespace mailapp {
namespace {

using uikit::FontKind;

// A text that really is a single "-" can't be kept, because it is read back as empty.
constexpr char kNone[] = "-", kSignatureKey[] = "Signature";
constexpr std::uint8_t kLastAccess = 2;

// Loading and saving walk the same table, so a folder added here is handled by both.
struct TextKey {
  const char* key;
  std::string Identity::*member;
};
constexpr TextKey kFolderKeys[] = {{"ImportPath", &Identity::import_path},
                                   {"ExportPath", &Identity::export_path},
                                   {"DecodePath", &Identity::decode_path}};

// The kind selects the font of last resort, and on saving also the unit of the height.
struct FontKey {
  const char* key;
  LOGFONT Identity::*member;
  FontKind kind;
};
constexpr FontKey kFontKeys[] = {{"ScreenFont", &Identity::screen_font, FontKind::kFixed},
                                 {"StandFont", &Identity::stand_font, FontKind::kSystem},
                                 {"PrintFont", &Identity::print_font, FontKind::kPrinted},
                                 {"HTMLFont", &Identity::html_font, FontKind::kDisplayed}};

// The slot's number is part of the stored key: kListText is 12 and has Color12. Renumbering the
// slots would give existing settings to other colors.
std::string ColorKey(std::size_t slot) { return "Color" + std::to_string(slot); }

// What a place has when its section is empty, but for the two addresses that follow from its other values.
Identity Inherited(const IdentityPlace& place, const IdentityDefaults& defaults) {
  Identity usual;
  if (place.inherited) {
    // The copy also brings the seat, folders, fonts and colors along; the steps after it replace
    // what a place doesn't take over unchanged.
    usual = *place.inherited;
  } else {
    usual.full_name = defaults.full_name;
    usual.domain = defaults.domain;
    usual.organization = defaults.organization;
    usual.attribution = LoadString(text::kMailAttribution);
    usual.forward = LoadString(text::kForwardingText);
    usual.signature = FullSignaturePath({}, defaults.user_folder);
    for (const TextKey& folder : kFolderKeys) usual.*folder.member = defaults.home_folder;
    for (const FontKey& font : kFontKeys) usual.*font.member = uikit::LoadFontSetting({}, {}, {}, {}, font.kind);
  }
  // A sender that the user may not use gives way to the user's own name, and the seat changes with
  // it. Without a default box the sender is still empty here and gets its value the same way.
  if (!defaults.find_email_name(usual.sender)) {
    usual.sender = defaults.user_name;
    usual.sender_seat = defaults.seat;
  }
  // This comes after the copy, so a news stand doesn't take over the mail attribution of the
  // default box.
  if (place.is_news) usual.attribution = LoadString(text::kNewsAttribution);
  // The access of the place's own record goes before the inherited one: with 1 in the default box
  // and 2 in the record, the result is 2.
  usual.default_access = place.access.value_or(usual.default_access);
  return usual;
}

// For the default box, `own` must already have its final name, sender and domain. Another place
// gets the default box's address even if its own name differs.
std::string UsualReplyTo(const IdentityPlace& place, const Identity& own) {
  return place.inherited ? place.inherited->reply_to
                         : message::FormatMailboxParts(own.full_name, own.sender, own.domain);
}

// Where the default mail box asks for receipts to its reply address, every place asks for them to its own.
std::string UsualMdnTo(const IdentityPlace& place, const Identity& own) {
  if (!place.inherited) return {};
  return place.inherited->mdn_to == place.inherited->reply_to ? own.reply_to : place.inherited->mdn_to;
}

// The full path. None when the settings name no file, or one that only another account has chosen.
std::optional<std::string> StoredSignature(const core::ProfileStore& settings, const IdentityPlace& place,
                                           const IdentityDefaults& defaults) {
  const std::string name = settings.GetString(place.section, place.sub_key, kSignatureKey);
  std::string path = FullSignaturePath(name, defaults.user_folder);
  // The stored name is tested, not the path, since an empty name also gives a path: that of
  // standard.sig.
  if (name.empty() || !core::IsOwnFile(defaults.user_folder, kSignatureKey, path)) return {};
  return path;
}

}  // namespace

const Colors& DefaultColors() {
  constexpr COLORREF kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255),
                     kPink = RGB(255, 128, 128);
  // The order is that of ColorSlot. A missing entry would still compile and leave the last slot
  // black.
  static constexpr Colors kColors{kBlack, kWhite, kWhite, kBlack, kRed, kBlue,  // readers
                                  kBlack, kWhite, kWhite, kBlack, kRed, kBlue,  // writers
                                  kBlack, kWhite, kBlack, kPink,  kBlue};       // lists
  return kColors;
}

Identity LoadIdentity(const core::ProfileStore& settings, const IdentityPlace& place,
                      const IdentityDefaults& defaults) {
  const auto read = [&](const char* key) { return settings.GetString(place.section, place.sub_key, key); };
  // An empty string counts as not stored, so `value` must hold the usual value beforehand.
  const auto take = [&](const char* key, std::string& value) {
    if (std::string stored = read(key); !stored.empty()) value = std::move(stored);
  };
  const auto take_optional = [&](const char* key, std::string& value) {
    take(key, value);
    if (value == kNone) value.clear();
  };
  const auto number = [&](const char* key, auto usual) {
    return settings.GetNumber(place.section, place.sub_key, key, std::uint32_t(usual));
  };

  Identity own = Inherited(place, defaults);
  own.spelling.Load(settings, place.section, place.sub_key, place.inherited ? &place.inherited->spelling : nullptr);
  // Name and seat are replaced together or not at all. A stored name that the user may not use
  // leaves the usual sender in place.
  if (const auto seat = defaults.find_email_name(read("Sender"))) {
    own.sender = read("Sender");
    own.sender_seat = *seat;
  }
  take("Username", own.full_name);
  take("Domain", own.domain);
  // The assignment sets the usual value and passes the member itself on, which a stored value then
  // overwrites. It has to follow the sender, name and domain, and MDNTo has to follow it.
  take("ReplyTo", own.reply_to = UsualReplyTo(place, own));
  take_optional("MDNTo", own.mdn_to = UsualMdnTo(place, own));
  take_optional("Organization", own.organization);
  take_optional("Attribution", own.attribution);
  take_optional("Forward", own.forward);
  own.signature = StoredSignature(settings, place, defaults).value_or(own.signature);
  for (const auto& [key, member] : kFolderKeys) {
    take(key, own.*member);
    own.*member = core::AddTrailingSlash(own.*member);
  }

  // The range is checked before the number is narrowed; otherwise 256 would become 0 and pass.
  if (const auto access = number("DefPrivate", own.default_access); access <= kLastAccess)
    own.default_access = std::uint8_t(access);
  own.default_owner = std::uint16_t(number("DefOwner", own.default_owner));
  own.ignore_addresses = settings.GetBool(place.section, place.sub_key, "AddrIgnore", own.ignore_addresses);
  // Numbers past the last choice are treated differently: a Flash of 3 becomes kWhileMail, while
  // an MDNAction of 7 is cut to 2, which is kDefer.
  const std::uint32_t flash = number("Flash", own.flash);
  own.flash = flash <= std::uint32_t(Flash::kNever) ? Flash(flash) : Flash::kWhileMail;
  own.mdn_action = MdnAction(std::min(number("MDNAction", own.mdn_action), std::uint32_t(MdnAction::kDefer)));

  // Without a stored value the font stays as it was inherited.
  for (const auto& [key, member, kind] : kFontKeys)
    if (!read(key).empty()) own.*member = uikit::LoadFontSetting(settings, place.section, place.sub_key, key, kind);
  for (std::size_t slot = 0; slot < kColorSlots; slot++)
    own.colors[slot] =
        uikit::ReadColorSetting(settings, place.section, place.sub_key, ColorKey(slot), own.colors[slot]);
  return own;
}

void SaveIdentity(core::ProfileStore& settings, const IdentityPlace& place, const IdentityDefaults& defaults,
                  const Identity& own) {
  const std::string &section = place.section, &sub = place.sub_key;
  const auto write = [&](const char* key, const std::string& value, const std::string& usual) {
    settings.SetStringOrDefault(section, sub, key, value, usual);
  };
  // Both sides are translated before they are compared. An empty organization is written as "-"
  // where "Traders" is usual, but is no difference where the usual one is empty too.
  const auto write_optional = [&](const char* key, const std::string& value, const std::string& usual) {
    write(key, value.empty() ? kNone : value, usual.empty() ? kNone : usual);
  };

  own.spelling.Save(settings, section, sub, place.inherited ? &place.inherited->spelling : nullptr);
  const Identity usual = Inherited(place, defaults);
  write("Sender", own.sender, usual.sender);
  write("Username", own.full_name, usual.full_name);
  write("Domain", own.domain, usual.domain);
  // The comparison uses `own`, not `usual`: when the default box gets a new full name, an address
  // that merely follows from it isn't a difference.
  write("ReplyTo", own.reply_to, UsualReplyTo(place, own));
  write_optional("MDNTo", own.mdn_to, UsualMdnTo(place, own));
  write_optional("Organization", own.organization, usual.organization);
  write_optional("Attribution", own.attribution, usual.attribution);
  write_optional("Forward", own.forward, usual.forward);
  // Another account's choice stays for that one.
  if (own.signature != usual.signature || StoredSignature(settings, place, defaults))
    write(kSignatureKey, ShortSignatureName(own.signature, defaults.user_folder),
          ShortSignatureName(usual.signature, defaults.user_folder));
  // The folder, the key and the full path are the same three that StoredSignature asks IsOwnFile
  // about.
  core::NoteOwnFile(defaults.user_folder, kSignatureKey, own.signature);
  for (const auto& [key, member] : kFolderKeys) write(key, own.*member, usual.*member);

  // Without these keys, a news stand takes the values of the default box at the next load.
  if (place.is_news) {
    for (const char* key : {"Flash", "DefPrivate", "MDNAction", "DefOwner", "AddrIgnore"})
      settings.DeleteKey(section, sub, key);
  } else {
    // These are written without a comparison, so a place that has been saved keeps its own numbers
    // when the default box changes.
    settings.SetNumber(section, sub, "Flash", std::uint32_t(own.flash));
    settings.SetNumber(section, sub, "DefPrivate", own.default_access);
    settings.SetNumber(section, sub, "MDNAction", std::uint32_t(own.mdn_action));
    settings.SetNumber(section, sub, "DefOwner", own.default_owner);
    settings.SetBool(section, sub, "AddrIgnore", own.ignore_addresses);
  }

  for (const auto& [key, member, kind] : kFontKeys) {
    const auto height = kind == FontKind::kPrinted ? uikit::FontHeight::kPoints : uikit::FontHeight::kScreen;
    if (uikit::SameFont(own.*member, usual.*member))
      settings.DeleteKey(section, sub, key);
    else
      uikit::WriteFontSetting(settings, section, sub, key, own.*member, height);
  }
  for (std::size_t slot = 0; slot < kColorSlots; slot++) {
    // Deleting also removes the key of an earlier save, when a color has been set back to the
    // usual one.
    if (own.colors[slot] == usual.colors[slot])
      settings.DeleteKey(section, sub, ColorKey(slot));
    else
      uikit::WriteColorSetting(settings, section, sub, ColorKey(slot), own.colors[slot]);
  }
}

// The folder is put directly before the name and so needs its "/". With "/Home/user001/", the name
// Work.sig gives /Home/user001/Work.sig; an empty folder leaves the bare name.
std::string FullSignaturePath(std::string_view name, const std::string& user_folder) {
  if (core::IsFullPath(name)) return std::string(name);
  return user_folder + std::string(name.empty() ? "standard.sig" : name);
}

// Reverses FullSignaturePath. A path outside the folder stays whole.
std::string ShortSignatureName(std::string_view path, const std::string& user_folder) {
  return std::string(path.substr(path.starts_with(user_folder) ? user_folder.size() : 0));
}

}  // namespace mailapp
