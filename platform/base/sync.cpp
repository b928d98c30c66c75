/*
 * Builds mutexes, events, semaphores and mappings on memory that programs can share by name.
 * Events and semaphores are counts on which threads sleep by futex, while a mutex is the host's
 * robust one. A wait for several objects can't sleep on all of them, so it sleeps on one counter
 * for the whole program: a change to an object is made first and announced there afterwards, and
 * the waiters then try their objects again.
 */
#include "platform/base/sync.h"

#include <errno.h>
#include <linux/futex.h>
#include <pthread.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <utility>
#include <vector>

#include "platform/base/named_memory.h"
#include "platform/base/waitable.h"

namespace {

using Word = std::atomic<std::uint32_t>;
// A futex is a 32-bit word. An atomic with a hidden lock would not work between programs either.
static_assert(Word::is_always_lock_free && sizeof(Word) == 4);

// This also works between programs.
void SleepWhile(Word& word, std::uint32_t value, Waitable::Clock::time_point deadline) {
  timespec rest{};
  if (deadline != Waitable::Clock::time_point::max()) {
    auto left = deadline - Waitable::Clock::now();
    // A deadline in the past returns at once, since the host refuses a negative time.
    if (left <= left.zero()) return;
    auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(left).count();
    // FUTEX_WAIT takes a time to wait, not a point in time: 1.5 seconds become 1 and 500'000'000.
    rest = {time_t(nanoseconds / 1'000'000'000), long(nanoseconds % 1'000'000'000)};
  }
  const timespec* limit = deadline == Waitable::Clock::time_point::max() ? nullptr : &rest;
  // The host compares the word with value and falls asleep in one step, so a change made just
  // before isn't missed. The sleep can also end early, as on a signal, so callers loop and look
  // again.
  syscall(SYS_futex, &word, FUTEX_WAIT, value, limit, nullptr, 0);
}

void WakeSleepers(Word& word, int threads) { syscall(SYS_futex, &word, FUTEX_WAKE, threads, nullptr, nullptr, 0); }

// g_watchers counts the threads inside WaitForMultipleObjects, which lets AnnounceChange skip the
// system call when there are none.
Word g_changes{0}, g_watchers{0};

struct EventState {
  Word set, manual_reset;
};

class Event : public CountedWaitable {
 public:
  explicit Event(std::shared_ptr<NamedMemory> memory) : memory_(std::move(memory)) {}
  void GiveBack() override { Set(); }
  // A change made by another program doesn't raise this program's g_changes, so a wait for several
  // objects has to look again by itself.
  bool ChangesUnseen() const override { return memory_->shared(); }
  void Set() {
    // The word must be set before the wake, or a woken thread would find 0 and go back to sleep.
    // An event that resets itself can satisfy one thread, so one is woken; a manual one lets all
    // through.
    state().set = 1;
    Wake(state().manual_reset ? INT_MAX : 1);
  }
  void Reset() { state().set = 0; }

 protected:
  Word& count() override { return state().set; }
  bool stays_set() const override { return state().manual_reset; }

 private:
  EventState& state() const { return *static_cast<EventState*>(memory_->data()); }
  std::shared_ptr<NamedMemory> memory_;
};

struct SemaphoreState {
  Word count, maximum;
};

class Semaphore : public CountedWaitable {
 public:
  explicit Semaphore(std::shared_ptr<NamedMemory> memory) : memory_(std::move(memory)) {}
  void GiveBack() override { Release(1, nullptr); }
  bool ChangesUnseen() const override { return memory_->shared(); }
  bool Release(LONG added, LONG* previous) {
    std::uint32_t now = state().count;
    do {
      // Subtracting avoids an overflow that adding could cause: with a maximum of 5 and a count of
      // 4, adding 2 fails because 2 is more than 1. A failed exchange reloads the count, and the
      // limit is tested again.
      if (added < 1 || std::uint32_t(added) > state().maximum - now) return Fail(ERROR_TOO_MANY_POSTS);
    } while (!state().count.compare_exchange_weak(now, now + std::uint32_t(added)));
    if (previous) *previous = LONG(now);
    Wake(added);
    return true;
  }

 protected:
  Word& count() override { return state().count; }

