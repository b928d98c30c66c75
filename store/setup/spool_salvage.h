// The course that the rebuild of the mail files and that of the news files have in common.
//
//   1. finish what an earlier rebuild has begun
//   2. find the texts of the old spool, and make an index of them, since the base may be damaged
//   3. read what the old base still says       (ReadOldBase)
//   4. make a new base and a new spool         (Restore)
//   5. put them into the places of the old ones
//
// The derived class has the files, as its own members.
#pragma once

#include <set>
#include <string>

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"
#include "store/setup/rebuilt_files.h"
#include "store/setup/salvage_steps.h"
#include "store/setup/spool_scan.h"
#include "store/setup/strings.h"

namespace store {

template <typename Base, typename Spool>
class SpoolSalvage {
 public:
  virtual ~SpoolSalvage() = default;

  // Returns false after a failure, of which the user has been told. The old files are in their places then.
  [[nodiscard]] bool Run() {
    if (!names_.finish(paths_, engine_)) return false;
    const auto [texts, spool, new_base, new_spool] = files();
    bool done = rebuilt_.Begin() && OpenOld() &&
                new_base.Create(rebuilt_.folder() + names_.base, IndexedFile::kCommit, new_spool) &&
                new_spool.Create(rebuilt_.folder() + names_.spool, new_base) && Restore();
    CloseOthers();
    if (spool.IsOpen()) spool.Abandon();
    if (texts.IsOpen()) static_cast<void>(texts.Remove());
    done = done && new_spool.Close() && new_base.Close() && rebuilt_.Complete();
    if (done) return names_.finish(paths_, engine_);
    if (new_spool.IsOpen()) new_spool.Abandon();
    if (new_base.IsOpen()) new_base.Abandon();
    rebuilt_.Discard();
    return false;
  }

 protected:
  struct Names {
    std::string folder, base, spool;
    std::optional<FoundTexts> (*scan)(const std::string& spool);
    bool (*finish)(const DataPaths& paths, RecordEngine& engine);
  };
  struct Files {
    Base& texts;  // the index of the old spool's texts
    Spool& spool;
    Base& new_base;
    Spool& new_spool;
  };
  SpoolSalvage(const DataPaths& paths, RecordEngine& engine, Names names)
      : paths_(paths), engine_(engine), rebuilt_(names.folder, names.base), names_(std::move(names)) {}

  virtual Files files() = 0;
  virtual void ReadOldBase() = 0;
  virtual bool Restore() = 0;
  virtual void CloseOthers() = 0;  // also after a failure

  // Asks only if the disk could not read something.
  [[nodiscard]] bool MayLeaveOutUnread(const IndexedFile& old_base, unsigned kept, unsigned lost) {
    return store::MayLeaveOutUnread(files().spool, has_unread_texts_, old_base, kept, lost);
  }

  const DataPaths& paths_;
  RecordEngine& engine_;
  RebuiltFiles rebuilt_;
  std::set<std::uint32_t> messages_;  // whose texts were found

 private:
  bool OpenOld() {
    const SpoolState state = PrepareSpool(names_.folder + names_.spool, names_.folder + names_.base, engine_);
    if (state == SpoolState::kFailed || (state == SpoolState::kReady && !OpenTexts())) return false;
    ReadOldBase();
    return true;
  }

  bool OpenTexts() {
    const auto [texts, spool, new_base, new_spool] = files();
    const std::string path = names_.folder + names_.spool;
    const std::optional<FoundTexts> found = names_.scan(path);
    if (!found || !texts.Create(rebuilt_.folder() + "TEXTS", 0, spool)) return false;
    FileWriteLock lock(texts);
    if (!lock) return false;
    has_unread_texts_ = found->has_unread;
    for (const TextKey& key : found->keys) {
      if (!texts.AddTextEntry(key)) return false;
      messages_.insert(key.message());
    }
    return lock.End() && (spool.Open(path, kSalvageFlags, texts) || ReportSalvageFailure(path, text::kSpoolUnreadable));
  }

  const Names names_;
  bool has_unread_texts_ = false;
};

}  // namespace store
