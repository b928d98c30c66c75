/*
 * Stores the texts of messages as packed blocks in a record file and reads them back through the
 * keys that the base holds. A text is packed, cut up, sealed block by block and added together
 * with its keys in one transaction; reading finds the first key, follows the next ones, checks and
 * unseals each block, joins the packed bytes and expands them. Nearly everything rests on base_,
 * which CreateSpool or OpenSpool sets first. Where both files are locked, the base comes before
 * the spool.
 */
#include "store/spool/spool_file.h"

#include "core/base/format.h"
#include "core/kit/compressor.h"
#include "core/records/file_transaction.h"
#include "message/body/chunk_reader.h"
#include "store/spool/strings.h"

namespace store {

namespace {

constexpr unsigned kIndexCount = 2;
constexpr std::size_t kMessageCount = 28;  // in the header

// A header line that is too long for the store is folded between two words, so that it stays one field.
void AppendHeaderLine(TextBlocks& lines, std::string_view line) {
  // What the next stored line begins with: nothing, or one space after a word had to be cut.
  std::string piece;
  while (line.size() > TextBlocks::kLongestLine - piece.size()) {
    const std::size_t room = TextBlocks::kLongestLine - piece.size();
    // A blank at index `room` itself will do, because the piece ends before it. If the limit were
    // 10, "Subject: abcdefgh" would be cut at 8 into "Subject:" and " abcdefgh".
    const std::size_t blank = line.find_last_of(" \t", room);
    // Something other than blanks must stand before the cut. After a fold the rest begins with its
    // blank, and cutting there again would take 0 characters and never end.
    const bool is_between_words = blank != line.npos && line.find_first_not_of(" \t") < blank;
    const std::size_t end = is_between_words ? blank : room;
    lines.Append(piece.append(line.substr(0, end)));
    line.remove_prefix(end);
    // The blank that was found stays at the front of the rest and marks the continuation. A cut
    // word has none, so a space is put in.
    piece = is_between_words ? "" : " ";
  }
  lines.Append(piece.append(line));
}

// The pieces of a text, as the compressor reads them.
class TextPieces {
 public:
  // pieces_ only refers to bytes in first_, last_ and the body's chunks, so the body must outlive
  // this object.
  explicit TextPieces(const MessageText& text) {
    if (!text.first_line.empty()) first_.Append(text.first_line);
    for (const std::string& line : text.header) AppendHeaderLine(first_, line);
    if (text.has_empty_line) first_.Append({});
    for (const std::string& line : text.last_lines) last_.Append(line);
    // The order of the text: first line and header, then the body, which may be null, then the
    // last lines.
    for (const ChunkList* list :
         {static_cast<const ChunkList*>(&first_), text.body, static_cast<const ChunkList*>(&last_)})
      if (list)
        for (const Chunk& chunk : list->chunks()) pieces_.push_back(chunk.bytes.empty() ? kEmptyLine : chunk.bytes);
  }

  // Added up in 64 bits, so that Pack can notice a text that is too long for the 32-bit field.
  std::uint64_t length() const {
    std::uint64_t length = 0;
    for (std::string_view piece : pieces_) length += piece.size();
    return length;
  }
  std::string Compress() const {
    std::string packed;
    packed.reserve(length() + length() / 64);  // also what can't be packed fits in
    auto next = pieces_.begin();
    // Hands out one piece per call. An empty view means the end, which is why no piece may be
    // empty itself.
    auto read = [&]() -> std::optional<std::string_view> {
      return next == pieces_.end() ? std::string_view() : *next++;
    };
    (void)KitCompress(read, [&](std::string_view bytes) { packed += bytes; });
    return packed;
  }

 private:
  // Stands for an empty chunk, and its two bytes count in length() as well.
  static constexpr std::string_view kEmptyLine{"\0\0", 2};

