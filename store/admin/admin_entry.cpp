/*
 * Turns an entry of the admin file into the bytes of its record and back. EncodeEntry lays out
 * fixed fields, details and ids in the clear, seals what follows the first 11 bytes, and puts the
 * name and a user's secret behind the sealed part. DecodeEntry opens the seal and takes the fields
 * out again. DecodeHead reads just what lies outside the seal, so it needs no sign-on. The views
 * are windows on bytes owned elsewhere: a string must have stopped growing before a view is put on
 * it.
 */
#include "store/admin/admin_entry.h"

#include <algorithm>

#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "core/base/version.h"
#include "store/records/id_list.h"

namespace store {

namespace {

constexpr std::size_t kHeadLength = 11, kFixedLength = 32, kSealLength = 8;
constexpr std::uint8_t kEmailNameBit = 0x80, kKindBits = 0x3F;

// The same offsets serve two kinds of bytes. In a stored record only the first 11 bytes, sealed()
// and name_and_secret() mean anything; the fields from 11 on, details() and ids() can be read only
// once the seal is open.
class EntryView : public RecordView {
 public:
  using RecordView::RecordView;
  auto sealed_length() const { return At<std::uint16_t>(0); }
  auto kind() const { return At<std::uint8_t>(2); }
  auto number() const { return At<std::uint16_t>(3); }
  auto signs_on_alone() const { return At<std::uint8_t>(5); }
  std::string_view sealed() const { return Bytes(kHeadLength, sealed_length()); }
  // Asks for more than is left and relies on Bytes to stop at the end of the record.
  std::string_view name_and_secret() const { return Bytes(kHeadLength + sealed_length(), size()); }

  auto id_count() const { return At<std::uint16_t>(11); }
  auto id_offset() const { return At<std::uint16_t>(13); }
  auto rights() const { return At<std::uint32_t>(15); }
  auto last_use() const { return At<TimeValue>(19); }
  auto second_time() const { return At<TimeValue>(23); }
  // What lies between the fixed fields and the ids.
  std::string_view details() const {
    // An offset below 32 counts as 32, so that the subtraction gives 0 and not a huge unsigned
    // number.
    return Bytes(kFixedLength, std::max<std::size_t>(id_offset(), kFixedLength) - kFixedLength);
  }
  std::string_view ids() const { return Bytes(id_offset(), std::size_t{2} * id_count()); }
};

void AppendText(std::string& bytes, std::string_view text) {
  // A NUL inside the text would end it early for the reader and shift all that follows, so the
  // text is cut there. Without one, find returns npos and the whole text is taken.
  bytes += text.substr(0, text.find('\0'));
  bytes += '\0';
}

//   0  u16  length of all this
//   2  u16  number of ratings
//   4       each: u16 service, u8 owner's value, u8 length, values
class RatingsView : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 4;

  using RecordView::RecordView;
  auto length() const { return At<std::uint16_t>(0); }
  auto count() const { return At<std::uint16_t>(2); }
};

class RatingView : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 4;

  using RecordView::RecordView;
  auto service() const { return At<std::uint16_t>(0); }
  auto owner_value() const { return At<std::uint8_t>(2); }
  auto length() const { return At<std::uint8_t>(3); }
  std::string_view values() const { return Bytes(kFixedLength, length()); }
};

RatingList ReadRatings(std::string_view bytes) {
  RatingsView head(bytes);
  RatingList ratings;
  bytes = bytes.substr(0, head.length());
  bytes.remove_prefix(std::min<std::size_t>(RatingsView::kFixedLength, bytes.size()));
  // Both the count and the bytes left bound the loop, so a count that is too high does no harm.
  for (unsigned left = head.count(); left > 0 && bytes.size() >= RatingView::kFixedLength; --left) {
    RatingView rating(bytes);
    ratings.Add({.service = rating.service(),
                 .owner_value = rating.owner_value() & 1u,
                 .values = std::string(rating.values()),
                 .limits = {}});
    // A rating with 3 values takes 4 + 3 = 7 bytes. The minimum keeps remove_prefix within the
    // bytes when the last values are cut short.
    bytes.remove_prefix(std::min(RatingView::kFixedLength + rating.length(), bytes.size()));
  }
  return ratings;
}

void AppendRatings(std::string& bytes, const RatingList& ratings) {
  std::string block(RatingsView::kFixedLength, '\0');
  for (const Rating& rating : ratings.ratings()) {
    std::string entry(RatingView::kFixedLength, '\0');
    // The length has one byte, so values beyond the 255th are dropped.
    std::string values = rating.values.substr(0, 255);
    RatingView view(entry);
    view.service() = static_cast<std::uint16_t>(rating.service);
    view.owner_value() = rating.owner_value & 1;
    view.length() = static_cast<std::uint8_t>(values.size());
    block += entry + values;
  }
  // The head is filled in last, when the block has its final size. One rating with 3 values gives
  // the length 4 + 4 + 3 = 11.
  RatingsView head(block);
  head.length() = static_cast<std::uint16_t>(block.size());
  head.count() = static_cast<std::uint16_t>(ratings.ratings().size());
  bytes += block;
}

}  // namespace

