/*
 * Checks what programs may rely on in shared objects: when a name appears and vanishes, who owns a
 * mutex, and which waits use a signal up. Holder stands for another program that keeps its objects
 * until it ends; InChild gives back the number that its function returned there. Within a test
 * each step builds on the state that the one before left, so the steps can't be reordered.
 */
#include "platform/base/sync.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "testkit/processes.h"

namespace {

TEST(NamedObjects, VanishWithTheirLastHolder) {
  EXPECT_EQ(OpenMutex("online"), nullptr);
  EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
  Holder other([] { return CreateMutex(false, "online") && GetLastError() == ERROR_SUCCESS; });
  HANDLE mutex = CreateMutex(false, "online");
  EXPECT_NE(mutex, nullptr);
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  CloseHandle(mutex);
  HANDLE event = CreateEvent(false, false, "online");  // a name of its own kind
  EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
  CloseHandle(event);

  // This handle is opened before the other program dies, so it alone keeps the name alive. Once it
  // and the second one are closed, the name is gone.
  mutex = OpenMutex("online");
  other.Kill();
  HANDLE again = OpenMutex("online");  // this program still has it
  EXPECT_NE(again, nullptr);
  CloseHandle(mutex);
  CloseHandle(again);
  EXPECT_EQ(OpenMutex("online"), nullptr);
}

TEST(NamedObjects, StaleStateOfACrashedProgramIsForgotten) {
  {
    Holder other([] { return SetEvent(CreateEvent(true, false, "ready")); });
  }
  // Had the set event outlived its program, the error would be ERROR_ALREADY_EXISTS and the wait
  // would succeed at once.
  HANDLE event = CreateEvent(true, false, "ready");
  EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
  EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
  CloseHandle(event);
}

TEST(Mutex, TellsThatItsOwnerDied) {
  Holder owner([] { return CreateMutex(true, "files") != nullptr; });
  // Asking to take a mutex that exists only opens it: this thread isn't the owner, so its release
  // fails and its wait times out.
  HANDLE mutex = CreateMutex(true, "files");
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  EXPECT_FALSE(ReleaseMutex(mutex));
  EXPECT_EQ(GetLastError(), ERROR_NOT_OWNER);
  EXPECT_EQ(WaitForSingleObject(mutex, 20), WAIT_TIMEOUT);
  std::thread killer([&] {
    Sleep(20);
    owner.Kill();
  });
  EXPECT_EQ(WaitForSingleObject(mutex, 5000), WAIT_ABANDONED);
  killer.join();

  // It is whole again, and recursive.
  EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0);
  // Two waits succeeded, so two releases are needed: after the first another program still finds
  // the mutex taken, after the second it is free, and a third fails.
  EXPECT_TRUE(ReleaseMutex(mutex));
  auto taken = [] {
    HANDLE other = OpenMutex("files");
    return int(WaitForSingleObject(other, 0) == WAIT_TIMEOUT);
  };
  EXPECT_EQ(InChild(taken), 1);
  EXPECT_TRUE(ReleaseMutex(mutex));
  EXPECT_FALSE(ReleaseMutex(mutex));
  EXPECT_EQ(InChild(taken), 0);
  CloseHandle(mutex);
}

TEST(Mutex, OutlivesThreadsAndHandles) {
  HANDLE mutex = CreateMutex(false);
  std::thread([&] { WaitForSingleObject(mutex, INFINITE); }).join();
  EXPECT_EQ(WaitForSingleObject(mutex, INFINITE), WAIT_ABANDONED);
  CloseHandle(mutex);  // while it is owned

  HANDLE closed = CreateMutex(false, "closed");
  // The thread closes the only handle while it owns the mutex. The name must be free at once, so
  // creating it again reports no existing object.
  std::thread owner([&] {
    WaitForSingleObject(closed, INFINITE);
    CloseHandle(closed);
    HANDLE next = CreateMutex(true, "closed");
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    ReleaseMutex(next);
    CloseHandle(next);
  });
  owner.join();
}

