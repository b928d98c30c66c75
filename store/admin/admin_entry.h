// One entry of the admin file: a user, a workgroup, an e-mail name, or the list of who gets dead letters.
//
//    0  u16  n: length of the sealed part
//    2  u8   kind; bit 7: also an e-mail name
//    3  u16  number
//    5  u8   signs on without a password
//   11  n    sealed (KitSeal), 8 bytes longer than what is in it:
//              11  u16  number of ids
//              13  u16  offset of the ids
//              15  u32  rights
//              19  u32  last use
//              23  u32  the same, in files where nobody wrote anything else there
//              32       user:      full name, notes, ratings, version of the program that wrote the entry, ids
//                       workgroup: ratings, ids
//                       others:    ids
//                         the ids are a user's workgroups, or else the seats that belong to the entry
//       ...  name
//        48  user: what is kept of the password (core/kit/kit.h)
//
// Texts end with a NUL. Offsets are those of the entry before it is sealed.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/time_value.h"
#include "core/kit/kit.h"
#include "store/records/rating_list.h"

namespace store {

struct AdminEntry {
  enum Kind : std::uint8_t { kUser, kWorkgroup, kEmailName, kDeadLetter };

  static constexpr std::size_t kLongest = 3000;

  Kind kind = kUser;
  std::uint16_t number = 0;
  std::string name;
  bool is_email_name = false;
  std::uint32_t rights = 0;
  std::vector<std::uint16_t> ids;
  RatingList ratings;

  // Of a user.
  std::string full_name, notes;
  bool signs_on_alone = false;  // without the dialog, and without a password
  TimeValue last_use, second_time;
  UserSecret secret;
};

// What can be read before anybody has signed on.
struct AdminEntryHead {
  AdminEntry::Kind kind = AdminEntry::kUser;
  std::uint16_t number = 0;
  bool signs_on_alone = false;
  std::string name;
  UserSecret secret;
};
AdminEntryHead DecodeHead(std::string_view record);

std::string EncodeEntry(const AdminEntry& entry);
std::optional<AdminEntry> DecodeEntry(std::string_view record);  // Returns nothing for a damaged record.

}  // namespace store
