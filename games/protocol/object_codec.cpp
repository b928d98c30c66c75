/*
 * Converts object records to and from bytes and looks up their type names. The dbfile numbers, the
 * alternatives of ObjectRecord and kTypeNames share one order, which ties the three together.
 * Encoding visits the record with a FieldWriter; decoding first makes an empty record of the
 * wanted type, which a FieldReader then fills.
 */
#include "games/protocol/object_codec.h"

#include <algorithm>
#include <array>
#include <utility>

#include "games/protocol/field_codec.h"

namespace games {
namespace {

// Taken from the variant, so a name too many doesn't compile, but a missing one leaves an empty
// name at the end.
constexpr std::size_t kTypeCount = std::variant_size_v<ObjectRecord>;

// In the order of dbfile.
constexpr std::array<std::string_view, kTypeCount> kTypeNames = {
    "callback",   "census",    "chat",           "club",   "clubmember", "echo",       "euro96parameter", "gameattr",
    "gameplayer", "instance",  "instanceplayer", "kndraw", "knentrant",  "knockout",   "ladder",          "laentrant",
    "league",     "leentrant", "logevent",       "offer",  "parameter",  "proposal",   "rgame",           "player",
    "spectating", "sysvar",    "user",           "rforum", "urplayer",   "rclientinf", "user2",           "logevent2"};

// Turns a run-time number into a compile-time index: the fold tries each index, and only the equal
// one emplaces. Type 3 makes a ClubRecord.
template <std::size_t... kType>
ObjectRecord EmptyRecord(dbfile type, std::index_sequence<kType...>) {
  ObjectRecord record;
  ((std::size_t(type) == kType ? void(record.emplace<kType>()) : void()), ...);
  return record;
}

}  // namespace

std::optional<dbfile> FindObjectTypeByName(std::string_view name) {
  const auto found = std::ranges::find(kTypeNames, name);
  if (found == kTypeNames.end()) return std::nullopt;
  return dbfile(found - kTypeNames.begin());
}

std::optional<std::string_view> FindObjectTypeByNumber(dbfile type) {
  // A negative number becomes a huge one in the cast, so this one comparison refuses it too.
  if (std::size_t(type) >= kTypeCount) return std::nullopt;
  return kTypeNames[std::size_t(type)];
}

std::string EncodeObjectRecord(const ObjectRecord& record) {
  std::string bytes;
  // The writer's data limit of 0 doesn't matter, since no record has a std::string field.
  std::visit(FieldWriter(bytes), record);
  return bytes;
}

std::optional<ObjectRecord> DecodeObjectRecord(dbfile type, std::string_view& bytes) {
  if (!FindObjectTypeByNumber(type)) return std::nullopt;
  ObjectRecord record = EmptyRecord(type, std::make_index_sequence<kTypeCount>());
  FieldReader reader(bytes);
  std::visit(reader, record);
  if (!reader.ok()) return std::nullopt;
  // Reached only after success, which is how a failed call leaves the caller's bytes alone.
  bytes = reader.rest();
  return record;
}

}  // namespace games