TEST(Event, WakesOneOrAll) {
  HANDLE automatic = CreateEvent(false, true, "automatic");
  EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_OBJECT_0);
  EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_TIMEOUT);
  Holder other([] {
    // The thread is detached so that the holder's function returns at once and the wait below has
    // normally begun before the event is set.
    std::thread([] {
      HANDLE event = OpenEvent("automatic");
      Sleep(20);
      SetEvent(event);
    }).detach();
    return true;
  });
  EXPECT_EQ(WaitForSingleObject(automatic, 5000), WAIT_OBJECT_0);
  CloseHandle(automatic);

  HANDLE manual = CreateEvent(true, false);
  std::vector<std::thread> threads;
  std::atomic<int> woken = 0;
  for (int i = 0; i < 3; ++i)
    threads.emplace_back([&] { woken += WaitForSingleObject(manual, 5000) == WAIT_OBJECT_0; });
  Sleep(10);
  // One call lets all three threads through, also one that starts to wait late, because a manual
  // event stays set until ResetEvent.
  SetEvent(manual);
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(woken, 3);
  EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
  ResetEvent(manual);
  EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_TIMEOUT);
  CloseHandle(manual);
  EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_FAILED);
}

TEST(Semaphore, HandsATextToAnotherProgram) {
  HANDLE mapping = CreateFileMapping("text1", 100);
  HANDLE taken = CreateSemaphore(0, 1, "taken1");
  char* view = static_cast<char*>(MapViewOfFile(mapping));
  EXPECT_EQ(view[99], 0);
  std::strcpy(view, "open this");
  EXPECT_EQ(InChild([] {
              HANDLE given = OpenFileMapping("text1");
              auto* text = static_cast<char*>(MapViewOfFile(given));
              bool same = MappingSize(given) == 100 && std::strcmp(text, "open this") == 0;
              std::strcpy(text, "thanks");
              return int(same && ReleaseSemaphore(OpenSemaphore("taken1"), 1));
            }),
            1);
  EXPECT_EQ(WaitForSingleObject(taken, 5000), WAIT_OBJECT_0);
  EXPECT_EQ(WaitForSingleObject(taken, 0), WAIT_TIMEOUT);
  CloseHandle(mapping);
  EXPECT_STREQ(view, "thanks");  // a view stays without its handle
  EXPECT_TRUE(UnmapViewOfFile(view));
  EXPECT_FALSE(UnmapViewOfFile(view));
  EXPECT_EQ(OpenFileMapping("text1"), nullptr);

  LONG previous = 0;
  // The count goes from 0 to its maximum of 1. Another release would make it 2 and is refused.
  EXPECT_TRUE(ReleaseSemaphore(taken, 1, &previous));
  EXPECT_EQ(previous, 0);
  EXPECT_FALSE(ReleaseSemaphore(taken, 1));
  CloseHandle(taken);
}

TEST(WaitForMultiple, TakesOneOrAllTogether) {
  HANDLE first = CreateEvent(false, false), second = CreateEvent(false, false), mutex = CreateMutex(false);
  const HANDLE events[] = {first, second};
  EXPECT_EQ(WaitForMultipleObjects(events, false, 10), WAIT_TIMEOUT);
  std::thread setter([&] {
    Sleep(10);
    SetEvent(second);
  });
  EXPECT_EQ(WaitForMultipleObjects(events, false, INFINITE), WAIT_OBJECT_0 + 1);
  setter.join();

  // The wait above used up the second event, so waiting for both times out, and that must leave
  // the first one set.
  SetEvent(first);
  EXPECT_EQ(WaitForMultipleObjects(events, true, 10), WAIT_TIMEOUT);
  EXPECT_EQ(WaitForSingleObject(first, 0), WAIT_OBJECT_0);  // was not used up

  std::thread([&] { WaitForSingleObject(mutex, INFINITE); }).join();
  const HANDLE both[] = {first, mutex};
  // The first event was used up just above, which leaves the mutex at index 1, whose owner has
  // ended: 0x80 + 1.
  EXPECT_EQ(WaitForMultipleObjects(both, false, 1000), WAIT_ABANDONED + 1);
  for (HANDLE handle : {first, second, mutex}) CloseHandle(handle);
}

}  // namespace
