#include "platform/frame/data_exchange.h"

#include "platform/dialogs/dialog.h"
#include "platform/frame/strings.h"
#include "platform/frame/win_app.h"

void CDataExchange::Fail(unsigned id) {
  if (const HWND control = Control(id)) {
    SetFocus(control);
    SendMessage(control, EM_SETSEL, 0, -1);
  }
  throw Failed();
}

void DDX_Control(CDataExchange* exchange, unsigned id, CWnd& control) {
  if (!control.m_hWnd) control.SubclassWindow(exchange->Control(id));
}

void DDX_Text(CDataExchange* exchange, unsigned id, std::string& value) {
  const HWND control = exchange->Control(id);
  if (exchange->m_bSaveAndValidate)
    value = GetWindowText(control);
  else if (GetWindowText(control) != value)
    SetWindowText(control, value);
}

void DDX_Text(CDataExchange* exchange, unsigned id, int& value) {
  const HWND dialog = *exchange->m_pDlgWnd;
  if (!exchange->m_bSaveAndValidate) {
    SetDlgItemInt(dialog, id, value);
  } else if (auto number = GetDlgItemInt(dialog, id)) {
    value = *number;
  } else {
    AfxMessageBox(LoadString(text::kWholeNumberWanted), MB_ICONEXCLAMATION);
    exchange->Fail(id);
  }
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
