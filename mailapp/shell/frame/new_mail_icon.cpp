/*
 * Picks the frame's icon from the state of the mail box documents. While a box wants attention,
 * the timer calls Step, which shows one picture and advances the animation; otherwise Update stops
 * the timer and sets a still icon. A frame that isn't minimized counts as having no boxes, which
 * ends the flashing.
 */
#include "mailapp/shell/frame/new_mail_icon.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/pictures.h"
#include "mailapp/shell/frame/window_kind.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "platform/window/topmost.h"

namespace mailapp {

void NewMailIcon::Update(bool is_minimized) {
  const std::vector<DocMailBox*> boxes = is_minimized ? GetApp().Documents<DocMailBox>() : std::vector<DocMailBox*>();
  const bool is_new = std::ranges::any_of(boxes, &DocMailBox::WantsAttention);
  // Only a change resets the animation, so repeated calls leave a running flash undisturbed.
  if (std::exchange(announces_mail_, is_new) != is_new) {
    SetTopmost(frame_, is_new);
    steps_.Reset();
    if (is_new) timer_.Start(0, [this] { Step(); });
  }
  if (is_new) return;
  timer_.Stop();
  const bool has_mail = std::ranges::any_of(boxes, [](const DocMailBox* box) { return box->record().items > 0; });
  frame_.SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(has_mail ? picture::kMailWaiting : unsigned{kMainWindow})));
}

void NewMailIcon::Step() {
  const unsigned image = steps_.IsDark() ? kMainWindow : picture::kNewMail1 + unsigned(steps_.image());
  frame_.SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(image)));
  steps_.Advance();
}

}  // namespace mailapp
