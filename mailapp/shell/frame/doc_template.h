// Which frame and view show a document. The kind of window brings the menu bar, the keys, the buttons and the icon.
//
//   GetApp().OpenFrame(new DocRMail(...), DocTemplate::Of<FrameRMail, EView>(kMailReaderWindow));
#pragma once

#include <functional>

#include "mailapp/shell/frame/window_kind.h"

class CView;

namespace mailapp {

class FrameKid;

struct DocTemplate {
  WindowKind kind;
  std::function<FrameKid*()> make_frame;  // with new; both delete themselves with their windows
  std::function<CView*()> make_view;

  template <class Frame, class View>
  static DocTemplate Of(WindowKind kind) {
    return {kind, []() -> FrameKid* { return new Frame; }, []() -> CView* { return new View; }};
  }
};

}  // namespace mailapp