 private:
  SemaphoreState& state() const { return *static_cast<SemaphoreState*>(memory_->data()); }
  std::shared_ptr<NamedMemory> memory_;
};

// The host releases it when its owner's thread or program ends, and tells the next one.
struct MutexState {
  pthread_mutex_t mutex;
  Word owner;           // the host's number of the thread
  std::uint32_t depth;  // how often the owner has taken it
};

class Mutex : public Waitable {
 public:
  explicit Mutex(std::shared_ptr<NamedMemory> memory) : memory_(std::move(memory)) {}

  ~Mutex() override {
    // A thread's list of the mutexes it owns must not lead into memory that is gone.
    if (memory_.use_count() > 1) return;
    // Undoes each level that the calling thread holds. Release fails as soon as this thread is no
    // longer the owner, which ends the loop.
    while (Release()) {
    }
    // An owner that remains is another thread. Signal 0 delivers nothing and only asks whether
    // that thread still lives in this program.
    pid_t owner = pid_t(state().owner.load());
    // Never freed: the thread's list still leads here.
    if (owner != 0 && tgkill(getpid(), owner, 0) == 0) new std::shared_ptr<NamedMemory>(memory_);
  }

  DWORD Take() override { return Taken(pthread_mutex_trylock(&state().mutex)); }

  DWORD TakeBefore(Clock::time_point deadline) override {
    if (deadline == Clock::time_point::max()) return Taken(pthread_mutex_lock(&state().mutex));
    auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(deadline.time_since_epoch()).count();
    // This limit is a point in time, unlike the one in SleepWhile, so Clock must count from the
    // same start as CLOCK_MONOTONIC.
    const timespec limit{time_t(nanoseconds / 1'000'000'000), long(nanoseconds % 1'000'000'000)};
    return Taken(pthread_mutex_clocklock(&state().mutex, CLOCK_MONOTONIC, &limit));
  }

  void GiveBack() override { Release(); }
  // The host frees a mutex when its owner's thread ends, and nothing calls AnnounceChange then.
  bool ChangesUnseen() const override { return true; }

  bool Release() {
    if (state().owner != Word::value_type(gettid())) return Fail(ERROR_NOT_OWNER);
    // The owner is cleared while the mutex is still held; after the unlock this could wipe out the
    // next owner's number. A mutex taken twice needs two releases before that happens.
    if (--state().depth == 0) state().owner = 0;
    pthread_mutex_unlock(&state().mutex);
    AnnounceChange();
    return true;
  }

