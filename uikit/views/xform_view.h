// Views that are forms: a dialog table (with `.page` set) and bound controls (uikit/dialogs/control_binding.h).
#pragma once

#include "platform/frame/form_view.h"
#include "uikit/dialogs/control_binding.h"
#include "uikit/views/focus_diversion.h"

namespace uikit {

class XFormView : public CFormView, public FieldOwner {
 public:
  explicit XFormView(unsigned number) : CFormView(number), number_(number) {}

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override;
  void OnInitialUpdate() override;
  void OnDocumentChanged(CView* sender, LPARAM hint, void* object) override;

  bool Validate() { return FieldOwner::Validate(*this); }
  SIZE GetFormSize() const;  // what its contents need

  virtual LRESULT DoContextMenu(HWND window, POINT screen);  // (-1, -1) means that the keyboard opened it.
  virtual HBRUSH DoCtlColor(HDC dc, HWND control, UINT kind);

 protected:
  void DoDataExchange(CDataExchange* exchange) override { ExchangeFields(exchange); }
  void OnRButtonUp(UINT keys, POINT at);

 private:
  unsigned number_;
};

// In a document window, which may be minimized.
class XMDIFormView : public XFormView {
 public:
  using XFormView::XFormView;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  FocusDiversion focus_;
};

}  // namespace uikit
