// The view of a telnet session. It shows the terminal's screen while there is one, unless the user reviews the
// history; otherwise it shows the session's lines, as its base does.
#pragma once

#include <optional>

#include "duvariv/shell/documents/id_view.h"
#include "duvariv/tools/terminal/telnet_protocol.h"
#include "duvariv/tools/windows/terminal_layout.h"

namespace duvariv {

class IdTelnet;

class TelnetView : public IdView {
 public:
  TelnetView() : IdView("TELNET") {}

  // The first change is painted at once, further ones at most every 50 ms.
  void OnSessionChanged();

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  SIZE ContentSize() const override;
  std::string TextToCopy() const override;
  std::string TextToSave() const override;
  HMENU MakeContextMenu() const override;
  void DrawContent(PaintContext& context) override;
  void OnViewFontChanged() override;
  void OnViewSized(UINT kind, SIZE size) override;
  void OnDocLButtonDown(UINT flags, POINT point) override;
  int GetPageCount() override;

 private:
  IdTelnet& document() const;
  TelnetProtocol& protocol() const;
  const TerminalScreen* ShownScreen() const;
  void FitFrame();
  std::optional<RECT> CursorBox() const;
  void PrintScreen(PaintContext& context, const TerminalScreen& screen);

  void OnTimer(UINT timer);
  void Blink();
  void OnFocusChange();
  void OnChar(UINT character, UINT repeat, UINT flags);
  void OnUpdateSelectAll(CCmdUI& ui) { ui.Enable(!ShownScreen()); }
  void OnPaste();

  std::optional<TerminalLayout> layout_;
  int fitted_columns_ = 0;  // of the screen that the frame was sized for
  bool showed_screen_ = false;
  bool is_resting_ = false, has_unpainted_change_ = false;
  bool is_blink_on_ = true, is_cursor_on_ = true;
};

}  // namespace duvariv
