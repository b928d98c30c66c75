// A thread with windows or a message loop of its own.
//
//   auto* thread = new AlertThread;
//   thread->CreateThread();  // InitInstance, Run and ExitInstance there; then it deletes itself
//
// Messages that are posted to the thread go to its MessageMap.
#pragma once

#include "platform/frame/wnd.h"

class CWinThread : public CCmdTarget {
 public:
  ~CWinThread() override;
  bool CreateThread();  // returns once the thread can be posted to
  bool PostThreadMessage(UINT message, WPARAM wparam = 0, LPARAM lparam = 0) const {
    return ::PostThreadMessage(m_nThreadID, message, wparam, lparam);
  }

  virtual bool InitInstance() { return false; }  // false: the thread ends at once
  virtual int Run();                             // serves messages until WM_QUIT; returns its exit code
  virtual int ExitInstance() { return exit_code_; }
  // Called with 0, 1... while the queue is empty. Returns false when there is nothing to do until the next message.
  virtual bool OnIdle(int count);
  virtual bool PreTranslateMessage(const MSG& message);  // of every queued message, also in modal loops
  virtual bool IsIdleMessage(const MSG& message);        // whether OnIdle may have something to do after it

  bool PumpMessage();  // waits for one message and serves it; false for WM_QUIT

  DWORD m_nThreadID = 0;
  bool m_bAutoDelete = true;
  CWnd* m_pMainWnd = nullptr;  // the thread ends when it goes
  MSG m_msgCur;                // the last one that was served

 protected:
  void TakeThread();  // Attaches this object to the calling thread.
  int Live();         // Runs InitInstance, Run and ExitInstance.

 private:
  int exit_code_ = 0;
  POINT last_move_{-1, -1};
};

CWinThread* AfxGetThread();  // the calling one; null when it has no object

// Lets the objects of the message's window and of its ancestors take a queued message. Modal loops call it.
bool AfxPreTranslateMessage(const MSG& message);

// Serves the messages that wait now, so that windows react during a long operation. Returns false for WM_QUIT, which
// stays in the queue.
bool AfxServeWaitingMessages();
