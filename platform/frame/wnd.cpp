#include "platform/frame/wnd.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "platform/dialogs/dialog.h"
#include "platform/frame/data_exchange.h"
#include "platform/frame/win_app.h"

// What a window calls instead of its own procedure. It outlives the object: a window that was given back goes on with
// its own procedure.
struct CWnd::Binding {
  HWND window = 0;
  CWnd* object = nullptr;
  WNDPROC former;
};

namespace {

struct Bound {
  std::mutex mutex;
  std::map<HWND, std::weak_ptr<void>> by_window;  // CWnd::Binding
};
Bound& AllBound() {
  static auto& bound = *new Bound;  // Never freed: threads may use it during exit.
  return bound;
}

std::shared_ptr<void> FindBound(HWND window) {
  Bound& all = AllBound();
  std::lock_guard lock(all.mutex);
  auto found = all.by_window.find(window);
  return found == all.by_window.end() ? nullptr : found->second.lock();
}

void ForgetBound(HWND window) {
  Bound& all = AllBound();
  std::lock_guard lock(all.mutex);
  all.by_window.erase(window);
}

thread_local const MSG* current_message = nullptr;

}  // namespace

std::string AfxRegisterWndClass(DWORD style, HCURSOR cursor, HBRUSH background, HICON icon) {
  std::string name = "AfxWnd:" + std::to_string(style);
  for (const void* part :
       {static_cast<const void*>(cursor), static_cast<const void*>(background), static_cast<const void*>(icon)})
    name += ':' + std::to_string(std::uintptr_t(part));
  RegisterClass({.name = name, .style = style, .icon = icon, .cursor = cursor, .background = background});
  return name;
}

CWnd::~CWnd() {
  if (m_hWnd) DestroyWindow();
  if (binding_) binding_->object = nullptr;
}

CWnd* CWnd::FromHandle(HWND window) {
  auto binding = std::static_pointer_cast<Binding>(FindBound(window));
  return binding ? binding->object : nullptr;
}

// ---- Making and ending

bool CWnd::PreCreateWindow(CREATESTRUCT& window) {
  if (window.class_name.empty()) window.class_name = AfxRegisterWndClass(CS_DBLCLKS);
  return true;
}

bool CWnd::MakeWindow(const std::function<HWND()>& make) {
  bool attached = false;
  OnNextWindow([&](HWND window) { attached = SubclassWindow(window); });
  const HWND made = make();
  if (!attached) {
    OnNextWindow(nullptr);
    PostNcDestroy();
  }
  return made && attached;
}

bool CWnd::Create(CREATESTRUCT window) {
  if (!PreCreateWindow(window)) {
    PostNcDestroy();
    return false;
  }
  return MakeWindow([&] { return CreateWindowEx(window); });
}

bool CWnd::DestroyWindow() { return m_hWnd && ::DestroyWindow(m_hWnd); }

bool CWnd::SubclassWindow(HWND window) {
  if (m_hWnd || !IsWindow(window)) return false;
  auto binding = std::static_pointer_cast<Binding>(FindBound(window));
  if (binding && binding->object) return false;
  if (!binding) {
    binding = std::make_shared<Binding>(Binding{.window = window});
    auto procedure = [binding](HWND, UINT message, WPARAM wparam, LPARAM lparam) {
      return Dispatch(binding, message, wparam, lparam);
    };
    binding->former = SetWindowProc(window, procedure);
    Bound& all = AllBound();
    std::lock_guard lock(all.mutex);
    all.by_window[window] = binding;
  }
  binding->object = this;
  binding_ = binding;
  m_hWnd = window;
  return true;
}

HWND CWnd::Detach() {
  if (binding_) binding_->object = nullptr;
  binding_ = nullptr;
  return std::exchange(m_hWnd, 0);
}

// ---- Messages

