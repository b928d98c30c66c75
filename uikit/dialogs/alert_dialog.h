// The box of one alert. Use alerts.h.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/frame/control_objects.h"
#include "platform/frame/dialog.h"
#include "uikit/dialogs/typing_guard.h"
#include "uikit/namespace.h"

namespace uikit {

class AlertDialog : public CDialog {
 public:
  struct Button {
    unsigned id;
    std::string caption;
  };
  struct Contents {
    std::string title, text;  // with layout bytes
    unsigned icon = 0;
    std::vector<Button> buttons;
    int default_button = 0;
    bool add_cancel = false;
    unsigned help = 0;
    HWND help_window = 0;
    bool topmost = false;
  };

  AlertDialog(const Contents& contents, HWND owner);
  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  bool OnInitDialog() override;

 private:
  std::vector<BYTE> Template(const RECT& screen) const;
  void OnDrawItem(UINT id, DRAWITEMSTRUCT& item);
  void OnButton(UINT id);
  void OnHelp();
  bool IsAnswer(unsigned id) const;
  bool HasButtonFor(char letter);

  struct Title : CStatic {
    const MessageMap& Messages() override;
    void OnPaint();
  };
  struct Text : CStatic {
    const MessageMap& Messages() override;
    void OnPaint();
  };

  const Contents& contents_;
  Title title_;
  Text text_;
  TypingGuard typing_;
};

}  // namespace uikit