  TextBlocks first_, last_;
  std::vector<std::string_view> pieces_;
};

// Returns nothing for a text of 4 GiB or more, whose length wouldn't fit in a block's header.
std::optional<PackedText> Pack(const MessageText& text) {
  const TextPieces pieces(text);
  if (pieces.length() > 0xFFFFFFFF) return std::nullopt;
  return PackedText{static_cast<std::uint32_t>(pieces.length()), pieces.Compress()};
}

}  // namespace

// ---- The file and its base

bool SpoolFile::CreateSpool(std::string_view path, std::string_view title, std::uint16_t flags,
                            std::uint16_t lock_order, BaseFile& base) {
  std::lock_guard guard(lock());
  base_ = &base;
  if (!IndexedFile::Create(path, title, kIndexCount, StoreHeader::kSize, flags, lock_order)) return false;
  StoreHeader header(own_fields());
  header.version() = FormatVersion();
  // The base's time of creation, not the spool's own: OpenSpool hands it to CheckCompanion to see
  // whether the two belong together.
  header.created() = base.GetCreationTime();
  return EndWrite();
}

bool SpoolFile::OpenSpool(std::string_view path, std::uint16_t flags, std::uint16_t lock_order, BaseFile& base,
                          bool* not_found) {
  // Taken before the spool's own lock, to keep the order of locks. If the base isn't open there is
  // no lock, and the comparison with the base is left out below.
  std::optional<FileReadLock> base_lock;
  if (base.IsOpen() && !base_lock.emplace(base)) return false;
  std::lock_guard guard(lock());
  base_ = &base;
  if (!IndexedFile::Open(path, kIndexCount, flags, lock_order, not_found)) return false;
  bool sound = EndRead();
  if (!base_lock || flags & kQuiet) return sound;
  StoreHeader header(own_fields());
  // Each check runs only while the ones before it have passed, so one fault is reported and not a
  // series.
  if (sound && header.kind() != 0) sound = ReportError(text::kBadSpoolFile);
  // An older version number passes; only a newer one is refused.
  if (sound && header.version() > FormatVersion()) sound = ReportWrongVersion();
  sound = sound && base.CheckCompanion(*this, header.created(), header.base_counter());
  if (!sound) Abandon();
  return sound;
}

// Notes the base's change counter in the spool's header, where OpenSpool later compares it.
// Without a base or a counter the old value stays.
void SpoolFile::CompleteHeader() {
  if (const auto counter = base_ ? CounterBeside(*base_) : std::nullopt)
    StoreHeader(own_fields()).base_counter() = *counter;
}

bool SpoolFile::CountMessage() {
  FileWriteLock lock(*this);
  if (!lock) return false;
  ++StoreHeader(own_fields()).counter(kMessageCount);
  return lock.End();
}

bool SpoolFile::UncountMessage() {
  FileWriteLock lock(*this);
  if (!lock) return false;
  StoreHeader header(own_fields());
  // Stops at 0, since an unsigned counter would wrap to its highest value.
  if (header.counter(kMessageCount) > 0) --header.counter(kMessageCount);
  return lock.End();
}

// Nothing means that the lock failed, which differs from a spool with 0 messages.
std::optional<std::uint32_t> SpoolFile::CountMessages() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  return StoreHeader(own_fields()).counter(kMessageCount);
}

// ---- Texts

bool SpoolFile::WriteText(std::uint32_t message, TextKind kind, std::string header, const MessageText& text) {
  // The limit leaves at least 32,768 - 16,000 = 16,768 bytes for packed text in each block.
  if (header.size() > SpoolBlock::kLongestHeader) return false;
  std::optional<PackedText> own;
  // A text that comes packed is stored as it is; only others are packed here.
  if (!text.packed && !(own = Pack(text))) return false;
  const auto& [length, packed] = text.packed ? *text.packed : *own;
  const std::size_t room = SpoolBlock::kLongest - header.size();
  // Rounded up: with a header of 100 bytes there is room for 32,668, so 70,000 packed bytes take 3
  // blocks, the last with 4,664. An empty text still gets one block, which carries the header.
  const std::size_t count = packed.empty() ? 1 : (packed.size() + room - 1) / room;
  if (count > 0xFFFF) return false;

  // A return before Commit leaves the records and keys added so far uncommitted.
  FileTransaction transaction({base_, this});
  if (!transaction) return false;
  for (std::size_t i = 0; i < count; ++i) {
    std::string bytes = header + packed.substr(i * room, room);
    SpoolBlock block(bytes);
    block.header_length() = static_cast<std::uint16_t>(header.size());
    block.number() = static_cast<std::uint16_t>(i);
    block.count() = static_cast<std::uint16_t>(count);
    block.packed_length() = static_cast<std::uint16_t>(bytes.size() - header.size());
    block.text_length() = length;
    // Comes after the fields are filled in. Readers look at the header and MessageOf before they
    // unseal, or without unsealing at all, so a subclass must leave those bytes readable.
    SealBlock(bytes);
    std::optional<std::uint32_t> record = AddRecordData(bytes);
    // The key contains the record's number, so the record has to be added first.
    if (!record || !base_->AddTextEntry(TextKey(message, kind, static_cast<std::uint16_t>(i), *record))) return false;
  }
  return transaction.Commit();
}

