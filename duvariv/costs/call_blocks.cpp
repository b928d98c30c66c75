/*
 * Turns calls and carriers into checksummed, compressed blocks and back. On the way out, entries
 * are encoded one by one, gathered into payloads, given a head, packed and given a second head.
 * Reading undoes this block by block and checks both sums, so damage to the packed bytes can be
 * told from damage to what they contain. The entries of a block are taken whole or not at all, and
 * a damaged block doesn't stop the search for later ones.
 */
#include "duvariv/costs/call_blocks.h"

#include <algorithm>
#include <numeric>

#include "core/base/little_endian.h"
#include "core/kit/compressor.h"

namespace duvariv {
namespace {

constexpr std::uint8_t kBlockMark = 0xFF, kCarrierBlock = 0, kRecordBlock = 1;
// A payload of 32759 bytes and its head of 4 make 32763. A packed text of that length and its own
// head make 32767, so both lengths fit the 16-bit field.
constexpr std::size_t kLongestPayload = 32759, kLongestPacked = 32763;

// Stored blocks and unpacked ones begin with the same fields.
class BlockHead : public RecordView {
 public:
  static constexpr std::size_t kSize = 4;
  using RecordView::RecordView;
  auto tag() { return At<std::uint8_t>(0); }
  auto length() { return At<std::uint16_t>(1); }
  auto checksum() { return At<std::uint8_t>(3); }
};

// Numbers have fixed places, so a changed offset or size makes existing records unreadable. Bytes
// 28 to 31 have no accessor and keep the zeros that EncodeCall fills in.
class StoredCall : public RecordView {
 public:
  static constexpr std::size_t kSize = 32;
  using RecordView::RecordView;
  auto start() { return At<TimeValue>(0); }
  auto period_start() { return At<TimeValue>(4); }
  auto cost() { return At<double>(8); }
  auto seat() { return At<std::uint16_t>(16); }
  auto carrier() { return At<CarrierId>(18); }
  auto kind() { return At<CallRecord::Kind>(20); }
  auto duration() { return At<std::int32_t>(21); }
  auto state() { return At<CallRecord::State>(25); }
  auto start_zone() { return At<std::int8_t>(26); }
  auto period_start_zone() { return At<std::int8_t>(27); }
};

// Only the lowest eight bits of the sum count, so it doesn't matter whether char is signed: 0xFF
// adds 255 or -1, and both leave 0xFF.
std::uint8_t Checksum(std::string_view bytes) {
  return static_cast<std::uint8_t>(std::accumulate(bytes.begin(), bytes.end(), 0));
}

// The body must be shorter than 65536 bytes, or its length would be cut to 16 bits.
std::string WithHead(std::uint8_t tag, std::string_view body) {
  std::string block(BlockHead::kSize, '\0');
  BlockHead head(block);
  head.tag() = tag;
  head.length() = static_cast<std::uint16_t>(body.size());
  head.checksum() = Checksum(body);
  // The fields are set before this, because appending may move the string's buffer away from under
  // the head.
  return block.append(body);
}

// What follows the head, if it is all there and its sum is right.
std::optional<std::string_view> BodyOf(std::string_view block) {
  BlockHead head(block);
  if (!head.Holds(BlockHead::kSize, head.length())) return std::nullopt;
  const std::string_view body = block.substr(BlockHead::kSize, head.length());
  return Checksum(body) == head.checksum() ? std::optional(body) : std::nullopt;
}

// Without a NUL, find returns the highest value and the limit decides. A limit beyond the end of
// the text does no harm.
std::string_view UpToNul(std::string_view text, std::size_t longest) {
  return text.substr(0, std::min(text.find('\0'), longest));
}

// Moves the view past the text and its NUL. Without a NUL the view stays as it was.
std::optional<std::string> TakeText(std::string_view& bytes) {
  const std::size_t end = bytes.find('\0');
  if (end == bytes.npos) return std::nullopt;
  std::string text(bytes.substr(0, end));
  bytes.remove_prefix(end + 1);
  return text;
}

// Text that can't be packed grows, and then takes two blocks.
std::string PackBlock(std::uint8_t kind, std::span<const std::string> entries) {
  std::string payload;
  for (const std::string& entry : entries) payload += entry;
  const std::string packed = KitCompress(WithHead(kind, payload));
  if (packed.size() <= kLongestPacked) return WithHead(kBlockMark, packed);
  // Halving keeps the entries in order but needs at least two of them. A single call has at most
  // 544 bytes before packing, far below the limit.
  const std::size_t half = entries.size() / 2;
  return PackBlock(kind, entries.first(half)) + PackBlock(kind, entries.subspan(half));
}

std::string PackBlocks(std::uint8_t kind, std::span<const std::string> entries) {
  std::string blocks;
  while (!entries.empty()) {
    std::size_t count = 0, length = 0;
    // Takes as many whole entries as fit; 60 calls of the longest size make 32640 bytes. An entry
    // must not be longer than a payload, or the count would stay 0 and the outer loop would not
    // end.
    while (count < entries.size() && length + entries[count].size() <= kLongestPayload)
      length += entries[count++].size();
    blocks += PackBlock(kind, entries.first(count));
    entries = entries.subspan(count);
  }
  return blocks;
}

std::optional<CarrierEntry> DecodeCarrier(std::string_view& bytes) {
  if (bytes.size() < sizeof(CarrierId)) return std::nullopt;
  const auto id = LoadLittle<CarrierId>(bytes.data());
  bytes.remove_prefix(sizeof id);
  std::optional<std::string> name = TakeText(bytes);
  return name ? std::optional(CarrierEntry{std::move(*name), id}) : std::nullopt;
}

// All entries of the payload or none.
template <class Entry>
bool DecodeAll(std::string_view payload, std::optional<Entry> (*decode)(std::string_view&), std::vector<Entry>& all) {
  // The list may already hold entries of earlier blocks, so a failure cuts it back to this size
  // instead of clearing it.
  const std::size_t before = all.size();
  while (!payload.empty()) {
    std::optional<Entry> entry = decode(payload);
    if (!entry) {
      all.resize(before);
      return false;
    }
    all.push_back(std::move(*entry));
  }
  return true;
}

// Adds the entries of the block at the front and leaves the view alone; the caller moves on. A
// wrong mark, length or sum outside is kPacked. Whatever fails after that, unpacking included, is
// kPlain.
CallBlocks::Damage ReadBlock(std::string_view block, CallBlocks& all) {
  const auto packed = BlockHead(block).tag() == kBlockMark ? BodyOf(block) : std::nullopt;
  if (!packed) return CallBlocks::Damage::kPacked;
  const std::string plain = KitExpand(*packed).value_or("");
  const std::optional<std::string_view> payload = BodyOf(plain);
  if (!payload || payload->empty()) return CallBlocks::Damage::kPlain;
  const std::uint8_t kind = BlockHead(plain).tag();
  // A block of an unknown kind matches neither side and counts as damaged, even if its sums are
  // right.
  const bool is_sound = (kind == kCarrierBlock && DecodeAll(*payload, DecodeCarrier, all.carriers)) ||
                        (kind == kRecordBlock && DecodeAll(*payload, DecodeCall, all.records));
  return is_sound ? CallBlocks::Damage::kNone : CallBlocks::Damage::kPlain;
}

}  // namespace

std::string EncodeCall(const CallRecord& record) {
  std::string bytes(StoredCall::kSize, '\0');
  StoredCall stored(bytes);
  stored.start() = record.start;
  stored.period_start() = record.period_start;
  stored.cost() = record.cost;
  stored.seat() = record.seat;
  stored.carrier() = record.carrier;
  stored.kind() = record.kind;
  stored.duration() = record.duration;
  stored.state() = record.state;
  stored.start_zone() = static_cast<std::int8_t>(ZoneOffsetToHalfHours(record.start_zone));
  stored.period_start_zone() = static_cast<std::int8_t>(ZoneOffsetToHalfHours(record.period_start_zone));

  // Each text keeps half of the room, and more where the other one leaves it.
  constexpr std::size_t kRoom = kLongestStoredCall - StoredCall::kSize - 2;
  // The room for both texts is 510 bytes. If each has 300, the connection claims 255, the number
  // gets the other 255, and the connection is then cut to 255. With a number of 100, the
  // connection may take 410.
  const std::string_view number = UpToNul(record.number, kRoom - UpToNul(record.connection, kRoom / 2).size());
  bytes.append(number).push_back('\0');
  bytes.append(UpToNul(record.connection, kRoom - number.size())).push_back('\0');
  return bytes;
}

std::optional<CallRecord> DecodeCall(std::string_view& bytes) {
  StoredCall stored(bytes);
  if (!stored.Holds(0, StoredCall::kSize)) return std::nullopt;
  bytes.remove_prefix(StoredCall::kSize);
  // The number is taken before the connection, in the order they were written. If either fails,
  // the view has already moved past the fixed part, so the caller must not go on reading from
  // there.
  std::optional<std::string> number = TakeText(bytes), connection = TakeText(bytes);
  if (!number || !connection) return std::nullopt;
  return CallRecord{.start = stored.start(),
                    .start_zone = ZoneHalfHoursToOffset(stored.start_zone()),
                    .period_start = stored.period_start(),
                    .period_start_zone = ZoneHalfHoursToOffset(stored.period_start_zone()),
                    .duration = stored.duration(),
                    .cost = stored.cost(),
                    .seat = stored.seat(),
                    .carrier = stored.carrier(),
                    .kind = stored.kind(),
                    .state = stored.state(),
                    .number = std::move(*number),
                    .connection = std::move(*connection)};
}

std::string PackCarriers(std::span<const CarrierEntry> carriers) {
  std::vector<std::string> entries;
  for (const CarrierEntry& carrier : carriers) {
    // The id comes first with its lowest byte in front, then the name, cut to the longest length,
    // and its NUL.
    std::string& entry = entries.emplace_back(sizeof carrier.id, '\0');
    StoreLittle(entry.data(), carrier.id);
    entry.append(UpToNul(carrier.name, CarrierTable::kLongestName)).push_back('\0');
  }
  return PackBlocks(kCarrierBlock, entries);
}

// The filter relies on the order of the enum: kShownSummary and the kinds after it are not stored.
std::string PackCalls(std::span<const CallRecord> records) {
  std::vector<std::string> entries;
  for (const CallRecord& record : records)
    if (record.kind < CallRecord::Kind::kShownSummary) entries.push_back(EncodeCall(record));
  return PackBlocks(kRecordBlock, entries);
}

CallBlocks UnpackCallBlocks(std::string_view bytes) {
  CallBlocks all;
  while (!bytes.empty()) {
    const CallBlocks::Damage damage = ReadBlock(bytes, all);
    // Keeps the first damage, since the search after it can meet more false starts.
    if (all.damage == CallBlocks::Damage::kNone) all.damage = damage;
    // A sound block is skipped by its length. After damage the next 0xFF is tried, which may lie
    // within packed data; its sums then have to reject it. The search starts at 1, so each round
    // drops at least one byte and the loop ends.
    bytes.remove_prefix(damage == CallBlocks::Damage::kNone
                            ? BlockHead::kSize + BlockHead(bytes).length()
                            : std::min(bytes.find(static_cast<char>(kBlockMark), 1), bytes.size()));
  }
  return all;
}

}  // namespace duvariv
