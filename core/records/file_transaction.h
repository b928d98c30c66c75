// One operation that changes several files: stored in all of them, or in none.
//
//   FileTransaction transaction({&base, &spool});
//   if (!transaction || !spool.AddRecord(text) || !base.AddKey(2, key)) return false;
//   return transaction.Commit();
//
// It holds the writer locks of its files, taken in their order, until it ends; without Commit everything is undone.
// A transaction within another one becomes a part of it: its files join, and the outer Commit decides. Changes that a
// caller has made before under a writer lock of its own belong to the transaction, too. Exclusively opened files
// can't take part. What has gone wrong is shown once the locks are free: other programs may wait for them.
#pragma once

#include <initializer_list>
#include <mutex>
#include <optional>
#include <vector>

#include "core/base/noted_alerts.h"
#include "core/records/indexed_file.h"

namespace core {

class FileTransaction {
 public:
  explicit FileTransaction(std::initializer_list<IndexedFile*> files);
  FileTransaction(const FileTransaction&) = delete;
  FileTransaction& operator=(const FileTransaction&) = delete;
  ~FileTransaction();

  explicit operator bool() const { return held_; }
  [[nodiscard]] bool Commit();

 private:
  struct Member {
    IndexedFile* file;
    std::unique_lock<std::recursive_mutex> guard;
  };

  bool Add(IndexedFile* file);
  bool Store();
  void Undo();
  bool Release();

  std::optional<LaterAlerts> alerts_;  // of the outermost transaction
  FileTransaction* outer_ = nullptr;
  std::vector<Member> members_;  // the first one's journal decides for all
  bool held_ = true;
  bool ended_ = false;
  bool failed_ = false;  // a part of it was not committed
};

}  // namespace core