// A spool that is older than its base has another message's text, or nothing, where the base looks for one.
std::optional<std::uint16_t> SpoolFile::ReadBlock(const TextKey& key, std::string& bytes) {
  // The buffer is reused from block to block. Only the first `length` bytes belong to this one,
  // and MessageOf is shown no more than those.
  const std::optional<std::uint16_t> length = ReadRecordAt(key.record(), bytes);
  return length && MessageOf(std::string_view(bytes).substr(0, *length)) == key.message() ? length : std::nullopt;
}

// Reads just the start of the record to see whose it is. A record that now holds another message's
// text is left alone and counts as kNone.
Found SpoolFile::DeleteBlock(const TextKey& key) {
  char start[SpoolBlock::kLongestStart];
  const std::optional<std::uint16_t> length = ReadRecordStart(key.record(), start);
  if (!length) return Found::kFailed;
  if (MessageOf({start, *length}) != key.message()) return Found::kNone;
  return DeleteRecord(key.record()) ? Found::kFound : Found::kFailed;
}

std::optional<std::string> SpoolFile::ReadHeader(std::uint32_t message) {
  FileReadLock base_lock(*base_);
  FileReadLock lock(*this);
  TextKey key;
  Found found = base_lock && lock ? base_->FindMessageText(message, false, key) : Found::kFailed;
  if (found == Found::kNone) return "";
  std::string bytes(SpoolBlock::kLongest, '\0');
  if (found == Found::kFailed || !ReadBlock(key, bytes)) return std::nullopt;
  // One block is enough, because each repeats the header.
  return bytes.substr(0, SpoolBlock(bytes).header_length());
}

bool SpoolFile::ChangeHeader(std::uint32_t message, const std::function<void(std::span<char>)>& change) {
  FileTransaction transaction({base_, this});
  TextKey key;
  Found found = transaction ? base_->FindMessageText(message, false, key) : Found::kFailed;
  // The loop stops at a key of another kind, so a body that came later keeps its header. If
  // nothing was found, this value isn't used.
  const TextKind kind = key.kind();
  std::string bytes(SpoolBlock::kLongest, '\0');
  for (; found == Found::kFound && key.kind() == kind; found = base_->NextMessageText(key)) {
    const std::optional<std::uint16_t> length = ReadBlock(key, bytes);
    if (!length) return false;
    std::span<char> block = std::span(bytes).first(*length);
    // The header is passed on as it is stored, without unsealing. The smaller of the two lengths
    // keeps a damaged header length from reaching beyond the record.
    change(block.first(std::min<std::size_t>(SpoolBlock(block).header_length(), *length)));
    if (!WriteRecordAt(key.record(), block)) return false;
  }
  // kNone is the normal end of the keys. A message without any text thus also succeeds, with
  // nothing changed.
  return found != Found::kFailed && transaction.Commit();
}

std::optional<StoredText> SpoolFile::ReadMessage(std::uint32_t message, bool prefer_stored_copy) {
  StoredText text;
  std::vector<PackedText> packed;
  Found found = ReadPacked(message, prefer_stored_copy, text.header, packed);
  if (found == Found::kFailed) return std::nullopt;
  // A message without text is a valid answer with `found` false; nothing is returned only for a
  // failure.
  text.found = found == Found::kFound;
  for (const PackedText& part : packed) {
    if (&part != &packed.front()) text.lines.AppendChunk({});
    if (!Expand(part, text.lines)) return std::nullopt;
  }
  return text;
}

std::optional<std::vector<std::string>> SpoolFile::ReadHeaderLines(std::uint32_t message) {
  std::optional<StoredText> text = ReadMessage(message);
  std::vector<std::string> lines;
  if (!text || !text->found || !ChunkReader(text->lines).ReadHeaderLines(lines, true)) return std::nullopt;
  return lines;
}

