// A file of records and key indexes that several programs use at once, and that survives their crashes.
//
//    0  128  banner: the title of this kind of file
//  128  ...  header page (header_page.h), with the kind's own fields at its end
//       ...  records, key pages and free space (record_engine.h)
//
//   IndexedFile file;                              or a class of its own that declares its indexes
//   if (!file.Open(path, 3, 0, 16)) return false;  holds a read lock, for checking the own header fields
//   if (!file.EndRead()) return false;
//
//   FileWriteLock lock(file);
//   if (!lock || !file.AddRecord(buffer) || !file.AddKey(2, key)) return false;
//   return lock.End();                             the changes count once it returns true
//
// Every call is safe from any thread, takes the lock it needs when the caller holds none, and has shown the user what
// went wrong when it fails. An ended lock is kept for a moment, in case it is wanted again; while another program
// waits for it, it is given up at once.
//
// What is changed under one writer lock is stored whole or not at all: a crash or a failed operation undoes it. As long
// as an ended writer lock is kept, its changes can still be undone like that. So whatever a user would miss is opened
// with kCommit, which keeps no writer lock.
//
// FileTransaction does the same for several files. Programs that need two files take their locks in ascending order of
// `lock_order`, and take the writer lock first when they may have to write.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/noted_alerts.h"
#include "core/file/xfile.h"
#include "core/records/file_locks.h"
#include "core/records/header_page.h"
#include "core/records/journal.h"
#include "core/records/record_buffer.h"
#include "core/records/record_engine.h"
#include "core/records/strings.h"

namespace core {

class FileTransaction;

class IndexedFile : public XFile {
 public:
  enum Flags : std::uint16_t {
    kExclusive = 0x01,   // no other program; changes are stored by Flush and Close
    kCommit = 0x02,      // every change is on disk before its lock ends
    kQuiet = 0x04,       // no messages, and a file that a crash has left damaged is opened all the same
    kSoleUse = 0x08,     // only while no other program uses the file
    kKeepMarked = 0x10,  // other programs refuse the file as long as it is open; no undo
    kSalvage = 0x20,     // with kExclusive, for reading only: opened even if its banner or header is damaged
  };

  explicit IndexedFile(RecordEngine& engine = SharedEngine());
  ~IndexedFile() override;
  bool IsIndexed() const override { return true; }

  // Replaces an old file. On success the writer lock is held: the caller fills its own header fields and calls
  // EndWrite. index_count includes the indexes 0 and 1 of the free space.
  [[nodiscard]] bool Create(std::string_view path, std::string_view title, unsigned index_count,
                            std::uint16_t own_length, std::uint16_t flags, std::uint16_t lock_order);
  // On success a read lock is held. Indexes that the file doesn't have yet are added. With not_found, a missing file
  // is no error that the user hears of.
  [[nodiscard]] bool Open(std::string_view path, unsigned index_count, std::uint16_t flags, std::uint16_t lock_order,
                          bool* not_found = nullptr);
  [[nodiscard]] virtual bool Close();
  void Abandon();                    // closes; what isn't stored yet is undone
  [[nodiscard]] bool Remove();       // closes and deletes
  [[nodiscard]] bool Flush();        // stores an exclusive file's changes
  [[nodiscard]] bool SaveChanges();  // and makes the file as short as it can be

  // Locks nest.
  virtual LockResult BeginRead(bool wait = true);
  bool BeginWrite();
  bool EndRead();
  virtual bool EndWrite();  // false: the changes since the first BeginWrite are undone
  bool HoldsLock() const;
  bool IsWriting() const;
  bool IsGateBusy() const;  // another program wants a lock on the file
  // Releases this file's locks that have ended but are still kept for reuse.
  void ReleaseKeptLocks();
  // The same for all files, or only for those that another program waits for. Returns false if some are still kept.
  static bool ReleaseAllKeptLocks(bool only_wanted = false);

  void DeclareIndex(unsigned index, std::uint8_t key_length, bool ignore_repeated = false);
  // Declares an index whose keys begin with a record number.
  void DeclareIndexWithRecord(unsigned index, std::uint8_t key_length, bool ignore_repeated = false) {
    DeclareIndex(index, static_cast<std::uint8_t>(key_length + 4), ignore_repeated);
  }

