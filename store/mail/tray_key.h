// The lists in which a mail base keeps its items, and their keys. Each list has one index by arrival and one by date
// sent; within an index, the items of one owner lie together, in the order of their times.
//
//   TrayKey key(Tray::kInTray, box_id);
//   key.MoveToEnd();                                   the newest first
//   for (Found found = key.Prev(base, TrayOrder::kArrival); ...
//
//   0  u16  number of the copy       out tray:  0  u16  sending seat
//   2  u32  message number                      2  u16  number of the copy
//   6  i8   zone of the date sent               4  u32  message number
//   7  u32  time
//  11       owner: u32 mail box, tag or mailing list; u16 seat of a waste basket; none for all items
#pragma once

#include <optional>

#include "store/records/item_record.h"
#include "store/records/stored_key.h"

namespace store {

// A filed message lies in no tray of its own, but in the lists of its tags. So as the place of a message, kTag is
// called kFiled.
enum class Tray : std::uint8_t { kAll = 1, kInTray, kPending, kOutTray, kWasteBasket, kTag, kMailList, kFiled = kTag };
enum class TrayOrder { kArrival, kSent };

class TrayKey {
 public:
  // The start of that owner's list.
  explicit TrayKey(Tray tray = Tray::kAll, std::uint32_t owner = 0);
  static TrayKey OfItem(Tray tray, std::uint32_t owner, const ItemRecord& item, TrayOrder order);

  static unsigned IndexOf(Tray tray, TrayOrder order);
  static std::size_t LengthOf(Tray tray);
  static std::optional<Tray> OfState(std::uint8_t state);
  static ItemState StateOf(Tray tray);

  Tray tray() const { return tray_; }
  std::uint32_t owner() const;
  std::uint16_t recipient() const { return LoadLittle<std::uint16_t>(&bytes_[IsOutTray() ? 2 : 0]); }
  std::uint32_t message() const { return LoadLittle<std::uint32_t>(&bytes_[IsOutTray() ? 4 : 2]); }
  TimeValue time() const;  // none in the out tray
  std::int8_t zone() const { return IsOutTray() ? std::int8_t{} : LoadLittle<std::int8_t>(&bytes_[6]); }
  bool SameOwner(const TrayKey& other) const { return tray_ == other.tray_ && owner() == other.owner(); }

  void SetOwner(std::uint32_t owner);
  void SetItem(std::uint32_t message, std::uint16_t recipient);
  void SetTime(TimeValue time, std::int8_t zone);
  // Moves behind the last key of the owner's list. The out tray isn't ordered by owner.
  void MoveToEnd() { MoveTo('\xFF'); }

  std::span<char> bytes() { return {bytes_.data(), LengthOf(tray_)}; }
  std::span<const char> bytes() const { return {bytes_.data(), LengthOf(tray_)}; }

  // These move through the whole index, so the caller must check the owner of the key found.
  [[nodiscard]] Found Seek(IndexedFile& file, TrayOrder order) { return file.SeekKey(IndexOf(tray_, order), bytes()); }
  [[nodiscard]] Found Next(IndexedFile& file, TrayOrder order) { return file.NextKey(IndexOf(tray_, order), bytes()); }
  [[nodiscard]] Found Prev(IndexedFile& file, TrayOrder order) { return file.PrevKey(IndexOf(tray_, order), bytes()); }

  bool operator==(const TrayKey&) const = default;

 private:
  bool IsOutTray() const { return tray_ == Tray::kOutTray; }
  void MoveTo(char fill);

  Tray tray_;
  std::array<char, 15> bytes_{};
};

}  // namespace store
