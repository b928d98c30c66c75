#include "platform/frame/win_thread.h"

#include <future>
#include <thread>
#include <utility>

#include "platform/dialogs/dialog.h"
#include "platform/frame/frame_wnd.h"

namespace {
thread_local CWinThread* current_thread = nullptr;
}

CWinThread* AfxGetThread() { return current_thread; }

namespace {

// Offers the message to its window's object and its ancestors', inner ones first. `outermost` receives the last window.
bool OfferMessage(const MSG& message, HWND* outermost) {
  for (HWND window = message.hwnd; window; window = GetParent(window)) {
    *outermost = window;
    CWnd* object = CWnd::FromHandle(window);
    if (object && object->PreTranslateMessage(message)) return true;
    if (!(GetWindowStyle(window) & WS_CHILD)) break;
  }
  return false;
}

}  // namespace

bool AfxPreTranslateMessage(const MSG& message) {
  HWND outermost = 0;
  return current_thread ? current_thread->PreTranslateMessage(message) : OfferMessage(message, &outermost);
}

bool AfxServeWaitingMessages() {
  MSG message;
  while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
    if (message.message == WM_QUIT) {
      PostQuitMessage(int(message.wParam));
      return false;
    }
    if (AfxPreTranslateMessage(message)) continue;
    TranslateMessage(message);
    DispatchMessage(message);
  }
  return true;
}

CWinThread::~CWinThread() {
  if (current_thread == this) current_thread = nullptr;
}

void CWinThread::TakeThread() {
  // A thread that CreateThread made has its id already, and its maker may be reading it.
  if (m_nThreadID != GetCurrentThreadId()) m_nThreadID = GetCurrentThreadId();
  current_thread = this;
}

int CWinThread::Live() {
  TakeThread();
  return InitInstance() ? Run() : ExitInstance();
}

bool CWinThread::CreateThread() {
  std::promise<void> ready;
  std::thread([&ready, this] {
    MSG message;
    PeekMessage(&message, 0, 0, 0, PM_NOREMOVE);  // makes the queue
    m_nThreadID = GetCurrentThreadId();
    ready.set_value();
    Live();
    if (m_bAutoDelete) delete this;
  }).detach();
  ready.get_future().wait();
  return true;
}

int CWinThread::Run() {
  MSG next;
  int count = 0;
  for (bool idle = true;;) {
    while (idle && !PeekMessage(&next, 0, 0, 0, PM_NOREMOVE)) idle = OnIdle(count++);
    do {
      if (!PumpMessage()) return ExitInstance();
      if (IsIdleMessage(m_msgCur)) {
        idle = true;
        count = 0;
      }
    } while (PeekMessage(&next, 0, 0, 0, PM_NOREMOVE));
  }
}

bool CWinThread::PumpMessage() {
  if (!GetMessage(&m_msgCur)) {
    exit_code_ = int(m_msgCur.wParam);
    return false;
  }
  const MSG message = m_msgCur;  // a modal loop may come in between
  if (!PreTranslateMessage(message)) {
    TranslateMessage(message);
    DispatchMessage(message);
  }
  m_msgCur = message;
  return true;
}

bool CWinThread::IsIdleMessage(const MSG& message) {
  if (message.message == WM_MOUSEMOVE || message.message == WM_NCMOUSEMOVE)
    return std::exchange(last_move_, message.pt) != message.pt;
  return message.message != WM_PAINT && message.message != WM_TIMER;
}

bool CWinThread::PreTranslateMessage(const MSG& message) {
  if (!message.hwnd) {
    const MessageEntry* entry = Messages().Find(MessageEntry::Kind::kMessage, message.message);
    if (entry) entry->call(*this, message);
    return entry;
  }
  HWND outermost = 0;
  if (OfferMessage(message, &outermost)) return true;
  // The main window's keys also work in windows beside it, but not behind a dialog.
  return m_pMainWnd && outermost != *m_pMainWnd && !IsDialog(outermost) && m_pMainWnd->IsWindowEnabled() &&
         m_pMainWnd->PreTranslateMessage(message);
}

bool CWinThread::OnIdle(int count) {
  if (count) return false;
  const auto update = [](CWnd* window) {
    window->SendMessage(WM_IDLEUPDATECMDUI, true);
    CWnd::SendMessageToDescendants(*window, WM_IDLEUPDATECMDUI, true, 0, true, true);
  };
  if (m_pMainWnd && m_pMainWnd->IsWindowVisible()) update(m_pMainWnd);
  for (CFrameWnd* frame : std::vector(CFrameWnd::Frames()))
    if (frame != m_pMainWnd && frame->IsWindowVisible() && !(frame->GetStyle() & WS_CHILD)) update(frame);
  return false;
}
