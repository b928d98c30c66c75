/*
 * Turns each short form of alert into an AlertBoxSettings for RunAlert, which chooses the thread
 * that shows the box. The main thread runs the dialog itself; another thread, or a blocking
 * request, posts a Waiting from its own stack to the alert thread and sleeps until the answer
 * stands in it. An AlertAnswerer, once set, replaces both ways. In the shared ThreadState,
 * `showing` is locked before `mutex` and admits one caller at a time to the alert thread.
 * StartAlertThread makes its caller the main thread; after StopAlertThread the other threads get
 * IDCANCEL without a box.
 */
#include "uikit/dialogs/alerts.h"

#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <utility>

#include "core/app/window_messages.h"
#include "platform/frame/win_thread.h"
#include "platform/window/pictures.h"
#include "uikit/dialogs/alert_dialog.h"
#include "uikit/dialogs/modal_notice.h"
#include "uikit/dialogs/strings.h"

namespace uikit {
namespace {

constexpr unsigned kGeneralHelp = 50;

std::atomic<HWND> default_owner;
std::atomic<DWORD> reading_time = 300;  // Nobody has read a question sooner.

// The order counts, since the style's default button is an index into this list: MB_YESNOCANCEL
// with MB_DEFBUTTON2 marks IDNO. An unlisted type gets a lone OK.
std::vector<unsigned> UsualButtons(UINT style) {
  switch (style & MB_TYPEMASK) {
    case MB_OK:
      return {IDOK};
    case MB_OKCANCEL:
      return {IDOK, IDCANCEL};
    case MB_ABORTRETRYIGNORE:
      return {IDABORT, IDRETRY, IDIGNORE};
    case MB_YESNOCANCEL:
      return {IDYES, IDNO, IDCANCEL};
    case MB_YESNO:
      return {IDYES, IDNO};
    case MB_RETRYCANCEL:
      return {IDRETRY, IDCANCEL};
  }
  return {IDOK};
}

int ShowAlert(const AlertRequest& request, const AlertBoxSettings& settings, HWND owner) {
  AlertDialog::Contents contents;
  contents.title = LoadString(text::kProgramName);
  if (!settings.title.empty()) contents.title += " : " + settings.title;
  contents.text = request.GetText();
  // The icon bits go up in steps of 0x10, the value of MB_ICONSTOP. MB_ICONEXCLAMATION is 0x30,
  // which gives 3 and so kStopIcon + 2; this needs the four pictures in the order of the styles.
  // Without an icon the result is 0 and contents.icon keeps its initial value.
  if (const UINT icon = (settings.style & MB_ICONMASK) / MB_ICONSTOP; icon >= 1 && icon <= 4)
    contents.icon = picture::kStopIcon + icon - 1;
  // The size before each push numbers the buttons 410, 411 and 412, as AlertAnswer promises.
  for (const std::string& caption : settings.captions)
    contents.buttons.push_back({kAlertFirst + unsigned(contents.buttons.size()), caption});
  if (contents.buttons.empty())
    for (unsigned id : UsualButtons(settings.style))
      contents.buttons.push_back({id, LoadString(AlertButtonCaptionId(id))});
  // MB_DEFBUTTON3 is 0x200 and MB_DEFBUTTON2 0x100, which gives index 2. In a box of two buttons
  // that is past the end, so the first becomes the default.
  contents.default_button = int((settings.style & MB_DEFMASK) / MB_DEFBUTTON2);
  if (contents.default_button >= int(contents.buttons.size())) contents.default_button = 0;
  contents.add_cancel = settings.add_cancel;
  contents.help = settings.help ? settings.help : request.first_text_id() ? request.first_text_id() : kGeneralHelp;
  contents.help_window = default_owner;
  // Whoever waits for the files that are being changed waits for this answer, and that includes other programs.
  contents.topmost = settings.blocking;

  const ModalNotice notice;
  const std::intptr_t answer = AlertDialog(contents, owner).DoModal();
  // Whatever isn't above 0 counts as Cancel. A 0 must not get out, because AskAlertThread takes it
  // for an answer still to come.
  return answer > 0 ? int(answer) : IDCANCEL;
}

// ---- The alert thread

// An alert whose caller waits on another thread.
struct Waiting {
  // References are enough: the caller stays in AskAlertThread, and its arguments alive, until the
  // answer is there or the thread has ended.
  const AlertRequest& request;
  const AlertBoxSettings& settings;
  int answer = 0;  // 0: none yet
};

class AlertBox : public CWinThread {
 public:
  const MessageMap& Messages() override {
    static const MessageMap map{CWinThread::Messages(), {On(wm::kRunAlert, &AlertBox::OnRunRequest)}};
    return map;
  }
  bool InitInstance() override { return true; }
  int ExitInstance() override;

