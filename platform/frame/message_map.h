// What an object does with messages and commands, as a table:
//
//   const MessageMap& TrayView::Messages() {
//     static const MessageMap map{CView::Messages(), {
//         On(WM_SIZE, &TrayView::OnSize),                           // void OnSize(UINT kind, int cx, int cy)
//         On(wm::kCloseDialog, &TrayView::OnCloseRequest),          // LRESULT OnCloseRequest(WPARAM, LPARAM)
//         OnCommand(command::kMarkRead, &TrayView::OnMark),         // void OnMark()
//         OnUpdate(command::kMarkRead, &TrayView::OnUpdateMark),    // void OnUpdateMark(CCmdUI& ui)
//         OnControl(kNameField, EN_CHANGE, &TrayView::OnName),
//     }};
//     return map;
//   }
//
// A handler gets the message's parameters as its arguments, as kLayouts below lists them, or none. Any message may have
// a handler with WPARAM and LPARAM instead. One that doesn't suit its message fails the build.
#pragma once

#include <functional>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/window/window.h"

class CCmdTarget;
class CCmdUI;
struct NMHDR;

struct MessageEntry {
  enum class Kind : BYTE { kMessage, kCommand, kUpdate, kNotice };
  Kind kind = Kind::kMessage;
  UINT message = 0;              // of a control's command or notice: its code
  unsigned first = 0, last = 0;  // the commands
  std::function<LRESULT(CCmdTarget&, const MSG&)> call;
};

class MessageMap {
 public:
  explicit MessageMap(std::vector<MessageEntry> entries) : entries_(std::move(entries)) {}
  MessageMap(const MessageMap& base, std::vector<MessageEntry> entries) : base_(&base), entries_(std::move(entries)) {}
  MessageMap(const MessageMap&) = delete;
  MessageMap& operator=(const MessageMap&) = delete;

  // The nearest handler, from the object's own class to its last base; null: none.
  const MessageEntry* Find(MessageEntry::Kind kind, UINT message, unsigned command = 0) const;

 private:
  const MessageMap* base_ = nullptr;
  std::vector<MessageEntry> entries_;
};

