/*
 * Shows a pop-up without buttons whose one caption the owner can change while work goes on.
 */
#include "games/news/au_message_dlg.h"

#include "outside/languages/english/news.h"

namespace games {

skin::Form CAuMessageDlg::Layout() {
  using namespace skin;
  return Popup(Title(text::kPleaseWaitTitle), {Put(text_).Height(2 * kRowHeight)}, {});
}

void CAuMessageDlg::SetText(std::string_view text) {
  text_.SetCaption(text);
  // Paints at once, without waiting for the message loop.
  UpdateWindow();
}

}  // namespace games