 private:
  LRESULT OnRunRequest(WPARAM, LPARAM);
};

// `mutex` guards the rest; `changed` tells of answers and of the thread's end.
struct ThreadState {
  AlertAnswerer answerer;
  std::mutex mutex;
  std::condition_variable changed;
  AlertBox* thread = nullptr;  // until it ends
  // Both keep their values after the thread's end, so RunAlert still knows the main thread. They
  // are 0 until StartAlertThread.
  DWORD thread_id = 0, main_thread = 0;

  // Whoever waits for an answer from the alert thread holds it.
  std::timed_mutex showing;
};
ThreadState& State() {
  static auto& state = *new ThreadState;  // Never freed: threads may use it during exit.
  return state;
}

int AlertBox::ExitInstance() {
  ThreadState& state = State();
  std::unique_lock lock(state.mutex);
  // The mutex stays locked from here until the thread is gone, as the next call takes over the
  // lock. Nothing that runs later on this thread may lock it again.
  state.thread = nullptr;
  // The program may end as soon as it hears of this, so the thread's own clean-up comes first.
  std::notify_all_at_thread_exit(state.changed, std::move(lock));
  return CWinThread::ExitInstance();
}

LRESULT AlertBox::OnRunRequest(WPARAM, LPARAM parameter) {
  auto& waiting = *reinterpret_cast<Waiting*>(parameter);
  // The mutex is not held here, since the box stays up as long as the user likes and RunAlert and
  // StopAlertThread need it meanwhile.
  const int answer = ShowAlert(waiting.request, waiting.settings, 0);
  ThreadState& state = State();
  std::lock_guard lock(state.mutex);
  // The last use of `waiting`. Once the mutex is free, the caller may return and take it off its
  // stack.
  waiting.answer = answer;
  state.changed.notify_all();
  return 0;
}

// Also serves messages sent by other threads. Keys and clicks stay queued.
void PaintWindows() {
  // PM_REMOVE doesn't take a WM_PAINT out of the queue. The loop ends because the windows validate
  // themselves when they paint.
  for (MSG paint; PeekMessage(&paint, 0, WM_PAINT, WM_PAINT, PM_REMOVE);) {
    if (paint.message == WM_QUIT) return PostQuitMessage(int(paint.wParam));  // WM_QUIT passes every filter.
    DispatchMessage(paint);
  }
}

// The caller holds `showing`. The box gets no owner, whatever settings.owner says.
int AskAlertThread(const AlertRequest& request, const AlertBoxSettings& settings) {
  ThreadState& state = State();
  Waiting waiting{request, settings};
  std::unique_lock lock(state.mutex);
  // The mutex is held from this check until the wait releases it, so the thread can neither end
  // nor deliver an answer in between.
  if (state.thread) {
    PostThreadMessage(state.thread_id, wm::kRunAlert, 0, reinterpret_cast<LPARAM>(&waiting));
    state.changed.wait(lock, [&] { return waiting.answer || !state.thread; });
  }
  // An answer counts even if the thread has ended since. Without one there was no thread, or it
  // ended first, and the text goes to standard error instead.
  if (waiting.answer) return waiting.answer;
  std::fprintf(stderr, "%s: %s\n", settings.title.c_str(), request.PlainText().c_str());
  return IDCANCEL;
}

}  // namespace

void StartAlertThread() {
  ThreadState& state = State();
  auto* thread = new AlertBox;  // deletes itself
  thread->CreateThread();
  // Locked only after CreateThread, which sets m_nThreadID. Until `thread` is set, AskAlertThread
  // answers with Cancel.
  std::lock_guard lock(state.mutex);
  state.main_thread = GetCurrentThreadId();
  state.thread_id = thread->m_nThreadID;
  state.thread = thread;
}

// Does nothing when no thread runs. The wait ends only when the thread is really gone, because
// ExitInstance keeps the mutex until then. The alert thread must not call this, as it would wait
// for its own end.
void StopAlertThread() {
  ThreadState& state = State();
  std::unique_lock lock(state.mutex);
  if (!state.thread) return;
  PostThreadMessage(state.thread_id, WM_QUIT);
  state.changed.wait(lock, [&] { return !state.thread; });
}

void SetAlertAnswerer(AlertAnswerer answerer) {
  std::lock_guard lock(State().mutex);
  State().answerer = std::move(answerer);
}

int RunAlert(const AlertRequest& request, const AlertBoxSettings& settings) {
  ThreadState& state = State();
  DWORD main_thread, alert_thread;
  AlertAnswerer answerer;
  {
    // Copied, so that the answerer runs without the mutex and may itself raise alerts or set
    // another answerer.
    std::lock_guard lock(state.mutex);
    answerer = state.answerer;
    main_thread = state.main_thread;
    alert_thread = state.thread_id;
  }
  if (answerer) return answerer(request, settings);
  const DWORD self = GetCurrentThreadId();
  // The thread that waits for this answer holds the lock already.
  if (alert_thread && self == alert_thread) return ShowAlert(request, settings, 0);

  // Without a main thread, before StartAlertThread, each thread counts as the main one. A blocking
  // request of the main thread has `here` true but may_paint false, and so goes to the alert
  // thread.
  const bool here = !main_thread || self == main_thread, may_paint = here && !settings.blocking;
  std::unique_lock lock(state.showing, std::defer_lock);
  // While another thread's alert is up, the main thread looks for the lock for 20 ms at a time and
  // paints in between. Other threads have no windows to look after here and simply sleep.
  if (may_paint)
    while (!lock.try_lock_for(std::chrono::milliseconds(20))) PaintWindows();
  else
    lock.lock();
  if (may_paint) {
    // Another thread that asks meanwhile may hold files that this thread's windows read, so it must not have to wait.
    lock.unlock();
    return ShowAlert(request, settings, settings.owner ? settings.owner : default_owner.load());
  }
  // `showing` stays locked until this returns, which is what keeps the alert thread's boxes one at
  // a time.
  return AskAlertThread(request, settings);
}

DWORD GetAlertReadingTime() { return reading_time; }
void SetAlertReadingTime(DWORD milliseconds) { reading_time = milliseconds; }

void SetDefaultAlertOwner(HWND main_frame) { default_owner = main_frame; }
HWND GetDefaultAlertOwner() { return default_owner; }

unsigned AlertButtonCaptionId(unsigned id) {
  // The captions must be numbered in the order of the ids from IDOK, 1, to IDNO, 7: IDYES is 6 and
  // gives kAlertOk + 5.
  if (id >= IDOK && id <= IDNO) return text::kAlertOk + (id - IDOK);
  return id == ID_HELP ? text::kAlertHelp : id;
}

// ---- The short forms

namespace {

// A title by number also gives the help page.
AlertBoxSettings ById(HWND owner, UINT style, unsigned title_id, unsigned help) {
  return {.owner = owner, .style = style, .title = LoadString(title_id), .help = help ? help : title_id};
}

AlertBoxSettings ByText(HWND owner, UINT style, std::string_view title, unsigned help) {
  return {.owner = owner, .style = style, .title = std::string(title), .help = help};
}

// Captions by number. {27780, IDNO, 0} makes two buttons, which return 410 and 411; IDNO lends
// only its caption.
int Choose(const AlertRequest& request, AlertBoxSettings settings, bool add_cancel,
           std::initializer_list<unsigned> captions) {
  settings.add_cancel = add_cancel;
  for (unsigned caption : captions) {
    // A first caption of 0 is still added, so the list isn't empty and ShowAlert doesn't turn to
    // the style's buttons.
    if (!caption && !settings.captions.empty()) continue;
    settings.captions.push_back(LoadString(AlertButtonCaptionId(caption)));
    // Without a help page or a numbered text, the first caption that isn't a usual one gives the
    // page.
    if (!settings.help && !request.first_text_id() && caption > IDNO) settings.help = caption;
  }
  return RunAlert(request, settings);
}

int ChooseText(const AlertRequest& request, AlertBoxSettings settings, bool add_cancel,
               std::initializer_list<std::string> captions) {
  settings.add_cancel = add_cancel;
  // An empty list leaves the style's own buttons and their ids.
  settings.captions = captions;
  return RunAlert(request, settings);
}

}  // namespace

// MB_OK is 0, so an icon alone makes a box with one OK button.
int AlertInfoId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help) {
  return AlertBoxId(owner, MB_ICONINFORMATION, title_id, request, help);
}
int AlertStopId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help) {
  return AlertBoxId(owner, MB_ICONSTOP, title_id, request, help);
}
int AlertWarnId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help) {
  return AlertBoxId(owner, MB_ICONEXCLAMATION, title_id, request, help);
}
// IDCANCEL comes back too when the alert thread ends before the answer, so callers do best to
// compare with IDYES.
int AlertAskId(HWND owner, unsigned title_id, const AlertRequest& request, unsigned help) {
  return AlertBoxId(owner, MB_ICONQUESTION | MB_YESNO, title_id, request, help);
}
int AlertBoxId(HWND owner, UINT style, unsigned title_id, const AlertRequest& request, unsigned help) {
  return RunAlert(request, ById(owner, style, title_id, help));
}