AdminEntryHead DecodeHead(std::string_view record) {
  EntryView view(record);
  AdminEntryHead head;
  head.kind = static_cast<AdminEntry::Kind>(view.kind() & kKindBits);
  head.number = view.number();
  head.signs_on_alone = view.signs_on_alone() != 0;
  std::string rest(view.name_and_secret());
  head.name = CutToken(rest, '\0');
  // EncodeEntry writes these bytes for users alone. If fewer are left, the secret keeps its
  // initial value.
  if (rest.size() >= head.secret.verifier.size() + head.secret.key_block.size()) {
    std::copy_n(rest.begin(), head.secret.verifier.size(), head.secret.verifier.begin());
    std::copy_n(rest.begin() + std::ptrdiff_t(head.secret.verifier.size()), head.secret.key_block.size(),
                head.secret.key_block.begin());
  }
  return head;
}

std::string EncodeEntry(const AdminEntry& entry) {
  std::string bytes(kFixedLength, '\0');
  if (entry.kind == AdminEntry::kUser) {
    AppendText(bytes, entry.full_name);
    AppendText(bytes, entry.notes);
  }
  if (entry.kind == AdminEntry::kUser || entry.kind == AdminEntry::kWorkgroup) AppendRatings(bytes, entry.ratings);
  if (entry.kind == AdminEntry::kUser) AppendText(bytes, kProgramVersion);
  std::size_t id_offset = bytes.size();
  AppendIds(bytes, entry.ids);

  EntryView view(bytes);
  // An e-mail name for one seat has 32 + 2 = 34 bytes; 23 of them get sealed, which makes 31. This
  // must be set before the head is copied into the record below.
  view.sealed_length() = static_cast<std::uint16_t>(bytes.size() - kHeadLength + kSealLength);
  view.kind() = static_cast<std::uint8_t>(entry.kind | (entry.is_email_name ? kEmailNameBit : 0));
  view.number() = entry.number;
  view.signs_on_alone() = entry.signs_on_alone;
  view.id_count() = static_cast<std::uint16_t>(entry.ids.size());
  view.id_offset() = static_cast<std::uint16_t>(id_offset);
  view.rights() = entry.rights;
  if (entry.kind == AdminEntry::kUser) {
    view.last_use() = entry.last_use;
    view.second_time() = entry.second_time;
  }

  std::string record = bytes.substr(0, kHeadLength) + KitSeal(std::string_view(bytes).substr(kHeadLength));
  AppendText(record, entry.name);
  if (entry.kind == AdminEntry::kUser) {
    record.append(entry.secret.verifier.begin(), entry.secret.verifier.end());
    record.append(entry.secret.key_block.begin(), entry.secret.key_block.end());
  }
  return record;
}

std::optional<AdminEntry> DecodeEntry(std::string_view record) {
  EntryView stored(record);
  // Fewer bytes than the head promises mean that the record was cut off.
  if (stored.sealed().size() != stored.sealed_length()) return std::nullopt;
  std::optional<std::string> opened = KitUnseal(stored.sealed());
  if (!opened || opened->size() < kFixedLength - kHeadLength) return std::nullopt;
  // With the clear head in front again, the offsets are those from before the sealing.
  std::string bytes = std::string(record.substr(0, kHeadLength)) + *opened;
  EntryView view(bytes);

  AdminEntryHead head = DecodeHead(record);
  AdminEntry entry;
  entry.kind = head.kind;
  entry.number = head.number;
  entry.name = head.name;
  entry.signs_on_alone = head.signs_on_alone;
  entry.secret = head.secret;
  entry.is_email_name = view.kind() & kEmailNameBit;
  entry.rights = view.rights();
  entry.ids = ReadIds<std::uint16_t>(view.ids());
  std::string details(view.details());
  if (entry.kind == AdminEntry::kUser) {
    entry.last_use = view.last_use();
    entry.second_time = view.second_time();
    entry.full_name = CutToken(details, '\0');
    entry.notes = CutToken(details, '\0');
  }
  // Cutting off both texts has left a user's ratings at the front; a workgroup's are there from
  // the start. The program version behind a user's ratings isn't read.
  if (entry.kind == AdminEntry::kUser || entry.kind == AdminEntry::kWorkgroup) entry.ratings = ReadRatings(details);
  return entry;
}

}  // namespace store
