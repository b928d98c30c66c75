// What a file held before it was changed, so that a change which never came to its end can be undone.
//
// The journal of FILE is FILE.undo. It appears before the first block of the file is overwritten, and goes once the
// file is complete again. Its entries follow each other; the first unsound one ends it:
//
//    0  u32  kind       4  u32  value      8  u32  length of the data     12  u32  check over all of it     16  data
//
//   start   value: length of the file; data: u32 change counter of the unit of changes, u64 number of the journal
//   block   value: position; data: what stood there
//   member  value: lock order; data: path of another file that this unit changes, too
//   joined  data: u64 number and path of the journal that names this file as a member
//
// Paths are relative to the journal's folder, so that an installation can be moved or copied after a crash.
//
// The change counter in the file's header page tells whether the unit was completed: a writer moves it from c to
// c + 1, with the mark "a writer is at work" until all is written. A unit that spans several files is complete when
// the first one's journal has no sound start, whatever their headers say. An undone file gets c + 2, which nobody has
// seen yet.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "core/file/block_cache.h"

namespace core {

class UndoJournal : public BlockKeeper {
 public:
  // For an open file. With sync, old content is on disk before new content can be.
  UndoJournal(Disk& disk, std::string path, HANDLE file, bool sync);
  UndoJournal(const UndoJournal&) = delete;
  UndoJournal& operator=(const UndoJournal&) = delete;
  ~UndoJournal() override;

  // A unit of changes under the writer lock; it touches the disk with the first changed block.
  void Begin(std::uint32_t change_counter);
  // From now on the unit is complete only together with that of the first file.
  DWORD Join(UndoJournal& first, std::uint32_t lock_order);

  bool IsStarted() const { return end_ > 0; }
  bool HasKept(std::uint32_t position) const override;
  DWORD Keep(std::span<const std::uint32_t> positions) override;

  // The unit is complete. Emptying decides it for all joined files; after a failure it can still be undone.
  DWORD Empty();
  void Remove();
  // Puts everything back; the file must not be cached. The journal stays until it is removed.
  DWORD Undo();

  static std::string PathFor(const std::string& path) { return path + ".undo"; }

 private:
  DWORD Start();
  DWORD Append(const std::string& entries);
  DWORD Sync();

  Disk& disk_;
  std::string path_;
  HANDLE file_;
  const bool commits_;
  bool sync_;  // also when another file of the transaction commits
  HANDLE journal_ = INVALID_HANDLE_VALUE;
  std::uint64_t end_ = 0;  // of the journal; 0 until it is started
  bool synced_ = true;
  std::uint32_t counter_ = 0;
  std::uint64_t number_ = 0;
  std::uint64_t length_ = 0;  // of the file when the unit began
  std::vector<bool> kept_;    // by block
  UndoJournal* first_ = nullptr;
  std::vector<std::pair<std::string, std::uint32_t>> members_;
};

// Recovers a file after a crash: undoes an unfinished unit of changes in all files that it spans, and removes the
// journal. It takes the writer locks itself, so the caller must hold none on these files; `wait` is called between
// attempts. An exclusively opened file is passed as `own`, and no lock is taken. If another file of the unit can't be
// found, nothing is changed and the result is kPartnerMissing, unless the caller passes kGoOn.
enum class MissingPartner { kRefuse, kGoOn };
DWORD RecoverFile(Disk& disk, const std::string& path, const std::function<void(unsigned attempt)>& wait,
                  HANDLE own = INVALID_HANDLE_VALUE, MissingPartner missing = MissingPartner::kRefuse);

}  // namespace core
