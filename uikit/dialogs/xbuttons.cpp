#include "uikit/dialogs/xbuttons.h"

namespace uikit {

void XCheckBox::SetCheck(int value) {
  value_ = value;
  if (m_hWnd) CButton::SetCheck(value & 3);
}

int XCheckBox::GetCheck() {
  if (m_hWnd) value_ = CButton::GetCheck() & 3;
  return value_;
}

void XCheckBox::Exchange(CDataExchange* exchange) {
  DDX_Control(exchange, id(), *this);
  DDX_Check(exchange, id(), value_);
}

void XRadioButton::SetValue(int chosen) {
  chosen_ = chosen;
  if (!m_hWnd) return;
  CDataExchange load(*FromHandle(GetParent()), false);
  DDX_Radio(&load, GetDlgCtrlID(), chosen_);
}

int XRadioButton::GetValue() {
  if (m_hWnd) {
    CDataExchange save(*FromHandle(GetParent()), true);
    DDX_Radio(&save, GetDlgCtrlID(), chosen_);
  }
  return chosen_;
}

void XRadioButton::RequireChoice(InvalidField& invalid, unsigned title, unsigned message) {
  if (GetValue() < 0) SetError(invalid, title, message);
}

void XRadioButton::Exchange(CDataExchange* exchange) {
  DDX_Control(exchange, id(), *this);
  if (exchange->m_bSaveAndValidate || chosen_ >= 0) DDX_Radio(exchange, id(), chosen_);
}

}  // namespace uikit
