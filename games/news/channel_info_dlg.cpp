/*
 * Describes a channel in a window that is filled anew for each request. Show stores the request,
 * sets the texts and buttons and loads the channel's page. OnConnect sets the answer before it
 * reports, so the receiver can read it from request().
 */
#include "games/news/channel_info_dlg.h"

#include "outside/languages/english/news.h"

namespace games {

const MessageMap& CChannelInfoDlg::Messages() {
  static const MessageMap map{PageDlg::Messages(), {OnCommand(kAcceptButton, &CChannelInfoDlg::OnConnect)}};
  return map;
}

skin::Form CChannelInfoDlg::Layout() {
  using namespace skin;
  constexpr SIZE kSize{420, 320};
  return Popup(TitleRow(title_), {description_, View()},
               {Put(connect_, kAcceptButton, text::kConnectToChannel).Default(), Put(close_, kCloseButton)}, kSize);
}

// The window that waits for the answer can't cover it then.
HWND CChannelInfoDlg::Host(skin::Form::Shape shape) const {
  return IsWindow(request_.asker) ? GetTopLevelWindow(request_.asker) : PageDlg::Host(shape);
}

void CChannelInfoDlg::Show(const ChannelInfoRequest& request) {
  // Without a channel, the texts are those of an empty one.
  const CTSChannel channel = request.channel ? *request.channel : CTSChannel();
  // Leaves out the channel pointer, which is valid only during this call, and puts answer back to
  // false.
  request_ = {.asker = request.asker, .may_connect = request.may_connect};
  // When the asker has changed, the old window has the wrong owner. Destroying it makes the next
  // line create another.
  if (m_hWnd && GetWindow(GW_OWNER) != Host(GetShape())) DestroyWindow();
  if (!m_hWnd && !Create()) return;
  title_.SetCaption(channel.name);
  description_.SetCaption(channel.description);
  connect_.SetVisible(request.may_connect);
  close_.SetCaption(LoadText(request.may_connect ? text::kCancel : text::kClose));
  SetDefaultButton(request.may_connect ? kAcceptButton : kCloseButton);
  Rearrange();
  ShowPage(kIdChannelInfo, PageAddress(channel.html));
}

void CChannelInfoDlg::OnConnect() {
  request_.answer = true;
  SendQuit(true);
}

}  // namespace games