namespace message_map {

enum Field : BYTE { kNone, kWParam, kWLow, kWHigh, kLParam, kLLow, kLHigh, kPoint, kKind };
struct Layout {
  UINT message;
  Field fields[3];
};
constexpr Layout kLayouts[] = {
    {WM_CREATE, {kLParam}},                        // CREATESTRUCT&
    {WM_NCCREATE, {kLParam}},                      // CREATESTRUCT&
    {WM_SIZE, {kWParam, kLLow, kLHigh}},           // kind, width, height
    {WM_MOVE, {kLLow, kLHigh}},                    // x, y
    {WM_WINDOWPOSCHANGING, {kLParam}},             // WINDOWPOS&
    {WM_WINDOWPOSCHANGED, {kLParam}},              // WINDOWPOS&
    {WM_SHOWWINDOW, {kWParam}},                    // shown
    {WM_ENABLE, {kWParam}},                        // enabled
    {WM_ACTIVATE, {kWLow, kLParam, kWHigh}},       // state, other window, minimized
    {WM_ACTIVATEAPP, {kWParam}},                   // active
    {WM_NCACTIVATE, {kWParam}},                    // active
    {WM_MOUSEACTIVATE, {kWParam, kLLow, kLHigh}},  // top-level window, part hit, message
    {WM_MDIACTIVATE, {kWParam, kLParam}},          // the loser, the gainer
    {WM_SETFOCUS, {kWParam}},                      // the window that had it
    {WM_KILLFOCUS, {kWParam}},                     // the window that gets it
    {WM_CAPTURECHANGED, {kLParam}},                // the window that gets it
    {WM_PARENTNOTIFY, {kWLow, kLParam}},           // message, window or point
    {WM_TIMER, {kWParam}},                         // id
    {WM_ERASEBKGND, {kWParam}},                    // HDC
    {WM_ICONERASEBKGND, {kWParam}},                // HDC
    {WM_CTLCOLOR, {kWParam, kLParam, kKind}},      // HDC, control, WM_CTLCOLOREDIT and the like: all of them
    {WM_DRAWITEM, {kWParam, kLParam}},             // control, DRAWITEMSTRUCT&
    {WM_MEASUREITEM, {kWParam, kLParam}},          // control, MEASUREITEMSTRUCT&
    {WM_SETCURSOR, {kWParam, kLLow, kLHigh}},      // window under the mouse, part hit, message
    {WM_CONTEXTMENU, {kWParam, kPoint}},           // window, point on the screen
    {WM_NCHITTEST, {kPoint}},                      // point on the screen
    {WM_NCMOUSEMOVE, {kWParam, kPoint}},           // part hit, point on the screen
    {WM_NCLBUTTONDOWN, {kWParam, kPoint}},
    {WM_NCLBUTTONUP, {kWParam, kPoint}},
    {WM_NCLBUTTONDBLCLK, {kWParam, kPoint}},
    {WM_MOUSEMOVE, {kWParam, kPoint}},  // MK_..., point in the client area
    {WM_LBUTTONDOWN, {kWParam, kPoint}},
    {WM_LBUTTONUP, {kWParam, kPoint}},
    {WM_LBUTTONDBLCLK, {kWParam, kPoint}},
    {WM_RBUTTONDOWN, {kWParam, kPoint}},
    {WM_RBUTTONUP, {kWParam, kPoint}},
    {WM_RBUTTONDBLCLK, {kWParam, kPoint}},
    {WM_KEYDOWN, {kWParam, kLLow, kLHigh}},  // key, repetitions, flags
    {WM_KEYUP, {kWParam, kLLow, kLHigh}},
    {WM_CHAR, {kWParam, kLLow, kLHigh}},
    {WM_SYSKEYDOWN, {kWParam, kLLow, kLHigh}},
    {WM_SYSKEYUP, {kWParam, kLLow, kLHigh}},
    {WM_SYSCHAR, {kWParam, kLLow, kLHigh}},
    {WM_HSCROLL, {kWLow, kWHigh, kLParam}},  // SB_..., position, scroll bar control or 0
    {WM_VSCROLL, {kWLow, kWHigh, kLParam}},
    {WM_SYSCOMMAND, {kWParam, kLParam}},           // SC_..., lParam
    {WM_INITMENU, {kWParam}},                      // HMENU
    {WM_INITMENUPOPUP, {kWParam, kLLow, kLHigh}},  // HMENU, position, system menu
    {WM_MENUSELECT, {kWLow, kWHigh, kLParam}},     // item, MF_..., HMENU
    {WM_DROPFILES, {kWParam}},
    {WM_SETTEXT, {kLParam}},           // const char*
    {WM_SETFONT, {kWParam, kLParam}},  // HFONT, redraw
    {WM_GETDLGCODE, {kLParam}},        // const MSG*, the key that is asked about, or null
    {WM_IDLEUPDATECMDUI, {kWParam}},   // items without a handler are disabled
};

consteval Layout LayoutOf(UINT message) {
  for (const Layout& layout : kLayouts)
    if (layout.message == message) return layout;
  return {message, {}};
}

template <class T>
consteval bool Takes(Field field) {
  if (std::is_same_v<T, POINT>) return field == kPoint;
  if (std::is_reference_v<T>) return field == kLParam;
  if (std::is_pointer_v<T>) return field == kWParam || field == kLParam;
  return std::is_integral_v<T> && field != kNone && field != kPoint;
}

template <class... Args>
constexpr bool kRaw = std::is_same_v<std::tuple<Args...>, std::tuple<WPARAM, LPARAM>>;

// A message's number together with where its handler's arguments stand.
template <class... Args>
struct Number {
  consteval Number(UINT message) : layout(LayoutOf(message)) {  // NOLINT: the implicit conversion is intended
    if (kRaw<Args...>) {
      layout.fields[0] = kWParam;
      layout.fields[1] = kLParam;
      return;
    }
    const size_t count = sizeof...(Args);
    size_t i = 0;
    if (count && !(Takes<Args>(layout.fields[i++]) && ...)) throw "the handler's arguments don't suit the message";
    if (count && count < 3 && layout.fields[count] != kNone) throw "the handler lacks an argument of the message";
  }
  Layout layout;
};

template <class T>
T Read(Field field, const MSG& message) {
  if constexpr (std::is_same_v<T, POINT>) {
    return {short(LOWORD(message.lParam)), short(HIWORD(message.lParam))};
  } else if constexpr (std::is_reference_v<T>) {
    return *reinterpret_cast<std::remove_reference_t<T>*>(message.lParam);
  } else if constexpr (std::is_pointer_v<T>) {
    return reinterpret_cast<T>(field == kWParam ? LPARAM(message.wParam) : message.lParam);
  } else {
    const bool is_signed = std::is_same_v<T, int>;
    auto word = [&](WORD value) { return is_signed ? T(short(value)) : T(value); };
    switch (field) {
      case kWParam:
        return T(message.wParam);
      case kWLow:
        return word(LOWORD(message.wParam));
      case kWHigh:
        return word(HIWORD(message.wParam));
      case kLLow:
        return word(LOWORD(message.lParam));
      case kLHigh:
        return word(HIWORD(message.lParam));
      case kKind:
        return T(message.message);
      default:
        return T(message.lParam);
    }
  }
}

template <class T, class R, class... Args, size_t... I>
auto Caller(Layout layout, R (T::*handler)(Args...), std::index_sequence<I...>) {
  return [=](CCmdTarget& target, const MSG& message) -> LRESULT {
    T& object = static_cast<T&>(target);
    if constexpr (std::is_void_v<R>) {
      (object.*handler)(Read<Args>(layout.fields[I], message)...);
      return 0;
    } else {
      return (LRESULT)(object.*handler)(Read<Args>(layout.fields[I], message)...);
    }
  };
}

}  // namespace message_map

