// An object that stands in for a window: the window's messages go to it, by its MessageMap.
//
//   class Clock : public CWnd {
//     const MessageMap& Messages() override;
//     void OnPaint();
//   };
//   clock.Create({.name = "Clock", .style = WS_CHILD | WS_VISIBLE, .cx = 80, .cy = 20, .parent = window});
//
// A handler that doesn't do everything itself calls its base class's handler of the same name. Objects that were made
// with new for their window delete themselves in PostNcDestroy.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/controls/controls.h"
#include "platform/frame/cmd_target.h"

class CDataExchange;
class CFrameWnd;

// A window class with these properties, made when it is first asked for; its name.
std::string AfxRegisterWndClass(DWORD style, HCURSOR cursor = LoadCursor(IDC_ARROW), HBRUSH background = nullptr,
                                HICON icon = nullptr);

class CWnd : public CCmdTarget {
 public:
  CWnd() = default;
  ~CWnd() override;
  CWnd(const CWnd&) = delete;
  CWnd& operator=(const CWnd&) = delete;

  HWND m_hWnd = 0;
  operator HWND() const { return m_hWnd; }

  // The object that stands in for the window; null if none of that class does.
  static CWnd* FromHandle(HWND window);
  template <class T>
  static T* FromHandle(HWND window) {
    return dynamic_cast<T*>(FromHandle(window));
  }

  // ---- Making and ending

  // Without a class name it gets a plain one.
  virtual bool Create(CREATESTRUCT window);
  virtual bool PreCreateWindow(CREATESTRUCT& window);
  virtual bool DestroyWindow();
  virtual void PostNcDestroy() {}  // the window is gone, the object may go too
  // Take over a window that exists, and give it back. Its own procedure does what the object leaves.
  bool SubclassWindow(HWND window);
  bool SubclassDlgItem(unsigned id, HWND parent) { return SubclassWindow(::GetDlgItem(parent, id)); }
  bool Attach(HWND window) { return SubclassWindow(window); }
  HWND Detach();

  // ---- Messages

