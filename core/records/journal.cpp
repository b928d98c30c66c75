#include "core/records/journal.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <random>

#include "core/file/engine_errors.h"
#include "core/file/file_errors.h"
#include "core/records/file_locks.h"
#include "core/records/header_page.h"

namespace core {
namespace {

enum Kind : std::uint32_t {
  kStart = 0x4F444E55,  // "UNDO"
  kBlock = 0x4B434C42,
  kMember = 0x424D454D,
  kJoined = 0x4E494F4A,
};
constexpr std::size_t kHead = 16;
constexpr std::uint32_t kLongestData = 0x10000;
constexpr std::uint32_t kBlockSize = BlockCache::kBlockSize;

std::uint32_t Check(std::uint32_t kind, std::uint32_t value, std::string_view data) {
  std::uint64_t hash = (std::uint64_t{kind} << 32 | value) ^ data.size() * 0x9E3779B97F4A7C15;
  while (!data.empty()) {
    char word[8] = {};
    std::size_t count = std::min(data.size(), sizeof word);
    std::memcpy(word, data.data(), count);
    hash = (hash ^ LoadLittle<std::uint64_t>(word)) * 0xD6E8FEB86659FD93;
    hash ^= hash >> 32;
    data.remove_prefix(count);
  }
  return static_cast<std::uint32_t>(hash ^ hash >> 32);
}

void AddEntry(std::string& entries, Kind kind, std::uint32_t value, std::string_view data) {
  char head[kHead];
  StoreLittle<std::uint32_t>(head, kind);
  StoreLittle(head + 4, value);
  StoreLittle(head + 8, static_cast<std::uint32_t>(data.size()));
  StoreLittle(head + 12, Check(kind, value, data));
  entries.append(head, kHead).append(data);
}

template <typename T>
std::string Bytes(T value) {
  std::string bytes(sizeof value, '\0');
  StoreLittle(bytes.data(), value);
  return bytes;
}

// How the journal of one file names another file, and back.
std::string RelativePath(const std::filesystem::path& other, const std::filesystem::path& file) {
  const std::filesystem::path relative =
      other.lexically_normal().lexically_relative(file.lexically_normal().parent_path());
  return relative.empty() ? other : relative;
}
std::string ResolvePath(const std::string& named, const std::filesystem::path& file) {
  return (file.parent_path() / named).lexically_normal();
}

struct Entry {
  std::uint32_t kind, value;
  std::string data;
};

class Reader {
 public:
  Reader(Disk& disk, HANDLE journal) : disk_(disk), journal_(journal) {}

  std::optional<Entry> Next() {
    char head[kHead];
    if (!Read(head, kHead)) return std::nullopt;
    Entry entry{LoadLittle<std::uint32_t>(head), LoadLittle<std::uint32_t>(head + 4), {}};
    auto length = LoadLittle<std::uint32_t>(head + 8);
    if (length > kLongestData) return std::nullopt;
    entry.data.resize(length);
    if (!Read(entry.data.data(), length)) return std::nullopt;
    if (LoadLittle<std::uint32_t>(head + 12) != Check(entry.kind, entry.value, entry.data)) return std::nullopt;
    return entry;
  }
  DWORD error() const { return error_; }

 private:
  bool Read(void* to, DWORD count) {
    DWORD done = 0;
    error_ = disk_.Read(journal_, position_, to, count, &done);
    position_ += done;
    return !error_ && done == count;
  }

  Disk& disk_;
  HANDLE journal_;
  std::uint64_t position_ = 0;
  DWORD error_ = 0;
};

struct Summary {
  std::uint64_t number = 0;  // 0: the journal is missing, empty or unsound
  std::uint32_t counter = 0;
  std::vector<std::pair<std::string, std::uint32_t>> members;
  std::uint64_t first_number = 0;
  std::string first_path;

  bool operator==(const Summary&) const = default;
};

class OpenFile {
 public:
  OpenFile(Disk& disk, const std::string& path) : disk_(disk) { error_ = disk.Open(path, false, &handle_); }
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  ~OpenFile() {
    if (!error_) disk_.Close(handle_);
  }
  DWORD error() const { return error_; }
  HANDLE handle() const { return handle_; }

