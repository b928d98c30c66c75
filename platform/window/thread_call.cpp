#include "platform/window/thread_call.h"

#include "platform/window/message_queue.h"

bool PostThreadCall(DWORD thread, std::function<void()> function) {
  const std::shared_ptr<MessageQueue> queue = MessageQueue::OfThread(thread);
  if (!queue) return false;
  queue->PostAction(std::move(function));
  // The message lets GetMessage return, so that the thread sees what the function has changed.
  return PostThreadMessage(thread, WM_NULL);
}
