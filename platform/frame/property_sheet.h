// Several dialogs in one: pages behind tabs, or the steps of a wizard.
//
//   CPropertySheet sheet("Options", owner);
//   sheet.AddPage(&general);
//   sheet.AddPage(&spelling);
//   if (sheet.DoModal() == IDOK) ...
//
// A page's dialog table has `.page` set. A page is made when it is shown first.
#pragma once

#include <string>
#include <vector>

#include "platform/frame/dialog.h"

enum : UINT { PSM_SETWIZBUTTONS = 0x470 };  // lParam: PSWIZB_...
enum : DWORD { PSWIZB_BACK = 1, PSWIZB_NEXT = 2, PSWIZB_FINISH = 4, PSWIZB_DISABLEDFINISH = 8 };
enum : unsigned { ID_SHEET_TABS = 12320, ID_WIZBACK = 12323, ID_WIZNEXT = 12324, ID_WIZFINISH = 12325 };

class CPropertySheet;

class CPropertyPage : public CDialog {
 public:
  explicit CPropertyPage(unsigned number, std::string_view title = {}) : CDialog(number), title_(title) {}

  unsigned GetNumber() const { return number_; }
  std::string GetTitle() const;  // on the tab: its own, or the table's

  virtual bool OnSetActive();   // Called when the page is shown. Returns false to skip it.
  virtual bool OnKillActive();  // Returns true if the page's values are valid and it may be left.
  virtual bool OnApply();       // OK was chosen; false keeps the sheet open
  virtual void OnReset() {}     // Cancel was chosen
  // The page to go to: 0 the next in order, -1 none, else the number of its dialog.
  virtual std::intptr_t OnWizardBack() { return 0; }
  virtual std::intptr_t OnWizardNext() { return 0; }
  virtual bool OnWizardFinish() { return true; }

  bool PreTranslateMessage(const MSG&) override { return false; }  // The sheet handles the keys.
  bool OnCmdMsg(const Command& command) override;

 protected:
  void OnOK() override;      // ends the sheet, as if its button was pressed
  void OnCancel() override;  // likewise

 private:
  LRESULT OnInit(WPARAM wparam, LPARAM lparam) override;

  std::string title_;
};

class CPropertySheet : public CDialog {
 public:
  explicit CPropertySheet(std::string_view caption, HWND owner = 0, int select = 0)
      : caption_(caption), select_(select) {
    owner_ = owner;
  }

  void AddPage(CPropertyPage* page) { pages_.push_back(page); }
  void SetWizardMode() { wizard_ = true; }
  std::intptr_t DoModal() override;  // a wizard that was finished returns ID_WIZFINISH

  void SetWizardButtons(DWORD buttons);
  int GetPageCount() const { return int(pages_.size()); }
  CPropertyPage* GetPage(int index) const { return pages_.at(size_t(index)); }
  int GetPageIndex(const CPropertyPage* page) const;
  int GetActiveIndex() const { return active_; }
  CPropertyPage* GetActivePage() const { return active_ < 0 ? nullptr : GetPage(active_); }
  bool SetActivePage(int index);  // also before the sheet opens

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  bool OnWmNotify(WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 protected:
  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

 private:
  void OnWizardButton(UINT id);
  LRESULT OnSetWizardButtons(WPARAM, LPARAM buttons);
  bool Show(int index, int step);
  void Arrange();

  std::string caption_;
  int select_ = 0, active_ = -1;
  bool wizard_ = false;
  std::vector<CPropertyPage*> pages_;
  RECT page_place_;
  friend class CPropertyPage;
};