  virtual LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam);
  virtual LRESULT DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam);
  virtual bool OnWmCommand(WPARAM wparam, LPARAM lparam);  // Returns whether it was handled.
  virtual bool OnWmNotify(WPARAM wparam, LPARAM lparam, LRESULT* result);
  // Sees a queued message first. Returns true to consume it.
  virtual bool PreTranslateMessage(const MSG&) { return false; }
  // Lets a control handle the messages that it sends its parent (colours, drawing, notifications) before the parent
  // does.
  virtual bool OnChildNotify(UINT, WPARAM, LPARAM, LRESULT*) { return false; }
  bool SendChildNotifyLastMsg(LRESULT* result = nullptr);  // gives this object the message that is being handled
  LRESULT Default();                                       // Runs the default handling of that message.
  static const MSG& GetCurrentMessage();

  // From the top of the z-order. `objects_only`: to windows with an object.
  static void SendMessageToDescendants(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0,
                                       bool deep = true, bool objects_only = false);
  void SendMessageToDescendants(UINT message, WPARAM wparam = 0, LPARAM lparam = 0, bool deep = true) {
    SendMessageToDescendants(m_hWnd, message, wparam, lparam, deep);
  }

  // ---- Dialog data

  // Copies the controls' values to the members, or back.
  void UpdateData(bool save = true);
  virtual void DoDataExchange(CDataExchange*) {}
  void UpdateDialogControls(CCmdTarget& target, bool disable);  // buttons ask for their commands' state

  // ---- The tree

  CFrameWnd* GetParentFrame() const;
  CFrameWnd* GetTopLevelFrame() const;
  // The window that a dialog belongs to: the owner's top-level window, or the program's active one.
  static HWND GetSafeOwner(HWND owner = 0);
  void CenterWindow(HWND around = 0);

  // ---- The calls of window.h for this window

  bool ShowWindow(int command) { return ::ShowWindow(m_hWnd, command); }
  bool SetWindowPos(HWND after, int x, int y, int width, int height, UINT flags) {
    return ::SetWindowPos(m_hWnd, after, x, y, width, height, flags);
  }
  bool MoveWindow(const RECT& place, bool repaint = true) { return ::MoveWindow(m_hWnd, place, repaint); }
  bool GetWindowPlacement(WINDOWPLACEMENT* placement) const { return ::GetWindowPlacement(m_hWnd, placement); }
  bool SetWindowPlacement(const WINDOWPLACEMENT& placement) { return ::SetWindowPlacement(m_hWnd, placement); }
  RECT GetWindowRect() const { return ::GetWindowRect(m_hWnd); }
  RECT GetClientRect() const { return ::GetClientRect(m_hWnd); }
  POINT ClientToScreen(POINT point) const { return ::ClientToScreen(m_hWnd, point); }
  POINT ScreenToClient(POINT point) const { return ::ScreenToClient(m_hWnd, point); }
  bool EnableWindow(bool on = true) { return ::EnableWindow(m_hWnd, on); }
  bool IsWindowEnabled() const { return ::IsWindowEnabled(m_hWnd); }
  bool IsWindowVisible() const { return ::IsWindowVisible(m_hWnd); }
  bool IsIconic() const { return ::IsIconic(m_hWnd); }
  bool IsZoomed() const { return ::IsZoomed(m_hWnd); }
  DWORD GetStyle() const { return GetWindowStyle(m_hWnd); }
  DWORD GetExStyle() const { return GetWindowExStyle(m_hWnd); }
  // `position` is for SetWindowPos, so that the window shows its new style; 0: later.
  bool ModifyStyle(DWORD remove, DWORD add, UINT position = 0);
  std::string GetWindowText() const { return ::GetWindowText(m_hWnd); }
  void SetWindowText(std::string_view text) { ::SetWindowText(m_hWnd, text); }
  LRESULT SendMessage(UINT message, WPARAM wparam = 0, LPARAM lparam = 0) const {
    return ::SendMessage(m_hWnd, message, wparam, lparam);
  }
  bool PostMessage(UINT message, WPARAM wparam = 0, LPARAM lparam = 0) const {
    return ::PostMessage(m_hWnd, message, wparam, lparam);
  }
  HWND GetParent() const { return ::GetParent(m_hWnd); }
  HWND GetWindow(int which) const { return ::GetWindow(m_hWnd, which); }
  HWND GetTopWindow() const { return ::GetTopWindow(m_hWnd); }
  HWND GetDlgItem(unsigned id) const { return ::GetDlgItem(m_hWnd, id); }
  unsigned GetDlgCtrlID() const { return ::GetDlgCtrlID(m_hWnd); }
  HWND SetFocus() { return ::SetFocus(m_hWnd); }
  HWND SetCapture() { return ::SetCapture(m_hWnd); }
  void Invalidate(bool erase = true) { ::InvalidateRect(m_hWnd, nullptr, erase); }
  void InvalidateRect(const RECT* area, bool erase = true) { ::InvalidateRect(m_hWnd, area, erase); }
  void UpdateWindow() { ::UpdateWindow(m_hWnd); }
  void SetRedraw(bool on) { SendMessage(WM_SETREDRAW, on); }
  HFONT GetFont() const { return reinterpret_cast<HFONT>(SendMessage(WM_GETFONT)); }
  void SetFont(HFONT font, bool redraw = true) { SendMessage(WM_SETFONT, WPARAM(font), redraw); }
  void SetTimer(unsigned id, unsigned milliseconds) { ::SetTimer(m_hWnd, id, milliseconds); }
  bool KillTimer(unsigned id) { return ::KillTimer(m_hWnd, id); }

  // ---- Default handlers for derived classes to call

  int OnCreate(CREATESTRUCT&) { return int(Default()); }
  void OnDestroy() { Default(); }
  void OnNcDestroy();  // the object lets go of the window, then PostNcDestroy
  void OnClose() { Default(); }
  void OnSize(UINT, int, int) { Default(); }
  void OnMove(int, int) { Default(); }
  void OnWindowPosChanging(WINDOWPOS&) { Default(); }
  void OnWindowPosChanged(WINDOWPOS&) { Default(); }
  void OnEnable(bool) { Default(); }
  void OnActivate(UINT, HWND, bool) { Default(); }
  int OnMouseActivate(HWND, UINT, UINT) { return int(Default()); }
  void OnParentNotify(UINT, LPARAM) { Default(); }
  void OnSetFocus(HWND) { Default(); }
  void OnKillFocus(HWND) { Default(); }
  void OnPaint() { Default(); }
  bool OnEraseBkgnd(HDC) { return Default(); }
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind);
  void OnDrawItem(UINT control, DRAWITEMSTRUCT& item);
  bool OnSetCursor(HWND, UINT, UINT) { return Default(); }
  void OnContextMenu(HWND, POINT) { Default(); }
  int OnNcHitTest(POINT) { return int(Default()); }
  void OnNcLButtonDown(UINT, POINT) { Default(); }
  void OnMouseMove(UINT, POINT) { Default(); }
  void OnLButtonDown(UINT, POINT) { Default(); }
  void OnLButtonUp(UINT, POINT) { Default(); }
  void OnLButtonDblClk(UINT, POINT) { Default(); }
  void OnRButtonDown(UINT, POINT) { Default(); }
  void OnRButtonUp(UINT, POINT) { Default(); }
  void OnKeyDown(UINT, UINT, UINT) { Default(); }
  void OnKeyUp(UINT, UINT, UINT) { Default(); }
  void OnChar(UINT, UINT, UINT) { Default(); }
  void OnHScroll(UINT, UINT, HWND) { Default(); }
  void OnVScroll(UINT, UINT, HWND) { Default(); }
  void OnTimer(UINT) { Default(); }
  void OnSysCommand(UINT, LPARAM) { Default(); }
  void OnInitMenuPopup(HMENU, UINT, bool) { Default(); }
  void OnMenuSelect(UINT, UINT, HMENU) { Default(); }

 protected:
  // Calls `make` and attaches this object to the new window from its first message on. If no window is made,
  // PostNcDestroy is called, so the object may have been deleted when this returns false.
  bool MakeWindow(const std::function<HWND()>& make);

 private:
  struct Binding;
  static LRESULT Dispatch(const std::shared_ptr<Binding>& binding, UINT message, WPARAM wparam, LPARAM lparam);
  bool TellControl(HWND control, LRESULT* result);

  std::shared_ptr<Binding> binding_;
};

// Device contexts that are released at the end of their scope.
class CPaintDC {
 public:
  explicit CPaintDC(HWND window) : m_hWnd(window), m_hDC(BeginPaint(window, &m_ps)) {}
  ~CPaintDC() { EndPaint(m_hWnd, m_ps); }
  CPaintDC(const CPaintDC&) = delete;
  CPaintDC& operator=(const CPaintDC&) = delete;
  operator HDC() const { return m_hDC; }

  PAINTSTRUCT m_ps;

 private:
  HWND m_hWnd;
  HDC m_hDC;
};

class CClientDC {
 public:
  explicit CClientDC(HWND window) : CClientDC(window, GetDC(window)) {}
  ~CClientDC() { ReleaseDC(m_hWnd, m_hDC); }
  CClientDC(const CClientDC&) = delete;
  CClientDC& operator=(const CClientDC&) = delete;
  operator HDC() const { return m_hDC; }

 protected:
  CClientDC(HWND window, HDC dc) : m_hWnd(window), m_hDC(dc) {}

 private:
  HWND m_hWnd;
  HDC m_hDC;
};
struct CWindowDC : CClientDC {
  explicit CWindowDC(HWND window) : CClientDC(window, GetWindowDC(window)) {}
};
