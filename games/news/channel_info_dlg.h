// Describes a channel, and lets the player connect to it. It reports whether to connect.
#pragma once

#include "games/news/page_dlg.h"

namespace games {

struct ChannelInfoRequest {
  HWND asker = 0;                       // the window that wants the answer
  const CTSChannel* channel = nullptr;  // read only during Show
  bool may_connect = true;
  bool answer = false;  // connect
};

class CChannelInfoDlg : public PageDlg {
 public:
  explicit CChannelInfoDlg(CWnd* parent) : PageDlg(parent, kDragStyle | kKeepOnTopStyle) {}

  void Show(const ChannelInfoRequest& request);
  const ChannelInfoRequest& request() const { return request_; }
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  HWND Host(skin::Form::Shape shape) const override;
  void OnConnect();

  ChannelInfoRequest request_;
  CTSText title_, description_{CTSText::kNote};
  CTSButton connect_, close_;
};

}  // namespace games
