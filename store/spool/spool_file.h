// The texts of a base's messages, packed, in records of up to 32,768 bytes.
//
// A text is packed as a whole and cut into blocks. Each block begins with the same header, which describes the message,
// so that the base can be rebuilt from its spool. The base knows in which records the blocks are (TextKey).
//
//   0  u16  h: length of the header
//   2  u16  number of this block, from 0
//   4  u16  number of blocks
//   6  u16  n: packed bytes in this block
//   8  u32  length of the text before it was packed
//  12       what the kind of spool says of the message
//   h  n    packed bytes
//
// A spool belongs to one base, and its lock comes after the base's. It notes how far the base has changed, so both are
// always changed in one FileTransaction.
#pragma once

#include <optional>
#include <string>

#include "store/records/base_file.h"
#include "store/spool/message_text.h"

namespace store {

class SpoolBlock : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 12;
  static constexpr std::size_t kLongestStart = 64;  // has the message's number in it
  static constexpr std::size_t kLongest = 32768, kLongestHeader = 16000;

  using RecordView::RecordView;
  auto header_length() const { return At<std::uint16_t>(0); }
  auto number() const { return At<std::uint16_t>(2); }
  auto count() const { return At<std::uint16_t>(4); }
  auto packed_length() const { return At<std::uint16_t>(6); }
  auto text_length() const { return At<std::uint32_t>(8); }
  std::string_view packed() const { return Bytes(header_length(), packed_length()); }
};

struct StoredText {
  bool found = false;
  std::string header;  // of its first block, packed bytes excluded
  // An empty chunk divides an article's header from a body that came later.
  ChunkList lines;
};

class SpoolFile : public IndexedFile, public PairedSpool {
 public:
  using IndexedFile::IndexedFile;

  IndexedFile& file() override { return *this; }
  Found DeleteBlock(const TextKey& key) override;
  bool UncountMessage() override;
  [[nodiscard]] std::optional<std::uint32_t> CountMessages();
  BaseFile* base() const { return base_; }

  // Returns nothing if the text can't be read or is damaged. The writer's stored copy of an unsent message is read only
  // with `prefer_stored_copy`.
  [[nodiscard]] std::optional<StoredText> ReadMessage(std::uint32_t message, bool prefer_stored_copy = false);

  // The header lines of a message's text; none if it isn't there or is damaged.
  [[nodiscard]] std::optional<std::vector<std::string>> ReadHeaderLines(std::uint32_t message);

  // Whether there is a writer's stored copy.
  [[nodiscard]] Found FindStoredCopy(std::uint32_t message);

  // A text as it lies in the file. More than one text is a header with a body that came later.
  [[nodiscard]] Found ReadPacked(std::uint32_t message, bool prefer_stored_copy, std::string& header,
                                 std::vector<PackedText>& texts);
  [[nodiscard]] static bool Expand(const PackedText& packed, ChunkList& lines);

  // Only the header of its first text; "" when there is none.
  [[nodiscard]] std::optional<std::string> ReadHeader(std::uint32_t message);

  // Returns one line for each block that is damaged or disagrees with the base.
  std::vector<std::string> Check();

 protected:
  void CompleteHeader() override;
  [[nodiscard]] bool CreateSpool(std::string_view path, std::string_view title, std::uint16_t flags,
                                 std::uint16_t lock_order, BaseFile& base);
  [[nodiscard]] bool OpenSpool(std::string_view path, std::uint16_t flags, std::uint16_t lock_order, BaseFile& base,
                               bool* not_found);

  [[nodiscard]] bool CountMessage();
  // The header goes into each block; its first 12 bytes are filled in here. Needs the transaction of base and spool.
  [[nodiscard]] bool WriteText(std::uint32_t message, TextKind kind, std::string header, const MessageText& text);

  // Changes the header in all blocks of the message's first text. Its length must not change.
  [[nodiscard]] bool ChangeHeader(std::uint32_t message, const std::function<void(std::span<char>)>& change);

  virtual std::uint16_t FormatVersion() const = 0;
  virtual std::uint32_t MessageOf(std::string_view block) const = 0;  // whose text the block says it holds
  // A subclass can encipher its blocks.
  virtual void SealBlock(std::span<char> /*block*/) const {}
  virtual void UnsealBlock(std::span<char> /*block*/) const {}

 private:
  std::optional<std::uint16_t> ReadBlock(const TextKey& key, std::string& bytes);

  BaseFile* base_ = nullptr;
};

}  // namespace store
