// A dialog as an object. Its table or template (platform/dialogs/dialog.h) says what stands in it.
//
//   SignOn dialog(1012, owner);
//   if (dialog.DoModal() == IDOK) ...
#pragma once

#include <span>
#include <vector>

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/data_exchange.h"
#include "platform/frame/wnd.h"

class CDialog : public CWnd {
 public:
  CDialog() = default;  // for Create, or for a template that comes later
  explicit CDialog(unsigned number, HWND owner = 0) : number_(number), owner_(owner) {}
  ~CDialog() override;

  void InitModalIndirect(std::span<const BYTE> block, HWND owner = 0);
  virtual std::intptr_t DoModal();  // what EndDialog was given; -1: it couldn't be made
  using CWnd::Create;
  bool Create(unsigned number, HWND owner = 0);  // Creates a modeless dialog.
  void EndDialog(std::intptr_t result) { ::EndDialog(m_hWnd, result); }

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override;  // also to the owner and the program
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  virtual bool OnInitDialog();  // fills the controls; false: it has set the focus itself
  virtual void OnOK();
  virtual void OnCancel();

  virtual LRESULT OnInit(WPARAM, LPARAM) { return OnInitDialog(); }  // WM_INITDIALOG

  unsigned number_ = 0;  // of a DialogTable
  std::vector<BYTE> block_;
  HWND owner_ = 0;

 private:
  bool Make(HWND owner);
};
