/*
 * Runs the socket calls, event notices and lookups against real sockets on the loopback address.
 * Notices arrive on another thread and are gathered as text under a mutex; a test takes a step and
 * then compares the text that came since the last look. Looking empties the text, so the order of
 * steps and looks is part of each test. The fixture supplies a nonblocking socket with a blocking
 * peer and closes both at the end.
 */
#include "platform/base/socket.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

#include "platform/base/async_socket.h"
#include "platform/base/clock.h"

namespace {

constexpr std::uint32_t kLoopback = 0x7F000001;

// Port 0 lets the host choose a free port, so tests don't collide; the caller learns it through
// address.
SOCKET Listener(SocketAddress* address) {
  SOCKET listener = CreateSocket(SOCK_STREAM);
  EXPECT_EQ(bind(listener, {kLoopback, 0}), 0);
  EXPECT_EQ(listen(listener, 5), 0);
  EXPECT_EQ(getsockname(listener, address), 0);
  return listener;
}

// Writes down what is noticed, as "connect write read " and so on.
class Notices {
 public:
  // The returned function keeps a bare pointer to this object, so the socket must be closed before
  // the object goes.
  SocketNotice Taker() {
    return [this](SOCKET socket, int event, int error) {
      std::lock_guard lock(mutex_);
      static const std::map<int, std::string> names{{FD_READ, "read"},       {FD_WRITE, "write"},
                                                    {FD_OOB, "oob"},         {FD_ACCEPT, "accept"},
                                                    {FD_CONNECT, "connect"}, {FD_CLOSE, "close"}};
      // Error 0 adds no number, so success reads "connect " and a refusal "connect10061 ".
      text_ += names.at(event) + (error ? std::to_string(error) : "") + " ";
      last_ = socket;
      changed_.notify_all();
    };
  }
  // What came since the last call: waits for the expected text, then a moment for anything more.
  std::string After(const std::string& expected) {
    std::unique_lock lock(mutex_);
    // Only the length is compared, so wrong text of the same length ends the wait as well and
    // shows up in the caller's comparison. With "" expected this wait ends at once, and the next
    // one watches 20 ms for a notice that shouldn't come.
    changed_.wait_for(lock, std::chrono::seconds(5), [&] { return text_.size() >= expected.size(); });
    changed_.wait_for(lock, std::chrono::milliseconds(20), [&] { return text_.size() > expected.size(); });
    return std::exchange(text_, {});
  }
  SOCKET last() {
    std::lock_guard lock(mutex_);
    return last_;
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::string text_;
  SOCKET last_ = INVALID_SOCKET;
};

// A connected pair; the first one's notices are taken.
class AsyncSocketTest : public testing::Test {
 protected:
  void Connect(int events) {
    SocketAddress address;
    SOCKET listener = Listener(&address);
    ours_ = CreateSocket(SOCK_STREAM);
    // Selecting events makes the socket nonblocking, which is why the connect below reports
    // WSAEWOULDBLOCK. The listener still blocks, so accept waits until the connection is there.
    EXPECT_EQ(SelectSocketEvents(ours_, events, notices_.Taker()), 0);
    EXPECT_EQ(connect(ours_, address), SOCKET_ERROR);
    EXPECT_EQ(WSAGetLastError(), WSAEWOULDBLOCK);
    peer_ = accept(listener);
    closesocket(listener);
  }
  // Gives "" both at the end of a stream and for an empty datagram; a failure becomes text, too,
  // so that one comparison covers it.
  std::string Receive(int most = 100) {
    std::string text(std::size_t(most), '\0');
    int got = recv(ours_, text.data(), most);
    return got < 0 ? "error " + std::to_string(WSAGetLastError()) : text.substr(0, std::size_t(got));
  }
  // A test may have closed either socket already. Numbers aren't reused soon, so closing again
  // merely returns SOCKET_ERROR.
  void TearDown() override {
    closesocket(ours_);
    closesocket(peer_);
  }