 private:
  DWORD Taken(int answer) {
    if (answer != 0 && answer != EOWNERDEAD) return WAIT_TIMEOUT;
    if (answer == EOWNERDEAD) {
      // Without this call the unlock would leave the mutex unusable for good. The dead owner's
      // depth is dropped, so the new owner starts at 1.
      pthread_mutex_consistent(&state().mutex);
      state().depth = 0;
    }
    state().owner = Word::value_type(gettid());
    ++state().depth;
    // WAIT_ABANDONED still means the caller now owns the mutex and must release it.
    return answer == 0 ? WAIT_OBJECT_0 : WAIT_ABANDONED;
  }
  MutexState& state() const { return *static_cast<MutexState*>(memory_->data()); }
  std::shared_ptr<NamedMemory> memory_;
};

struct Mapping : SystemObject {
  explicit Mapping(std::shared_ptr<NamedMemory> shared) : memory(std::move(shared)) {}
  std::shared_ptr<NamedMemory> memory;
};

// Views keep their memory when the mapping's handle is closed.
std::mutex g_views_mutex;
// Callers hold g_views_mutex. The list is never destroyed, so it can still be used while the
// program exits.
std::vector<std::shared_ptr<NamedMemory>>& Views() {
  static auto* views = new std::vector<std::shared_ptr<NamedMemory>>;
  return *views;
}

template <class Object, class State>
HANDLE CreateObject(std::string_view kind, std::string_view name, const std::function<void(State&)>& prepare) {
  bool existed = false;
  auto memory = NamedMemory::Create(
      kind, name, sizeof(State), [&](void* place) { prepare(*new (place) State{}); }, &existed);
  if (!memory) return nullptr;
  // An existing name may lead to memory too small for this state.
  if (memory->size() < sizeof(State)) return Fail(ERROR_INVALID_HANDLE), nullptr;
  HANDLE handle = AddHandle(std::make_shared<Object>(std::move(memory)));
  // Set last, so that adding the handle can't overwrite it. CreateMutex relies on it to tell a new
  // object from an existing one.
  SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
  return handle;
}

template <class Object>
HANDLE OpenObject(std::string_view kind, std::string_view name) {
  auto memory = NamedMemory::Open(kind, name);
  return memory ? AddHandle(std::make_shared<Object>(std::move(memory))) : nullptr;
}

// SleepWhile and Mutex::TakeBefore treat the highest time point as no limit. With 0 milliseconds
// the deadline is now, which still allows one try.
Waitable::Clock::time_point DeadlineAfter(DWORD milliseconds) {
  if (milliseconds == INFINITE) return Waitable::Clock::time_point::max();
  return Waitable::Clock::now() + std::chrono::milliseconds(milliseconds);
}

// The first object that can be taken wins, and its index is added to the answer: the third gives
// WAIT_OBJECT_0 + 2.
DWORD TakeAny(const std::vector<std::shared_ptr<Waitable>>& objects) {
  for (std::size_t i = 0; i < objects.size(); ++i)
    if (DWORD answer = objects[i]->Take(); answer != WAIT_TIMEOUT) return answer + DWORD(i);
  return WAIT_TIMEOUT;
}

// Takes all or none. If the third of three is busy, the second and then the first are given back,
// so a waiter doesn't sleep on one object while it keeps another from somebody else. One abandoned
// mutex makes the whole answer WAIT_ABANDONED, without an index.
DWORD TakeAll(const std::vector<std::shared_ptr<Waitable>>& objects) {
  DWORD result = WAIT_OBJECT_0;
  for (std::size_t i = 0; i < objects.size(); ++i) {
    DWORD answer = objects[i]->Take();
    if (answer == WAIT_ABANDONED) result = answer;
    if (answer != WAIT_TIMEOUT) continue;
    while (i > 0) objects[--i]->GiveBack();
    return WAIT_TIMEOUT;
  }
  return result;
}

}  // namespace

void AnnounceChange() {
  // The counter is raised before g_watchers is read, while a waiter raises g_watchers before it
  // reads the counter. Whichever comes first, either the waiter sees the change or this call sees
  // the waiter.
  ++g_changes;
  if (g_watchers > 0) WakeSleepers(g_changes, INT_MAX);
}

// A failed exchange reloads now, so the loop ends when others have taken the last one. A manual
// event returns without lowering the count.
DWORD CountedWaitable::Take() {
  std::uint32_t now = count();
  while (now > 0)
    if (stays_set() || count().compare_exchange_weak(now, now - 1)) return WAIT_OBJECT_0;
  return WAIT_TIMEOUT;
}

DWORD CountedWaitable::TakeBefore(Clock::time_point deadline) {
  for (;;) {
    // Trying comes before the look at the clock, so a wait of 0 milliseconds can still succeed.
    if (Take() == WAIT_OBJECT_0) return WAIT_OBJECT_0;
    if (Clock::now() >= deadline) return WAIT_TIMEOUT;
    SleepWhile(count(), 0, deadline);
  }
}

void CountedWaitable::Wake(int threads) {
  // Threads that wait for this object alone sleep on its count; those that wait for several are
  // reached through AnnounceChange.
  WakeSleepers(count(), threads);
  AnnounceChange();
}

HANDLE CreateMutex(bool take, std::string_view name) {
  HANDLE handle = CreateObject<Mutex, MutexState>("mutex", name, [](MutexState& state) {
    pthread_mutexattr_t kind;
    // Recursive lets the owner take it again, shared lets other programs use it, and robust gives
    // the EOWNERDEAD answer on which Taken depends.
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setpshared(&kind, PTHREAD_PROCESS_SHARED);
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&state.mutex, &kind);
    pthread_mutexattr_destroy(&kind);
  });
  // One that exists stays with its owner.
  if (handle && take && GetLastError() != ERROR_ALREADY_EXISTS) HandleTo<Mutex>(handle)->Take();
  return handle;
}

HANDLE OpenMutex(std::string_view name) { return OpenObject<Mutex>("mutex", name); }

bool ReleaseMutex(HANDLE mutex) {
  auto object = HandleTo<Mutex>(mutex);
  return object && object->Release();
}

