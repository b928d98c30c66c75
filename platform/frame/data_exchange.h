// Carries values between a dialog's controls and its members, in DoDataExchange:
//
//   void SignOn::DoDataExchange(CDataExchange* exchange) {
//     DDX_Text(exchange, 301, name_);
//     DDX_Check(exchange, 303, remember_);
//   }
#pragma once

#include <string>

#include "platform/frame/wnd.h"

class CDataExchange {
 public:
  CDataExchange(CWnd& dialog, bool save) : m_pDlgWnd(&dialog), m_bSaveAndValidate(save) {}

  HWND Control(unsigned id) const { return m_pDlgWnd->GetDlgItem(id); }

  CWnd* m_pDlgWnd;
  bool m_bSaveAndValidate;  // true: from the controls to the members
};

void DDX_Control(CDataExchange* exchange, unsigned id, CWnd& control);  // takes the control over, once
void DDX_Text(CDataExchange* exchange, unsigned id, std::string& value);
void DDX_Check(CDataExchange* exchange, unsigned id, int& value);
void DDX_Radio(CDataExchange* exchange, unsigned id, int& value);  // by the group's first button; -1: none is set