  Notices notices_;
  SOCKET ours_ = INVALID_SOCKET, peer_ = INVALID_SOCKET;
};

TEST(Sockets, DottedAddresses) {
  EXPECT_EQ(ParseDotted("127.0.0.1"), kLoopback);
  EXPECT_EQ(DottedText(0xC0000201), "192.0.2.1");
  for (const char* text :
       {"", "1.2.3", "1.2.3.4 ", "1.2.3.4.5", "1.2.3.256", "1.2.3.0004", "a.b.c.d", "1..2.3", "-1.2.3.4"})
    EXPECT_FALSE(ParseDotted(text)) << text;
}

TEST(Sockets, LargeDatagramsAreReported) {
  SOCKET receiver = CreateSocket(SOCK_DGRAM), sender = CreateSocket(SOCK_DGRAM);
  SocketAddress to, from, seen;
  EXPECT_EQ(bind(receiver, {kLoopback, 0}), 0);
  EXPECT_EQ(bind(sender, {kLoopback, 0}), 0);
  getsockname(receiver, &to);
  getsockname(sender, &from);
  EXPECT_EQ(sendto(sender, "0123456789", 10, 0, to), 10);
  EXPECT_EQ(sendto(sender, "abc", 3, 0, to), 3);
  // The fifth byte stays zero and ends the text for EXPECT_STREQ.
  char buffer[5] = {};
  EXPECT_EQ(recvfrom(receiver, buffer, 4, 0, &seen), SOCKET_ERROR);
  EXPECT_EQ(WSAGetLastError(), WSAEMSGSIZE);
  EXPECT_STREQ(buffer, "0123");
  EXPECT_EQ(seen, from);
  // The "456789" that didn't fit is gone, so the next read gives the 3 bytes of "abc".
  EXPECT_EQ(recv(receiver, buffer, 4), 3);
  closesocket(sender);
  closesocket(receiver);
  EXPECT_EQ(recv(receiver, buffer, 4), SOCKET_ERROR);
  EXPECT_EQ(WSAGetLastError(), WSAENOTSOCK);
}

TEST(Sockets, ClosingEndsAWaitingCall) {
  for (int type : {SOCK_STREAM, SOCK_DGRAM}) {
    SocketAddress address;
    SOCKET listener = Listener(&address), socket = CreateSocket(type);
    // Connecting a datagram socket only sets its peer address, so the stream listener's port
    // serves here as well.
    EXPECT_EQ(connect(socket, address), 0);
    std::thread reader([&] {
      char buffer[4];
      // The count may be 0 or -1; what matters is that the call returns, or join would hang.
      EXPECT_LE(recv(socket, buffer, 4), 0);
    });
    // Gives the reader time to block in recv. If it is late, it finds the number closed and fails,
    // which passes too.
    Sleep(20);
    closesocket(socket);
    reader.join();
    closesocket(listener);
  }
}

TEST(Sockets, LookupsAnswerOrAreCancelled) {
  HostEntry entry;
  EXPECT_EQ(GetHostByName("127.0.0.1", &entry), 0);
  EXPECT_EQ(entry.addresses, std::vector<std::uint32_t>{kLoopback});
  std::mutex mutex;
  std::condition_variable done;
  int answers = 0;
  // The lock is taken before the request starts, so the answer can't be counted before wait_for
  // lets go of the mutex.
  std::unique_lock lock(mutex);
  const unsigned request = StartGetHostByName("127.0.0.1", [&](unsigned, int error, const HostEntry& found) {
    std::lock_guard inner(mutex);
    answers += error == 0 && found.addresses.size() == 1;
    done.notify_all();
  });
  EXPECT_TRUE(done.wait_for(lock, std::chrono::seconds(5), [&] { return answers == 1; }));
  // A request that has been answered can no longer be cancelled.
  EXPECT_FALSE(CancelLookup(request));
}

TEST_F(AsyncSocketTest, ReadsAreNoticedOnceUntilRead) {
  Connect(FD_CONNECT | FD_READ | FD_WRITE | FD_CLOSE);
  EXPECT_EQ(notices_.After("connect write "), "connect write ");
  EXPECT_EQ(notices_.last(), ours_);
  send(peer_, "abc", 3);
  EXPECT_EQ(notices_.After("read "), "read ");
  // The first notice hasn't been followed by a read, so more data brings no second one.
  send(peer_, "def", 3);
  EXPECT_EQ(notices_.After(""), "");
  // Two of six bytes are taken. The read makes the notice due again, and the four that remain
  // trigger it at once.
  EXPECT_EQ(Receive(2), "ab");
  EXPECT_EQ(notices_.After("read "), "read ");  // the rest still waits
  EXPECT_EQ(Receive(), "cdef");
  EXPECT_EQ(notices_.After(""), "");
  EXPECT_EQ(Receive(), "error 10035");
}

TEST_F(AsyncSocketTest, TheCloseComesLast) {
  Connect(FD_CONNECT | FD_CLOSE);
  EXPECT_EQ(notices_.After("connect "), "connect ");
  send(peer_, "bye", 3);
  closesocket(peer_);
  EXPECT_EQ(notices_.After(""), "");  // data waits that nobody has asked for yet
  EXPECT_EQ(SelectSocketEvents(ours_, FD_READ | FD_CLOSE, notices_.Taker()), 0);
  EXPECT_EQ(notices_.After("read "), "read ");
  EXPECT_EQ(Receive(2), "by");
  EXPECT_EQ(notices_.After("read "), "read ");
  // With the last byte gone only the close is left to report.
  EXPECT_EQ(Receive(), "e");
  EXPECT_EQ(notices_.After("close "), "close ");
  EXPECT_EQ(Receive(), "");
  EXPECT_EQ(notices_.After(""), "");
}

TEST_F(AsyncSocketTest, ABrokenConnectionSaysWhy) {
  Connect(FD_READ | FD_CLOSE);
  Sleep(10);
  // Unread data makes the host answer with a reset.
  send(ours_, "unread", 6);
  // The bytes must have reached the peer before it closes, or there would be nothing unread and no
  // reset.
  Sleep(10);
  closesocket(peer_);
  EXPECT_EQ(notices_.After("close10054 "), "close10054 ");
}

TEST_F(AsyncSocketTest, WritingResumesWhenThereIsRoom) {
  Connect(FD_WRITE);
  EXPECT_EQ(notices_.After("write "), "write ");
  const std::string block(100'000, 'x');
  std::int64_t sent = 0;
  // The peer doesn't read yet, so the buffers on both sides fill up until a send would block. The
  // total is kept because the peer's recv blocks, and the loop below must stop at exactly that
  // many bytes.
  for (int step; (step = send(ours_, block.data(), int(block.size()))) > 0;) sent += step;
  EXPECT_EQ(WSAGetLastError(), WSAEWOULDBLOCK);
  EXPECT_EQ(notices_.After(""), "");
  std::string buffer(1'000'000, '\0');
  while (sent > 0) sent -= recv(peer_, buffer.data(), int(buffer.size()));
  EXPECT_EQ(notices_.After("write "), "write ");
}

TEST_F(AsyncSocketTest, RefusedConnection) {
  SocketAddress address;
  // Closing the listener leaves a port on which nobody listens.
  closesocket(Listener(&address));
  ours_ = CreateSocket(SOCK_STREAM);
  SelectSocketEvents(ours_, FD_CONNECT | FD_CLOSE | FD_WRITE, notices_.Taker());
  connect(ours_, address);
  // Neither a write nor a close follows the failed connect, though both were asked for.
  EXPECT_EQ(notices_.After("connect10061 "), "connect10061 ");
}

TEST_F(AsyncSocketTest, ListenersAndUrgentData) {
  SocketAddress address;
  SOCKET listener = Listener(&address);
  SelectSocketEvents(listener, FD_ACCEPT, notices_.Taker());
  SOCKET first = CreateSocket(SOCK_STREAM), second = CreateSocket(SOCK_STREAM);
  // The listener's queue completes both connections before anyone accepts them. They bring one
  // notice; the first accept brings the second.
  EXPECT_EQ(connect(first, address), 0);
  EXPECT_EQ(connect(second, address), 0);
  EXPECT_EQ(notices_.After("accept "), "accept ");
  SocketAddress from, to;
  ours_ = accept(listener, &from);
  getsockname(first, &to);
  EXPECT_EQ(from, to);
  EXPECT_EQ(notices_.After("accept "), "accept ");
  closesocket(accept(listener));
  EXPECT_EQ(accept(listener), INVALID_SOCKET);
  EXPECT_EQ(WSAGetLastError(), WSAEWOULDBLOCK);
  closesocket(listener);
  closesocket(second);

  SelectSocketEvents(ours_, FD_OOB, notices_.Taker());
  send(first, "!", 1, MSG_OOB);
  EXPECT_EQ(notices_.After("oob "), "oob ");
  closesocket(first);
}

TEST_F(AsyncSocketTest, DatagramsAndSilenceAfterClosing) {
  ours_ = CreateSocket(SOCK_DGRAM);
  peer_ = CreateSocket(SOCK_DGRAM);
  bind(ours_, {kLoopback, 0});
  SocketAddress address;
  getsockname(ours_, &address);
  // It arrives before events are selected, and selecting must still report it.
  sendto(peer_, "", 0, 0, address);  // an empty one is one, too
  SelectSocketEvents(ours_, FD_READ | FD_CLOSE, notices_.Taker());
  EXPECT_EQ(notices_.After("read "), "read ");
  EXPECT_EQ(Receive(), "");
  EXPECT_EQ(notices_.After(""), "");
  sendto(peer_, "a", 1, 0, address);
  EXPECT_EQ(notices_.After("read "), "read ");

  SOCKET closed = ours_;
  closesocket(ours_);
  ours_ = CreateSocket(SOCK_DGRAM);
  EXPECT_NE(ours_, closed);
  bind(ours_, address);
  // The new socket has the old address but no taker, so a text here could only come from the
  // closed one.
  sendto(peer_, "b", 1, 0, address);
  EXPECT_EQ(notices_.After(""), "");
}

// A socket that waits for nothing must not keep the watching thread busy.
TEST_F(AsyncSocketTest, IdleSocketsCostNothing) {
  Connect(FD_READ);
  send(peer_, "unread", 6);
  closesocket(peer_);
  EXPECT_EQ(notices_.After("read "), "read ");
  // At its end a stream stays readable for the host. A watching thread that still polled for that
  // would spin from here on.
  Receive();
  // Milliseconds of processor time for the whole process, which includes the watching thread. One
  // that spins would use up to 200 during the sleep, well over the 50 allowed.
  auto used = [] {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1'000'000;
  };
  const auto before = used();
  Sleep(200);
  EXPECT_LT(used() - before, 50);
}

}  // namespace