  std::size_t KeyLength(unsigned index) { return IndexDescriptorOf(index).key_length(); }
  // Keys have the length that the index was declared with. The key found replaces the one given.
  enum class KeyResult { kFailed, kNone, kFound };
  [[nodiscard]] KeyResult FirstKey(unsigned index, std::span<char> key);
  [[nodiscard]] KeyResult LastKey(unsigned index, std::span<char> key);
  [[nodiscard]] KeyResult SeekKey(unsigned index, std::span<char> key);  // the first one not below it
  [[nodiscard]] KeyResult NextKey(unsigned index, std::span<char> key);
  [[nodiscard]] KeyResult PrevKey(unsigned index, std::span<char> key);
  [[nodiscard]] bool AddKey(unsigned index, std::span<const char> key);
  [[nodiscard]] bool DeleteKey(unsigned index, std::span<const char> key);  // also when it isn't there

  [[nodiscard]] bool ReadRecord(RecordBuffer& buffer);  // Reads the record whose number the buffer holds.
  [[nodiscard]] std::optional<std::uint16_t> ReadRecordAt(std::uint32_t record, std::span<char> buffer);
  [[nodiscard]] bool WriteRecordAt(std::uint32_t record, std::span<const char> data);  // not longer than before
  [[nodiscard]] bool AddRecord(RecordBuffer& buffer);  // Stores the new record's number in the buffer.
  [[nodiscard]] std::optional<std::uint32_t> AddRecordData(std::span<const char> data);
  // As many of its first bytes as there is room for, unchecked; 0 when there is no such record.
  [[nodiscard]] std::optional<std::uint16_t> ReadRecordStart(std::uint32_t record, std::span<char> buffer);
  [[nodiscard]] bool DeleteRecord(std::uint32_t record);
  [[nodiscard]] bool DeleteRecord(const RecordBuffer& buffer) { return DeleteRecord(buffer.record()); }

  // While the file is being changed, this is the counter that the changes will be stored with.
  std::uint32_t GetChangeCounter();
  // A cheap check whether other programs have changed the file since known_counter. If `changed` is set, a read lock is
  // held, which the caller ends. If `current` is not set, call again later. Both times are in seconds: the disk is
  // checked at most once per `interval`, and a lock is waited for only after one to two times `patience`.
  struct Update {
    bool changed = false, current = false;
  };
  [[nodiscard]] std::optional<Update> CheckForUpdate(DWORD interval, DWORD patience, std::uint32_t& known_counter);

  // These hold a lock byte that tells other programs that this one uses the file. Closing the file releases it.
  [[nodiscard]] bool ClaimSlot(bool quiet = false);
  [[nodiscard]] std::optional<std::uint64_t> ClaimUserSlot(unsigned user, bool quiet = false);
  void ReleaseUserSlot(std::uint64_t slot);
  struct Users {
    unsigned duvariv = 0, mail = 0;
  };
  Users CountUsers() const;
  [[nodiscard]] bool CheckSoleUser();  // tells the user who else uses the file

  // Lists all records by position, including damaged ones, but not the one that describes added indexes. Each
  // inconsistency in the file's space adds a line to `faults`.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> ListRecords(std::vector<std::string>& faults);

  // Whether the records could take so many bytes more before the file is full. Call it under a lock.
  bool HasRoomFor(std::uint32_t bytes) const;

  std::uint16_t flags() const { return flags_; }
  std::uint16_t lock_order() const { return lock_order_; }
  bool is_damaged() const { return damaged_; }
  bool HasIndexes() const { return header_.index_count() > 0; }  // False if the salvage found no header at all.
  // The first thing that went wrong with this file's locks; a reader that began to write counts, too.
  std::uint16_t lock_anomaly() const { return table_entry_ ? table_entry_->anomaly : std::uint16_t{0}; }

  // These show the error, unless the file is quiet, and return false.
  bool ReportError(unsigned message) const;
  bool ReportErrorText(const std::string& text) const;
  bool ReportWrongVersion() const { return ReportError(text::kWrongFileVersion); }
  bool ReportWin32Error(DWORD error) const;

 protected:
  virtual void DeclareIndexes() {}
  virtual void WaitForLock(unsigned attempt);  // one short wait between two attempts
  virtual void CompleteHeader() {}             // Called before changes are stored, for own fields that depend on them.

  // The header fields of this kind of file, to be read under any lock and written under the writer lock. They stay at
  // their place while the file is open.
  std::span<char> own_fields();
  const HeaderPage& header() const { return header_; }
  // The change counter of another file, for CompleteHeader: one that the other file has reached on disk once this one
  // is stored. None while another thread uses that file, which may be waiting for this one.
  std::optional<std::uint32_t> CounterBeside(IndexedFile& other) const;
  IndexDescriptor IndexDescriptorOf(unsigned index);

 private:
  friend class FileTransaction;
  using XFile::Abort;  // Use Abandon instead.

