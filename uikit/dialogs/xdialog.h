// The bases of the mail programs' dialogs. Their contents are dialog tables; their fields are bound controls
// (control_binding.h).
//
//   void SignOn::OnOK() {
//     if (Validate()) EndDialog(IDOK);
//   }
#pragma once

#include "core/app/window_messages.h"
#include "platform/frame/dialog.h"
#include "uikit/dialogs/control_binding.h"
#include "uikit/dialogs/open_dialogs.h"

namespace uikit {

class XDialog : public CDialog, public FieldOwner {
 public:
  explicit XDialog(unsigned number = 0, HWND owner = 0);

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  bool Validate() { return FieldOwner::Validate(*this); }

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange* exchange) override { ExchangeFields(exchange); }
  void OnDrawItem(UINT id, DRAWITEMSTRUCT& item);
  void OnWindowPosChanging(WINDOWPOS& place);

 private:
  DialogLink link_;
};

// Nearly all dialogs. A busy box makes room for them, and the program can close them.
class XModalDialog : public XDialog {
 public:
  using XDialog::XDialog;
  std::intptr_t DoModal() override;
  const MessageMap& Messages() override;

 private:
  LRESULT OnCloseRequest(WPARAM, LPARAM);
};

// Made with new and Create; deletes itself with its window.
class XModelessDialog : public XDialog {
 public:
  using XDialog::XDialog;
  void PostNcDestroy() override { delete this; }

 protected:
  void OnOK() override { DestroyWindow(); }
  void OnCancel() override { DestroyWindow(); }
};

// Moves the window off an area of the screen, as a search dialog moves off the text that it found.
void FitWindowToDesktop(HWND window, const RECT& keep_clear);
RECT PlaceBeside(const RECT& window, const RECT& keep_clear, const RECT& desktop);

}  // namespace uikit