 private:
  Disk& disk_;
  HANDLE handle_ = INVALID_HANDLE_VALUE;
  DWORD error_;
};

DWORD Summarise(Disk& disk, const std::string& path, Summary* summary) {
  *summary = {};
  OpenFile journal(disk, UndoJournal::PathFor(path));
  if (journal.error()) return IsNotFoundError(journal.error()) ? 0 : journal.error();
  Reader reader(disk, journal.handle());
  while (std::optional<Entry> entry = reader.Next()) {
    if (entry->kind == kStart && entry->data.size() == 12) {
      summary->counter = LoadLittle<std::uint32_t>(entry->data.data());
      summary->number = LoadLittle<std::uint64_t>(entry->data.data() + 4);
    } else if (summary->number == 0) {
      break;
    } else if (entry->kind == kMember) {
      summary->members.emplace_back(ResolvePath(entry->data, path), entry->value);
    } else if (entry->kind == kJoined && entry->data.size() > 8) {
      summary->first_number = LoadLittle<std::uint64_t>(entry->data.data());
      summary->first_path = ResolvePath(entry->data.substr(8), path);
    }
  }
  return reader.error();
}

// The stored header page, or less when the file is too short for one.
DWORD ReadHeader(Disk& disk, HANDLE file, std::string* page) {
  page->assign(HeaderPage::kFixedLength, '\0');
  DWORD done = 0;
  DWORD error = disk.Read(file, HeaderPage::kPosition, page->data(), HeaderPage::kFixedLength, &done);
  page->resize(done);
  if (error || done < HeaderPage::kFixedLength) return error;
  EngineFileBlock none;
  std::uint32_t end = HeaderPage(page->data(), page->size(), none).header_end();
  if (end <= HeaderPage::kPosition + HeaderPage::kFixedLength || end > HeaderPage::kPosition + 0x10000) return 0;
  page->resize(end - HeaderPage::kPosition);
  error = disk.Read(file, HeaderPage::kPosition, page->data(), static_cast<DWORD>(page->size()), &done);
  page->resize(done);
  return error;
}

// Whether a unit of this file alone was left unfinished. The file's header page tells, if the unit began at counter c:
//
//   counter  mark of a writer
//   c        no                 the unit is unfinished; blocks may have been written early, to make room
//   c + 1    yes                unfinished
//   c + 1    no                 stored
//   c + 2    no                 undone
//
// The journal names c + 1.
DWORD IsUnfinished(Disk& disk, HANDLE file, const Summary& summary, bool* unfinished) {
  std::string page;
  if (DWORD error = ReadHeader(disk, file, &page)) return error;
  EngineFileBlock none;
  HeaderPage header(page.data(), page.size(), none);
  std::uint32_t counter = header.change_counter();
  // A wrong sum means that the last write of the header, by the unit or by its undoing, was torn.
  *unfinished = page.size() < HeaderPage::kFixedLength ||
                (counter - summary.counter <= 1 && !header.HasSoundCheckByte()) ||
                (header.writing() ? counter == summary.counter : counter + 1 == summary.counter);
  return 0;
}

// The last step of undoing: a sound header with a counter that nobody has seen.
DWORD MoveCounter(Disk& disk, HANDLE file, std::uint32_t counter) {
  std::string page;
  if (DWORD error = ReadHeader(disk, file, &page)) return error;
  if (page.size() <= HeaderPage::kFixedLength) return 0;
  EngineFileBlock none;
  HeaderPage header(page.data(), page.size(), none);
  header.change_counter() = counter;
  header.writing() = 0;
  header.SetCheckByte();
  if (DWORD error = disk.Write(file, HeaderPage::kPosition, page.data(), static_cast<DWORD>(page.size()))) return error;
  return disk.Sync(file);
}

DWORD UndoFile(Disk& disk, const std::string& path, HANDLE file) {
  OpenFile journal(disk, UndoJournal::PathFor(path));
  if (journal.error()) return journal.error();
  Reader reader(disk, journal.handle());
  std::optional<Entry> start = reader.Next();
  if (!start || start->kind != kStart || start->data.size() != 12) return reader.error();
  auto counter = LoadLittle<std::uint32_t>(start->data.data());
  while (std::optional<Entry> entry = reader.Next()) {
    if (entry->kind != kBlock) continue;
    auto count = static_cast<DWORD>(entry->data.size());
    if (DWORD error = disk.Write(file, entry->value, entry->data.data(), count)) return error;
  }
  if (reader.error()) return reader.error();
  if (DWORD error = disk.SetLength(file, start->value)) return error;
  if (DWORD error = disk.Sync(file)) return error;
  return MoveCounter(disk, file, counter + 1);
}

DWORD EmptyJournal(Disk& disk, const std::string& path) {
  OpenFile journal(disk, UndoJournal::PathFor(path));
  if (journal.error()) return IsNotFoundError(journal.error()) ? 0 : journal.error();
  DWORD error = disk.SetLength(journal.handle(), 0);
  return error ? error : disk.Sync(journal.handle());
}

DWORD DeleteJournal(Disk& disk, const std::string& path) {
  DWORD error = disk.Delete(UndoJournal::PathFor(path));
  // Another program that has it open right now will delete it.
  return IsNotFoundError(error) || error == ERROR_SHARING_VIOLATION ? 0 : error;
}

}  // namespace

UndoJournal::UndoJournal(Disk& disk, std::string path, HANDLE file, bool sync)
    : disk_(disk), path_(std::move(path)), file_(file), commits_(sync), sync_(sync) {}

UndoJournal::~UndoJournal() {
  if (journal_ != INVALID_HANDLE_VALUE) disk_.Close(journal_);
}

void UndoJournal::Begin(std::uint32_t change_counter) {
  if (journal_ != INVALID_HANDLE_VALUE) disk_.Close(journal_);  // left behind, and settled since
  journal_ = INVALID_HANDLE_VALUE;
  counter_ = change_counter;
  sync_ = commits_;
  first_ = nullptr;
  members_.clear();
  kept_.clear();
  end_ = 0;
}

DWORD UndoJournal::Join(UndoJournal& first, std::uint32_t lock_order) {
  first.members_.emplace_back(path_, lock_order);
  first.sync_ |= sync_;
  sync_ |= first.sync_;
  if (first.end_) {
    std::string entry;
    AddEntry(entry, kMember, lock_order, RelativePath(path_, first.path_));
    if (DWORD error = first.Append(entry)) return error;
  }
  first_ = &first;
  if (!end_) return 0;
  if (DWORD error = first.Start()) return error;
  if (DWORD error = first.Sync()) return error;
  std::string entry;
  AddEntry(entry, kJoined, 0, Bytes(first.number_) + RelativePath(first.path_, path_));
  if (DWORD error = Append(entry)) return error;
  return Sync();
}

DWORD UndoJournal::Start() {
  if (end_) return 0;
  if (first_) {
    if (DWORD error = first_->Start()) return error;
  }
  if (DWORD error = disk_.GetLength(file_, &length_)) return error;
  if (journal_ == INVALID_HANDLE_VALUE) {
    if (DWORD error = disk_.Open(PathFor(path_), true, &journal_)) {
      journal_ = INVALID_HANDLE_VALUE;
      return error;
    }
  }
  if (DWORD error = disk_.SetLength(journal_, 0)) return error;  // An obsolete journal may have been left behind.
  std::random_device random;
  number_ = std::uint64_t{random()} << 32 | random() | 1;
  std::string entries;
  AddEntry(entries, kStart, static_cast<std::uint32_t>(length_), Bytes(counter_) + Bytes(number_));
  for (const auto& [path, lock_order] : members_) AddEntry(entries, kMember, lock_order, RelativePath(path, path_));
  if (first_) AddEntry(entries, kJoined, 0, Bytes(first_->number_) + RelativePath(first_->path_, path_));
  kept_.assign(length_ / kBlockSize + 1, false);
  return Append(entries);
}

DWORD UndoJournal::Append(const std::string& entries) {
  if (DWORD error = disk_.Write(journal_, end_, entries.data(), static_cast<DWORD>(entries.size()))) return error;
  end_ += entries.size();
  synced_ = false;
  return 0;
}

DWORD UndoJournal::Sync() {
  if (!sync_ || synced_) return 0;
  DWORD error = disk_.Sync(journal_);
  synced_ = !error;
  return error;
}

bool UndoJournal::HasKept(std::uint32_t position) const {
  return end_ && (position >= length_ || kept_[position / kBlockSize]);
}

DWORD UndoJournal::Keep(std::span<const std::uint32_t> positions) {
  constexpr std::size_t kAtOnce = 1 << 18;
  if (DWORD error = Start()) return error;
  std::string entries, data(kBlockSize, '\0');
  std::vector<std::uint32_t> blocks;
  for (std::uint32_t position : positions) {
    if (!HasKept(position)) {
      DWORD done = 0;
      if (DWORD error = disk_.Read(file_, position, data.data(), kBlockSize, &done)) return error;
      AddEntry(entries, kBlock, position, std::string_view(data).substr(0, done));
      blocks.push_back(position / kBlockSize);
    }
    if (entries.size() > kAtOnce || (position == positions.back() && !entries.empty())) {
      if (DWORD error = Append(entries)) return error;
      entries.clear();
    }
  }
  if (first_) {
    if (DWORD error = first_->Sync()) return error;
  }
  if (DWORD error = Sync()) return error;
  for (std::uint32_t block : blocks) kept_[block] = true;
  return 0;
}

DWORD UndoJournal::Empty() {
  if (!end_) return 0;
  // Blanking the first entry, unlike cutting the file, can be taken back if it doesn't reach the disk.
  char head[kHead];
  const char blank[kHead] = {};
  DWORD done = 0;
  if (DWORD error = disk_.Read(journal_, 0, head, kHead, &done)) return error;
  if (DWORD error = disk_.Write(journal_, 0, blank, kHead)) return error;
  const DWORD error = sync_ ? disk_.Sync(journal_) : 0;
  // If even that fails, every program sees the unit as complete, and undoing the other files would tear it apart.
  return error && !disk_.Write(journal_, 0, head, kHead) ? error : 0;
}

void UndoJournal::Remove() {
  if (journal_ != INVALID_HANDLE_VALUE) {
    disk_.Close(journal_);
    journal_ = INVALID_HANDLE_VALUE;
    // A journal that can't be removed is obsolete; the next lock on the file cleans it up.
    DeleteJournal(disk_, path_);
  }
  end_ = 0;
}

DWORD UndoJournal::Undo() {
  // The header page is written even if nothing else was, and a crash may tear it. If no journal can be begun for that,
  // nothing has reached the file, and it stays as it is.
  if (!end_ && Keep({})) return 0;
  const DWORD error = UndoFile(disk_, path_, file_);
  // The next lock on the file settles what is left, and can't delete a journal that is still open.
  if (error && journal_ != INVALID_HANDLE_VALUE) disk_.Close(std::exchange(journal_, INVALID_HANDLE_VALUE));
  return error;
}

namespace {

// An interrupted unit of changes, as its journals describe it.
struct Unit {
  Summary journal;                 // of the first file
  std::vector<std::string> files;  // in the order of their locks