int AlertInfo(HWND owner, std::string_view title, const AlertRequest& request, unsigned help) {
  return AlertBoxText(owner, MB_ICONINFORMATION, title, request, help);
}
int AlertWarn(HWND owner, std::string_view title, const AlertRequest& request, unsigned help) {
  return AlertBoxText(owner, MB_ICONEXCLAMATION, title, request, help);
}
int AlertAsk(HWND owner, std::string_view title, const AlertRequest& request, unsigned help) {
  return AlertBoxText(owner, MB_ICONQUESTION | MB_YESNO, title, request, help);
}
int AlertBoxText(HWND owner, UINT style, std::string_view title, const AlertRequest& request, unsigned help) {
  return RunAlert(request, ByText(owner, style, title, help));
}

int AlertChoiceId(HWND owner, UINT style, bool add_cancel, unsigned title_id, const AlertRequest& request,
                  unsigned caption1, unsigned caption2, unsigned caption3, unsigned help) {
  return Choose(request, ById(owner, style, title_id, help), add_cancel, {caption1, caption2, caption3});
}
int AlertChoice(HWND owner, UINT style, bool add_cancel, std::string_view title, const AlertRequest& request,
                unsigned caption1, unsigned caption2, unsigned caption3, unsigned help) {
  return Choose(request, ByText(owner, style, title, help), add_cancel, {caption1, caption2, caption3});
}
int AlertChoiceText(HWND owner, UINT style, bool add_cancel, std::string_view title, const AlertRequest& request,
                    std::initializer_list<std::string> captions, unsigned help) {
  return ChooseText(request, ByText(owner, style, title, help), add_cancel, captions);
}

}  // namespace uikit
