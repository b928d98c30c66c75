// Object records as bytes, and the names that their types travel under. A record carries neither its type nor its
// length; field_codec.h draws its fields.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "games/protocol/object_records.h"

namespace games {

// Names are compared exactly.
[[nodiscard]] std::optional<dbfile> FindObjectTypeByName(std::string_view name);
// The type's name.
[[nodiscard]] std::optional<std::string_view> FindObjectTypeByNumber(dbfile type);

std::string EncodeObjectRecord(const ObjectRecord& record);
// Takes one record from the front of the bytes. On failure they stay as they are.
[[nodiscard]] std::optional<ObjectRecord> DecodeObjectRecord(dbfile type, std::string_view& bytes);

}  // namespace games