  bool operator==(const Unit&) const = default;
};

// Without its partner, a journal can't tell whether its unit was completed.
DWORD CheckPartner(Disk& disk, const std::string& path, MissingPartner missing) {
  return missing == MissingPartner::kRefuse && IsNotFoundError(OpenFile(disk, path).error()) ? DWORD{kPartnerMissing}
                                                                                             : 0;
}

DWORD ReadUnit(Disk& disk, const std::string& path, MissingPartner missing, Unit* unit) {
  Summary& journal = unit->journal;
  unit->files = {path};
  if (DWORD error = Summarise(disk, path, &journal)) return error;
  if (journal.first_number) {
    Summary leader;
    if (DWORD error = CheckPartner(disk, journal.first_path, missing)) return error;
    if (DWORD error = Summarise(disk, journal.first_path, &leader)) return error;
    if (leader.number == journal.first_number) {
      unit->files = {journal.first_path};
      journal = leader;
    }
  }
  std::ranges::stable_sort(journal.members, {}, &std::pair<std::string, std::uint32_t>::second);
  for (const auto& [name, lock_order] : journal.members) {
    Summary member;
    if (DWORD error = CheckPartner(disk, name, missing)) return error;
    if (DWORD error = Summarise(disk, name, &member)) return error;
    if (member.first_number == journal.number) unit->files.push_back(name);
  }
  return 0;
}

struct LockedFile {
  std::string path;
  std::unique_ptr<OpenFile> file;  // none for the caller's own
  HANDLE handle;
  FileLocks locks;
};

// Whether the file is the one that the unit has changed. Since the crash, an older copy may have been put in its place.
DWORD IsOfUnit(Disk& disk, const LockedFile& file, bool* is_of_unit) {
  Summary journal;
  if (DWORD error = Summarise(disk, file.path, &journal)) return error;
  std::string page;
  if (DWORD error = ReadHeader(disk, file.handle, &page)) return error;
  EngineFileBlock none;
  const HeaderPage header(page.data(), page.size(), none);
  // The unit has moved the counter from c to c + 1, and undoing it to c + 2. A torn header tells nothing.
  const std::uint32_t moved = header.change_counter() - (journal.counter - 1);
  *is_of_unit = page.size() <= HeaderPage::kFixedLength || !header.HasSoundCheckByte() || moved <= 2;
  return 0;
}

DWORD Settle(Disk& disk, const Unit& unit, const std::vector<LockedFile>& files) {
  const Summary& journal = unit.journal;
  const bool joint = !journal.members.empty();
  for (const LockedFile& file : files) {
    bool unfinished = false;
    if (joint) {
      if (DWORD error = IsOfUnit(disk, file, &unfinished)) return error;
    } else if (journal.number && !journal.first_number) {
      if (DWORD error = IsUnfinished(disk, file.handle, journal, &unfinished)) return error;
    }
    if (!unfinished) continue;
    if (DWORD error = UndoFile(disk, file.path, file.handle)) return error;
  }
  if (joint) {
    if (DWORD error = EmptyJournal(disk, unit.files.front())) return error;
  }
  for (const LockedFile& file : files)
    if (DWORD error = DeleteJournal(disk, file.path)) return error;
  return 0;
}

}  // namespace

DWORD RecoverFile(Disk& disk, const std::string& given_path, const std::function<void(unsigned)>& wait, HANDLE own,
                  MissingPartner missing) {
  constexpr unsigned kAttemptsBetweenLooks = 16;
  const std::string path = std::filesystem::path(given_path).lexically_normal();
  for (;;) {
    Unit unit;
    if (DWORD error = ReadUnit(disk, path, missing, &unit)) return error;
    // Until the locks are held, another program may settle this unit, or go on with it, or begin another.
    auto has_changed = [&] {
      Unit now;
      return ReadUnit(disk, path, missing, &now) || now != unit;
    };

    std::vector<LockedFile> files;
    FileLocks::Result result = FileLocks::Result::kLocked;
    for (const std::string& name : unit.files) {
      if (name == path && own != INVALID_HANDLE_VALUE) {
        files.push_back({name, nullptr, own, {}});
        continue;
      }
      auto file = std::make_unique<OpenFile>(disk, name);
      if (IsNotFoundError(file->error())) continue;
      if (file->error()) return file->error();
      LockedFile& locked = files.emplace_back(name, std::move(file), INVALID_HANDLE_VALUE, FileLocks());
      locked.handle = locked.file->handle();
      locked.locks.Attach(locked.handle);
      unsigned attempt = 0;
      result = locked.locks.LockToWrite([&] {
        wait(attempt++);
        return attempt % kAttemptsBetweenLooks != 0 || !has_changed();
      });
      if (result == FileLocks::Result::kFailed) return GetLastError();
      if (result == FileLocks::Result::kBusy) break;
    }
    if (result != FileLocks::Result::kBusy && !has_changed()) return Settle(disk, unit, files);
    // A caller that shares the file takes its lock again and comes back if a journal is still there.
    if (own == INVALID_HANDLE_VALUE) return 0;
  }
}

}  // namespace core