  class SpaceCheck;
  enum Stage { kDataFirst, kCleanHeader, kTogether };  // of storing a unit of changes
  enum class Length { kKeep, kShorten };               // of the file, to what is in use

  LockResult TakeLock(bool write, bool wait = true);
  LockResult TakeReadLock(bool wait) { return TakeLock(false, wait); }
  bool TakeWriteLock() { return TakeLock(true) == LockResult::kLocked; }
  bool HasJournal() const;
  bool EndReadNow();
  bool EndWriteNow(Length length = Length::kKeep);
  bool KeepLock(unsigned& kept, DWORD& taken);

  bool ReadHeader(bool first);
  bool RefuseHeader();
  bool RefreshIfChanged() { return ReadHeader(false); }
  bool ReadFurtherDescriptors();
  bool StoreFurtherDescriptors();
  bool WriteHeader();
  bool CheckReserve();
  bool AddIndexes(unsigned index_count);

  void BeginChanges();
  bool HasChanged() const;
  bool StoreChanges(Stage stage, bool commit);
  bool FinishChanges(Length length = Length::kKeep);
  void DropJournal();
  bool PutBack();
  bool UndoChanges();
  void RereadHeader();
  void EndFailure();

  bool OpenHandle(std::string_view path, DWORD disposition, std::uint16_t flags, std::uint16_t lock_order,
                  DWORD* error);
  void Forget();
  bool StatusOk(DWORD status);  // reports an engine error
  bool CheckKey(unsigned index, std::size_t length);
  template <typename Step>
  KeyResult Find(unsigned index, std::span<char> key, Step step);
  template <typename Step>
  bool Change(Step step);

  RecordEngine& engine_;
  std::uint16_t flags_ = 0;
  std::uint16_t lock_order_ = 0;
  std::string header_bytes_;
  HeaderPage header_;
  std::string further_;  // index descriptors that the header page has no room for
  DWORD header_tick_ = 0;

  FileLocks locks_;
  OpenFileTable::Entry* table_entry_ = nullptr;
  unsigned read_count_ = 0, write_count_ = 0;
  unsigned kept_reads_ = 0, kept_writes_ = 0;
  DWORD read_taken_ = 0, write_taken_ = 0;
  std::vector<std::uint64_t> slots_;

  std::unique_ptr<UndoJournal> journal_;
  bool settled_ = false;   // no unit of changes is left half undone; for an exclusive file, nobody else can leave one
  bool changing_ = false;  // a unit of changes has begun and isn't stored yet
  bool failed_ = false;    // an operation stopped half-way: nothing more is changed before the lock ends
                           // (Both: it is still to be undone. Only failed_: it has been.)
  // Of the unit of changes: the header when it began, the change counter that it is stored with, and whether somebody
  // has asked for that.
  std::string old_header_;
  std::uint32_t next_counter_ = 0;
  bool is_counter_known_ = false;
  bool damaged_ = false;
  bool header_is_guessed_ = false;  // The stored one is damaged, and the file is being salvaged.
  FileTransaction* transaction_ = nullptr;
};

// Holds the file's read lock and the object's mutex for a scope. What goes wrong is shown once they are free.
class FileReadLock {
 public:
  explicit FileReadLock(IndexedFile& file)
      : file_(file), guard_(file.lock()), held_(file.BeginRead() == XFile::LockResult::kLocked) {}
  ~FileReadLock() {
    if (held_) file_.EndRead();
  }
  FileReadLock(const FileReadLock&) = delete;
  FileReadLock& operator=(const FileReadLock&) = delete;
  explicit operator bool() const { return held_; }

 private:
  const LaterAlerts alerts_;
  IndexedFile& file_;
  std::unique_lock<std::recursive_mutex> guard_;
  bool held_;
};

// The writer lock of a scope. End it to learn whether the changes are stored.
class FileWriteLock {
 public:
  explicit FileWriteLock(IndexedFile& file) : file_(file), guard_(file.lock()), held_(file.BeginWrite()) {}
  ~FileWriteLock() { End(); }
  FileWriteLock(const FileWriteLock&) = delete;
  FileWriteLock& operator=(const FileWriteLock&) = delete;
  explicit operator bool() const { return held_; }
  bool End() {
    if (!held_) return false;
    held_ = false;
    return file_.EndWrite();
  }

 private:
  const LaterAlerts alerts_;
  IndexedFile& file_;
  std::unique_lock<std::recursive_mutex> guard_;
  bool held_;
};

// Rotates by 7 bits for each byte; the name indexes are keyed by it.
std::uint32_t RotXorHash(std::string_view bytes);

}  // namespace core