// The search may come back with the ordinary text if there is no stored copy, so the kind decides.
// Takes no lock itself; Check calls it while holding both.
Found SpoolFile::FindStoredCopy(std::uint32_t message) {
  TextKey key;
  const Found found = base_->FindMessageText(message, true, key);
  return found == Found::kFound && key.kind() != TextKind::kStoredCopy ? Found::kNone : found;
}

bool SpoolFile::Expand(const PackedText& text, ChunkList& lines) {
  // An empty text is whole only if it has no packed bytes either; the expander isn't asked.
  if (text.length == 0) return text.bytes.empty();
  std::string_view packed = text.bytes;
  std::uint64_t expanded = 0;
  // Gives all packed bytes at the first call and an empty view, the end, from then on.
  auto read = [&]() -> std::optional<std::string_view> { return std::exchange(packed, {}); };
  PackResult result = KitExpand(read, [&](std::string_view bytes) {
    expanded += bytes.size();
    // Bytes beyond the noted length are counted but not kept. With a length of 10 and pieces of 6
    // and 6, the second is dropped and 12 != 10 makes the result false.
    if (!bytes.empty() && expanded <= text.length) lines.AppendChunk(std::string(bytes));
  });
  return result == PackResult::kDone && expanded == text.length;
}

// The outer loop takes one text per round, the inner one its blocks. Texts are added to `texts`,
// and `header` is set only while that is empty, so callers pass an empty vector.
Found SpoolFile::ReadPacked(std::uint32_t message, bool prefer_stored_copy, std::string& header,
                            std::vector<PackedText>& texts) {
  FileReadLock base_lock(*base_);
  FileReadLock lock(*this);
  TextKey key;
  Found found = base_lock && lock ? base_->FindMessageText(message, prefer_stored_copy, key) : Found::kFailed;
  std::string bytes(SpoolBlock::kLongest, '\0');
  while (found == Found::kFound) {
    PackedText text;
    // Lets the inner loop read block 0, which then tells the real number.
    unsigned count = 1;
    for (unsigned number = 0; number < count; ++number) {
      // Keys that run out in the middle of a text mean a missing block, so that is a failure and
      // not an end.
      std::optional<std::uint16_t> length =
          found == Found::kFound ? ReadBlock(key, bytes) : std::optional<std::uint16_t>();
      if (!length) return Found::kFailed;
      SpoolBlock block(bytes.data(), *length);
      if (number == 0) {
        count = block.count();
        text.length = block.text_length();
        if (texts.empty()) header = bytes.substr(0, block.header_length());
      }
      // Blocks must come in order and agree with block 0, and the two lengths must add up to the
      // record's before packed() is used.
      if (block.number() != number || block.count() != count || block.text_length() != text.length ||
          *length != block.header_length() + block.packed_length() || count == 0)
        return Found::kFailed;
      // Works in place on the bytes that `block` looks at, so packed() gives the unsealed ones.
      UnsealBlock(std::span(bytes).first(*length));
      text.bytes += block.packed();
      found = base_->NextMessageText(key);
    }
    texts.push_back(std::move(text));
  }
  // The walk ends with kNone even after texts were read, and this turns it into kFound. A failure
  // stays one.
  return found == Found::kNone && !texts.empty() ? Found::kFound : found;
}

std::vector<std::string> SpoolFile::Check() {
  std::vector<std::string> problems;
  FileReadLock base_lock(*base_);
  FileReadLock lock(*this);
  if (!base_lock || !lock) return {"no lock"};
  std::uint32_t count = 0;
  TextKey key;
  Found found = key.Seek(*base_, kTextIndex);
  // Seeking from the next message's number skips the other keys of this one, so each message
  // counts once.
  for (; found == Found::kFound; found = key.Seek(*base_, kTextIndex)) {
    const std::uint32_t message = key.message();
    for (bool stored_copy : {false, true})
      if ((!stored_copy || FindStoredCopy(message) != Found::kNone) && !ReadMessage(message, stored_copy))
        problems.push_back(FormatStr("damaged text of message %1!lu!", message));
    ++count;
    key = TextKey(message + 1);
  }
  if (found == Found::kFailed) problems.push_back("unreadable keys of texts");
  // If the counter can't be read, the empty optional differs from any count and is reported too.
  if (count != CountMessages()) problems.push_back(FormatStr("wrong count instead of %1!lu!", count));
  return problems;
}

}  // namespace store
