/*
 * Keeps one clipboard for all threads of the program and links it to the desktop's. A thread opens
 * it, empties it, which makes its window the owner, and then stores data or bare promises. Closing
 * after a change posts an action that has promised text rendered and offers it to the desktop.
 * When another program copies, the foreign flag is set, the local data is dropped, and reads of
 * text go to the display instead. State is read under the mutex, which is released before a
 * message is sent.
 */
#include "platform/window/clipboard.h"

#include "platform/window/window_tree.h"

namespace {

struct Clipboard {
  std::mutex mutex;  // guards all; nothing is sent or asked with it held
  DWORD thread = 0;  // the thread that has it open
  HWND window = 0;   // the window that opened it
  HWND owner = 0;
  std::map<UINT, std::optional<std::string>> data;  // without text: promised
  bool changed = false;                             // since it was opened
  bool foreign = false, foreign_text = false;       // another program's; that has text
};
Clipboard& Shared() {
  // Never destroyed, so threads that still run while the program exits find it intact.
  static auto& clipboard = *new Clipboard;
  return clipboard;
}

// The caller holds the mutex.
bool IsOpenHere(const Clipboard& c) { return c.thread == GetCurrentThreadId(); }

// Asks the owner for what it promised.
void Render(UINT format) {
  // The owner is copied out and the lock released, because the owner answers through
  // SetClipboardData, which locks the same mutex and would otherwise deadlock.
  HWND owner;
  {
    Clipboard& c = Shared();
    std::lock_guard lock(c.mutex);
    auto found = c.data.find(format);
    if (found == c.data.end() || found->second) return;
    owner = c.owner;
  }
  SendMessage(owner, WM_RENDERFORMAT, format);
}

std::string WithLineFeeds(const std::string& text) {
  std::string out;
  for (std::size_t i = 0; i < text.size(); i++)
    if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n') out += text[i];
  return out;
}

std::string WithCarriageReturns(const std::string& text) {
  std::string out;
  for (char c : text) {
    // An LF that already follows a CR gets no second one, so text with CR LF passes unchanged.
    if (c == '\n' && !out.ends_with('\r')) out += '\r';
    out += c;
  }
  return out;
}

// Other programs can't wait for us, so promised text is rendered as soon as the clipboard is closed.
void OfferText(HWND owner) {
  // The action runs on the owner's queue, or on the current thread's if the owner has none.
  auto queue = QueueOf(owner);
  if (!queue) queue = MessageQueue::Current().shared_from_this();
  queue->PostAction([] {
    Render(CF_TEXT);
    std::string text;
    {
      Clipboard& c = Shared();
      std::lock_guard lock(c.mutex);
      auto found = c.data.find(CF_TEXT);
      // By the time the action runs, another program may have taken over, the data may be gone, or
      // the owner may not have answered.
      if (c.foreign || found == c.data.end() || !found->second) return;
      text = *found->second;
    }
    Display().OfferText(WithLineFeeds(text));
  });
}

}  // namespace

bool OpenClipboard(HWND window) {
  Clipboard& c = Shared();
  std::lock_guard lock(c.mutex);
  // The thread that has it open may open it again; this changes the window and clears the changed
  // mark.
  if (c.thread && !IsOpenHere(c)) return false;
  c.thread = GetCurrentThreadId();
  c.window = window;
  c.changed = false;
  return true;
}

bool CloseClipboard() {
  HWND owner;
  {
    Clipboard& c = Shared();
    std::lock_guard lock(c.mutex);
    if (!IsOpenHere(c)) return false;
    c.thread = 0;
    // A mere read, or a change that leaves no text, gives the desktop nothing new.
    if (!std::exchange(c.changed, false) || !c.data.contains(CF_TEXT)) return true;
    owner = c.owner;
  }
  OfferText(owner);
  return true;
}