template <class T, class R, class... Args>
MessageEntry On(std::type_identity_t<message_map::Number<Args...>> message, R (T::*handler)(Args...)) {
  return {MessageEntry::Kind::kMessage, message.layout.message, 0, 0,
          message_map::Caller(message.layout, handler, std::index_sequence_for<Args...>{})};
}

// For a number that RegisterWindowMessage gave.
template <class T, class R>
MessageEntry OnRegistered(UINT message, R (T::*handler)(WPARAM, LPARAM)) {
  using namespace message_map;
  return {MessageEntry::Kind::kMessage, message, 0, 0,
          Caller({message, {kWParam, kLParam}}, handler, std::make_index_sequence<2>{})};
}

// A control's notification by WM_COMMAND. A handler may take the id, and return false to pass it on.
template <class T, class R, class... Args>
MessageEntry OnControlRange(unsigned first, unsigned last, UINT code, R (T::*handler)(Args...)) {
  static_assert(sizeof...(Args) == 0 || std::is_same_v<std::tuple<Args...>, std::tuple<UINT>>);
  auto call = message_map::Caller({0, {message_map::kWParam}}, handler, std::index_sequence_for<Args...>{});
  if constexpr (std::is_same_v<R, bool>) return {MessageEntry::Kind::kCommand, code, first, last, call};
  return {MessageEntry::Kind::kCommand, code, first, last, [call](CCmdTarget& target, const MSG& message) -> LRESULT {
            call(target, message);
            return true;
          }};
}
template <class T, class R, class... Args>
MessageEntry OnControl(unsigned id, UINT code, R (T::*handler)(Args...)) {
  return OnControlRange(id, id, code, handler);
}

// A command of a menu, a key or a button.
template <class T, class R, class... Args>
MessageEntry OnCommandRange(unsigned first, unsigned last, R (T::*handler)(Args...)) {
  return OnControlRange(first, last, 0, handler);
}
template <class T, class R, class... Args>
MessageEntry OnCommand(unsigned id, R (T::*handler)(Args...)) {
  return OnControlRange(id, id, 0, handler);
}

// Whether a command can be given now, and how its item looks.
template <class T>
MessageEntry OnUpdateRange(unsigned first, unsigned last, void (T::*handler)(CCmdUI&)) {
  return {MessageEntry::Kind::kUpdate, 0, first, last,
          message_map::Caller({0, {message_map::kLParam}}, handler, std::make_index_sequence<1>{})};
}
template <class T>
MessageEntry OnUpdate(unsigned id, void (T::*handler)(CCmdUI&)) {
  return OnUpdateRange(id, id, handler);
}
