// The bytes of one message part: decoded to be shown, or loaded to be attached. Shared by whoever shows or writes it:
//
//   auto data = std::make_shared<PartData>();
//
// Parts can be larger than memory. An object is used by one thread at a time.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/md5.h"
#include "core/file/xfile.h"
#include "message/body/chunk_reader.h"
#include "message/body/part_store.h"

namespace message {

class PartData {
 public:
  explicit PartData(bool keep_digest = false, bool check_eight_bit = false);
  PartData(const PartData&) = delete;
  ~PartData() { Reset(); }

  void Reset();  // empty again

  // Returns false once any data has been lost.
  bool ok() const { return ok_; }
  std::size_t size() const { return size_; }
  bool HasEightBit();                           // Needs `check_eight_bit`.
  std::optional<Md5Digest::Bytes> GetDigest();  // of all bytes, if one is kept

  bool Append(std::string_view bytes);
  [[nodiscard]] bool LoadFile(std::string_view path);                        // adds the whole file
  [[nodiscard]] bool AppendRecords(ChunkReader& reader, std::size_t count);  // adds what that many stored lines hold
  [[nodiscard]] bool CopyFrom(PartData& source);                             // adds all of it

  // Reading starts at a position that can be saved and restored.
  std::size_t position() const { return position_; }
  void Seek(std::size_t position) { position_ = std::min(position, size_); }
  // Returns the next contiguous bytes, at most 16 KB, or an empty view at the end. The view is valid until the next
  // call.
  std::string_view NextSegment();
  std::size_t Read(char* buffer, std::size_t count);
  // Reads up to the next CR LF and drops it; a lone CR or LF stays in the line. Returns nothing at the end.
  std::optional<std::string> ReadLine();

  [[nodiscard]] bool Save(XFile& file);
  [[nodiscard]] bool SaveWithCRLF(XFile& file);  // every CR, LF or CR LF becomes CR LF
  // Adds the data as stored lines of up to 16 KB, for AppendRecords.
  [[nodiscard]] bool ToTextBlocks(TextBlocks& text);

  // For when the machine runs short of memory.
  static void TrimAll() { PartStore::Shared().TrimAll(); }

 private:
  bool Fail();
  bool AppendToBlocks(std::string_view bytes);
  std::string_view Segment(std::size_t position);
  void Examine();

  bool check_eight_bit_;
  bool ok_ = true;
  std::size_t size_ = 0;
  std::string bytes_;  // all of them while they are few: a message can hold thousands of tiny parts
  std::vector<std::unique_ptr<PartStore::Block>> blocks_;
  std::size_t position_ = 0;
  PartStore::Bytes shown_;  // keeps the last segment's block in memory

  std::size_t examined_ = 0;  // so many bytes went into the digest and the check
  bool eight_bit_ = false;
  std::optional<Md5Digest> running_;
  std::optional<Md5Digest::Bytes> digest_;
  std::size_t digested_ = 0;  // the size when `digest_` was computed
};

}  // namespace message
