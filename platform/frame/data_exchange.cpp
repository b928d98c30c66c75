/*
 * Copies values between controls and variables in the direction that m_bSaveAndValidate gives, so
 * one list of calls serves both filling a dialog and reading it.
 */
#include "platform/frame/data_exchange.h"

#include "platform/dialogs/dialog.h"

void DDX_Control(CDataExchange* exchange, unsigned id, CWnd& control) {
  // Later exchanges find the window already attached and leave it alone.
  if (!control.m_hWnd) control.SubclassWindow(exchange->Control(id));
}

// Text that is already right isn't set again, which spares the caret and the change notifications.
void DDX_Text(CDataExchange* exchange, unsigned id, std::string& value) {
  const HWND control = exchange->Control(id);
  if (exchange->m_bSaveAndValidate)
    value = GetWindowText(control);
  else if (GetWindowText(control) != value)
    SetWindowText(control, value);
}

void DDX_Check(CDataExchange* exchange, unsigned id, int& value) {
  const HWND control = exchange->Control(id);
  if (exchange->m_bSaveAndValidate)
    value = int(SendMessage(control, BM_GETCHECK));
  else
    SendMessage(control, BM_SETCHECK, WPARAM(value));
}

void DDX_Radio(CDataExchange* exchange, unsigned id, int& value) {
  if (exchange->m_bSaveAndValidate) value = -1;
  int position = 0;
  HWND control = exchange->Control(id);
  // The test stands at the end because the first button itself carries WS_GROUP. Only radio
  // buttons count: in button, label, button, the second button is 1.
  do {
    if (SendMessage(control, WM_GETDLGCODE) & DLGC_RADIOBUTTON) {
      if (!exchange->m_bSaveAndValidate)
        SendMessage(control, BM_SETCHECK, position == value);
      else if (SendMessage(control, BM_GETCHECK))
        value = position;
      position++;
    }
    control = GetWindow(control, GW_HWNDNEXT);
  } while (control && !(GetWindowStyle(control) & WS_GROUP));
}
