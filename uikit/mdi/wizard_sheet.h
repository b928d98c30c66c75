// Wizards: pages with bound controls, shown one after the other.
//
//   class BoxWizard : public WizardSheet {
//    public:
//     explicit BoxWizard(HWND owner) : WizardSheet(kCaption, owner, kMessageTitle) {
//       AddPage(&name_);
//       AddPage(&server_);
//     }
//    private:
//     NamePage name_{*this};
//     ServerPage server_{*this};
//   };
//   if (BoxWizard(owner).DoModal() == IDOK) ...
//
// Next validates the page's fields and stays if one is invalid. Back returns to the page that the user came from, even
// if pages were skipped. A page's dialog table has `.page` set; its side picture is a Picture in the table.
#pragma once

#include "platform/frame/property_sheet.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

class WizardPage;

class WizardSheet : public CPropertySheet {
 public:
  // Numbers of texts. The second is the title of the pages' messages; 0: the caption.
  explicit WizardSheet(unsigned caption, HWND owner = 0, unsigned message_title = 0);
  std::intptr_t DoModal() override;  // IDOK when it was finished

  unsigned GetMessageTitle() const { return message_title_; }
  void SetLastPage(WizardPage* page) { last_page_ = page; }
  WizardPage* TakeLastPage() { return std::exchange(last_page_, nullptr); }

 private:
  unsigned message_title_;
  WizardPage* last_page_ = nullptr;  // its Next has just succeeded
};

struct WizardButtons {
  DWORD shown = 0;           // PSWIZB_...
  unsigned finish_text = 0;  // the number of another text for Finish
};

class WizardPage : public CPropertyPage, public FieldOwner {
 public:
  WizardPage(WizardSheet& sheet, unsigned number, unsigned message_title = 0);

  const MessageMap& Messages() override;
  bool OnSetActive() override;
  std::intptr_t OnWizardBack() override;
  std::intptr_t OnWizardNext() override;  // Overrides call this first. It returns -1 to stay on the page.
  bool OnWizardFinish() override;

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange* exchange) override { ExchangeFields(exchange); }
  virtual WizardButtons GetWizardButtons();
  virtual LRESULT OnFocusPending();  // the page is shown and has taken the focus

  WizardSheet& sheet_;
  unsigned message_title_;
  unsigned pending_focus_ = 0;  // the control that gets the focus when the page is shown

 private:
  LRESULT OnShown(WPARAM, LPARAM) { return OnFocusPending(); }

  unsigned back_target_ = 0;  // the page that led here
};

}  // namespace uikit