bool EmptyClipboard() {
  HWND former;
  Clipboard& c = Shared();
  {
    std::lock_guard lock(c.mutex);
    if (!IsOpenHere(c)) return false;
    former = c.foreign ? 0 : c.owner;
  }
  // Sent before the data is cleared and with the lock released, as the former owner's handler may
  // call clipboard functions itself.
  if (former) SendMessage(former, WM_DESTROYCLIPBOARD);
  std::lock_guard lock(c.mutex);
  c.data.clear();
  c.owner = c.window;
  c.foreign = false;
  c.changed = true;
  return true;
}

bool SetClipboardData(UINT format, std::optional<std::string> data) {
  Clipboard& c = Shared();
  std::lock_guard lock(c.mutex);
  // An entry without data lets the owner deliver while another thread has the clipboard open.
  // Asking contains first keeps the lookup from adding an empty entry.
  const bool promised = c.data.contains(format) && !c.data[format];
  if (!IsOpenHere(c) && !promised) return false;
  c.data[format] = std::move(data);
  c.changed = true;
  return true;
}

std::optional<std::string> GetClipboardData(UINT format) {
  Clipboard& c = Shared();
  bool foreign;
  {
    std::lock_guard lock(c.mutex);
    if (!IsOpenHere(c)) return {};
    foreign = c.foreign;
  }
  if (foreign) {
    if (format != CF_TEXT) return {};
    struct Answer {  // the caller may be gone first
      std::atomic<bool> there = false;
      std::optional<std::string> text;
    };
    auto answer = std::make_shared<Answer>();
    auto queue = MessageQueue::Current().shared_from_this();
    Display().ReadText([=](std::optional<std::string> text) {
      // The text is stored before the atomic flag is set, so whoever sees the flag also sees the
      // text.
      answer->text = std::move(text);
      answer->there = true;
      // The empty action gives the waiting queue a reason to wake and look at the flag.
      queue->PostAction([] {});
    });
    // Sent messages are still served during the wait, so another thread's SendMessage to this one
    // isn't blocked by it.
    queue->ServeSentUntil([&] { return answer->there.load(); });
    if (answer->text) answer->text = WithCarriageReturns(*answer->text);
    return answer->text;
  }
  // Does nothing if the data is there already; if the owner doesn't deliver, the result is empty.
  Render(format);
  std::lock_guard lock(c.mutex);
  auto found = c.data.find(format);
  return found == c.data.end() ? std::nullopt : found->second;
}

bool IsClipboardFormatAvailable(UINT format) {
  Clipboard& c = Shared();
  std::lock_guard lock(c.mutex);
  return c.foreign ? format == CF_TEXT && c.foreign_text : c.data.contains(format);
}

HWND GetClipboardOwner() {
  Clipboard& c = Shared();
  std::lock_guard lock(c.mutex);
  return c.foreign ? 0 : c.owner;
}

// What the window promised must outlive it.
void KeepClipboardOf(HWND window) {
  Clipboard& c = Shared();
  bool promised = false;
  {
    std::lock_guard lock(c.mutex);
    if (c.owner != window || c.foreign) return;
    for (const auto& [format, data] : c.data) promised |= !data;
  }
  if (promised) SendMessage(window, WM_RENDERALLFORMATS);
  std::lock_guard lock(c.mutex);
  // While the message was handled without the lock, another window may have become the owner,
  // whose data must stay.
  if (c.owner != window) return;
  c.owner = 0;
  // Promises still open are removed, as no owner is left to keep them; finished data remains.
  std::erase_if(c.data, [](const auto& entry) { return !entry.second; });
}

void input::ClipboardTaken(bool has_text) {
  HWND former;
  {
    Clipboard& c = Shared();
    std::lock_guard lock(c.mutex);
    former = c.foreign ? 0 : c.owner;
    c.foreign = true;
    c.foreign_text = has_text;
    c.owner = 0;
    c.data.clear();
  }
  auto queue = QueueOf(former);
  // Posted to the former owner's queue, so the display's notice doesn't wait for the window's
  // handler.
  if (queue) queue->PostAction([=] { SendMessage(former, WM_DESTROYCLIPBOARD); });
}