LRESULT CWnd::Dispatch(const std::shared_ptr<Binding>& binding, UINT message, WPARAM wparam, LPARAM lparam) {
  if (!binding->object) {
    if (message == WM_NCDESTROY) ForgetBound(binding->window);
    return CallWindowProc(binding->former, binding->window, message, wparam, lparam);
  }

  const MSG handled{.hwnd = binding->window, .message = message, .wParam = wparam, .lParam = lparam};
  struct Current {
    explicit Current(const MSG* message) : outer(std::exchange(current_message, message)) {}
    ~Current() { current_message = outer; }
    const MSG* outer;
  } current(&handled);
  const std::shared_ptr<Binding> alive = binding;  // the window or the object may go meanwhile
  const LRESULT result = binding->object->WindowProc(message, wparam, lparam);
  if (message == WM_NCDESTROY && alive->object) alive->object->OnNcDestroy();  // unless a handler called it
  return result;
}

void CWnd::OnNcDestroy() {
  if (GetCurrentMessage().message != WM_NCDESTROY || !binding_) return;
  const std::shared_ptr<Binding> binding = binding_;
  CallWindowProc(binding->former, binding->window, WM_NCDESTROY, 0, 0);
  ForgetBound(binding->window);
  Detach();
  if (CWinThread* thread = AfxGetThread(); thread && thread->m_pMainWnd == this) {
    thread->m_pMainWnd = nullptr;
    PostQuitMessage(0);
  }
  PostNcDestroy();
}

const MSG& CWnd::GetCurrentMessage() {
  static const MSG none;
  return current_message ? *current_message : none;
}

LRESULT CWnd::Default() {
  const MSG& message = GetCurrentMessage();
  return DefWindowProc(message.message, message.wParam, message.lParam);
}

LRESULT CWnd::DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (!binding_) return 0;
  const std::shared_ptr<Binding> binding = binding_;
  return CallWindowProc(binding->former, binding->window, message, wparam, lparam);
}

LRESULT CWnd::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  LRESULT result = 0;
  if (message == WM_NCDESTROY && !Messages().Find(MessageEntry::Kind::kMessage, message)) return 0;  // see Dispatch
  if (message == WM_SETCURSOR && AfxGetApp() && AfxGetApp() == AfxGetThread() && AfxGetApp()->IsWaiting()) {
    AfxGetApp()->DoWaitCursor(0);  // over every window of the thread that is busy
    return true;
  }
  if (message == WM_COMMAND && OnWmCommand(wparam, lparam)) return true;
  if (message == WM_NOTIFY && OnWmNotify(wparam, lparam, &result)) return result;

  const bool color = message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC;
  const MessageEntry* entry = Messages().Find(MessageEntry::Kind::kMessage, message);
  if (!entry && color) entry = Messages().Find(MessageEntry::Kind::kMessage, WM_CTLCOLOR);
  if (entry) return entry->call(*this, {.hwnd = m_hWnd, .message = message, .wParam = wparam, .lParam = lparam});

  // F1 that no window has answered is the program's help command.
  if (message == WM_HELP && !(GetStyle() & WS_CHILD) && AfxGetThread())
    return AfxGetThread()->OnCmdMsg({.id = ID_HELP});
  if (color && TellControl(HWND(lparam), &result)) return result;
  if (message == WM_DRAWITEM && TellControl(reinterpret_cast<DRAWITEMSTRUCT*>(lparam)->hwndItem, &result)) return true;
  if (message == WM_MEASUREITEM && TellControl(GetDlgItem(unsigned(wparam)), &result)) return true;
  return DefWindowProc(message, wparam, lparam);
}

bool CWnd::TellControl(HWND control, LRESULT* result) {
  CWnd* object = FromHandle(control);
  return object && object != this && object->SendChildNotifyLastMsg(result);
}

bool CWnd::SendChildNotifyLastMsg(LRESULT* result) {
  const MSG& message = GetCurrentMessage();
  LRESULT unused = 0;
  return OnChildNotify(message.message, message.wParam, message.lParam, result ? result : &unused);
}

HBRUSH CWnd::OnCtlColor(HDC, HWND control, UINT) {
  LRESULT result = 0;
  if (!TellControl(control, &result)) result = Default();
  return reinterpret_cast<HBRUSH>(result);
}