HANDLE CreateEvent(bool manual_reset, bool set, std::string_view name) {
  return CreateObject<Event, EventState>("event", name, [&](EventState& state) {
    state.manual_reset = manual_reset;
    state.set = set;
  });
}

HANDLE OpenEvent(std::string_view name) { return OpenObject<Event>("event", name); }

bool SetEvent(HANDLE event) {
  auto object = HandleTo<Event>(event);
  if (object) object->Set();
  return object != nullptr;
}

bool ResetEvent(HANDLE event) {
  auto object = HandleTo<Event>(event);
  if (object) object->Reset();
  return object != nullptr;
}

HANDLE CreateSemaphore(LONG count, LONG maximum, std::string_view name) {
  // Tested while still signed, since a negative count would turn into a huge one below.
  if (count < 0 || maximum < 1 || count > maximum) return Fail(ERROR_INVALID_PARAMETER), nullptr;
  return CreateObject<Semaphore, SemaphoreState>("semaphore", name, [&](SemaphoreState& state) {
    state.count = std::uint32_t(count);
    state.maximum = std::uint32_t(maximum);
  });
}

HANDLE OpenSemaphore(std::string_view name) { return OpenObject<Semaphore>("semaphore", name); }

bool ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous) {
  auto object = HandleTo<Semaphore>(semaphore);
  return object && object->Release(count, previous);
}

HANDLE CreateFileMapping(std::string_view name, std::size_t size) {
  bool existed = false;
  auto memory = NamedMemory::Create(
      "mapping", name, size, [](void*) {}, &existed);
  if (!memory) return nullptr;
  HANDLE handle = AddHandle(std::make_shared<Mapping>(std::move(memory)));
  SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
  return handle;
}

HANDLE OpenFileMapping(std::string_view name) { return OpenObject<Mapping>("mapping", name); }

// Each call adds an entry, even for a mapping already viewed, and returns the same address, so
// each view needs its own UnmapViewOfFile.
void* MapViewOfFile(HANDLE mapping) {
  auto object = HandleTo<Mapping>(mapping);
  if (!object) return nullptr;
  std::lock_guard lock(g_views_mutex);
  Views().push_back(object->memory);
  return object->memory->data();
}

std::size_t MappingSize(HANDLE mapping) {
  auto object = HandleTo<Mapping>(mapping);
  return object ? object->memory->size() : 0;
}

bool UnmapViewOfFile(const void* view) {
  // Declared before the lock and so destroyed after it: if this was the last holder, the memory is
  // released with the mutex already free.
  std::shared_ptr<NamedMemory> memory;
  std::lock_guard lock(g_views_mutex);
  auto found = std::ranges::find(Views(), view, [](const auto& held) -> const void* { return held->data(); });
  if (found == Views().end()) return Fail(ERROR_INVALID_PARAMETER);
  memory = std::move(*found);
  Views().erase(found);
  return true;
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
  auto object = HandleTo<Waitable>(handle);
  return object ? object->TakeBefore(DeadlineAfter(milliseconds)) : WAIT_FAILED;
}

DWORD WaitForMultipleObjects(std::span<const HANDLE> handles, bool all, DWORD milliseconds) {
  std::vector<std::shared_ptr<Waitable>> objects;
  bool unseen = false;
  for (HANDLE handle : handles) {
    objects.push_back(HandleTo<Waitable>(handle));
    if (!objects.back()) return WAIT_FAILED;
    unseen |= objects.back()->ChangesUnseen();
  }
  if (objects.empty()) return Fail(ERROR_INVALID_PARAMETER), WAIT_FAILED;
  const auto deadline = DeadlineAfter(milliseconds);
  ++g_watchers;
  for (;;) {
    // Read before the objects are tried. A change after this point makes the counter differ from
    // seen, and SleepWhile then returns at once.
    std::uint32_t seen = g_changes;
    DWORD answer = all ? TakeAll(objects) : TakeAny(objects);
    auto now = Waitable::Clock::now();
    if (answer != WAIT_TIMEOUT || now >= deadline) {
      --g_watchers;
      return answer;
    }
    // Changes that nobody announces here are found by looking again after at most 5 ms, or sooner
    // if the deadline is nearer.
    SleepWhile(g_changes, seen, unseen ? std::min(deadline, now + std::chrono::milliseconds(5)) : deadline);
  }
}