void CWnd::OnDrawItem(UINT, DRAWITEMSTRUCT& item) {
  if (!TellControl(item.hwndItem, nullptr)) Default();
}

bool CWnd::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  const unsigned id = LOWORD(wparam);
  const HWND control = HWND(lparam);
  if (control) return TellControl(control, nullptr) || OnCmdMsg({.id = id, .code = HIWORD(wparam)});

  // Keys can give a command whose menu item would be greyed.
  struct Test : CCmdUI {
    void Enable(bool on) override { enabled = on, enable_changed_ = true; }
    void SetCheck(int) override {}
    void SetText(std::string_view) override {}
    bool enabled = true;
  } test;
  test.m_nID = id;
  OnCmdMsg({.id = id, .update = &test});
  return !test.enabled || OnCmdMsg({.id = id});
}

bool CWnd::OnWmNotify(WPARAM, LPARAM lparam, LRESULT* result) {
  NMHDR* notice = reinterpret_cast<NMHDR*>(lparam);
  return TellControl(notice->hwndFrom, result) ||
         OnCmdMsg({.id = notice->idFrom, .code = UINT(notice->code), .notice = notice, .result = result});
}

void CWnd::SendMessageToDescendants(HWND window, UINT message, WPARAM wparam, LPARAM lparam, bool deep,
                                    bool objects_only) {
  for (HWND child = ::GetTopWindow(window); child;) {
    const HWND next = ::GetWindow(child, GW_HWNDNEXT);  // the child may go
    if (!objects_only || FromHandle(child)) ::SendMessage(child, message, wparam, lparam);
    if (deep && ::GetTopWindow(child)) SendMessageToDescendants(child, message, wparam, lparam, deep, objects_only);
    child = next;
  }
}

// ---- Dialog data

void CWnd::UpdateData(bool save) {
  CDataExchange exchange(*this, save);
  DoDataExchange(&exchange);
}

void CWnd::UpdateDialogControls(CCmdTarget& target, bool disable) {
  CCmdUI ui;
  for (HWND child = GetTopWindow(); child; child = ::GetWindow(child, GW_HWNDNEXT)) {
    ui.m_hWnd = child;
    ui.m_nID = LOWORD(::GetDlgCtrlID(child));
    const LRESULT code = ::SendMessage(child, WM_GETDLGCODE);
    const DWORD kind = GetWindowStyle(child) & BS_TYPEMASK;
    // Only push buttons give commands.
    ui.DoUpdate(target, disable && code & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON) && kind <= BS_DEFPUSHBUTTON);
  }
}

// ---- The tree

HWND CWnd::GetSafeOwner(HWND owner) {
  if (!owner) {
    CWinThread* thread = AfxGetThread();
    owner = thread && thread->m_pMainWnd ? thread->m_pMainWnd->m_hWnd : 0;
  }
  owner = owner ? GetTopLevelWindow(owner) : GetActiveWindow();
  return owner ? GetLastActivePopup(owner) : 0;
}

void CWnd::CenterWindow(HWND around) {
  const bool child = GetStyle() & WS_CHILD;
  if (!around) around = GetParent();
  const RECT work = child ? ::GetClientRect(GetParent()) : MonitorFromWindow(around).work;
  RECT outer = work;
  if (!child && around && ::IsWindowVisible(around) && !::IsIconic(around)) outer = ::GetWindowRect(around);
  const RECT own = GetWindowRect();
  const int width = Width(own), height = Height(own);
  const int x = std::max(std::min((outer.left + outer.right - width) / 2, work.right - width), work.left);
  const int y = std::max(std::min((outer.top + outer.bottom - height) / 2, work.bottom - height), work.top);
  SetWindowPos(0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

bool CWnd::ModifyStyle(DWORD remove, DWORD add, UINT position) {
  const DWORD before = GetStyle(), after = (before & ~remove) | add;
  if (before == after) return false;
  SetWindowStyle(m_hWnd, after);
  if (position) SetWindowPos(0, 0, 0, 0, 0, position | SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  return true;
}
