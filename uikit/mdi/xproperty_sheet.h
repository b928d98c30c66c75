// Option sheets whose pages have bound controls.
//
//   class SoundPage : public XPropertyPage {
//     using XPropertyPage::XPropertyPage;
//     XCheckBox beep_{*this, 301};
//   };
//   XPropertySheet sheet(kCaption, owner);
//   SoundPage sounds(sheet, 610);
//   sheet.AddPage(&sounds);
//   sheet.DoModal();
#pragma once

#include "platform/frame/property_sheet.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

class XPropertySheet : public CPropertySheet {
 public:
  explicit XPropertySheet(unsigned caption, HWND owner = 0, int select = 0);  // the number of a text
  explicit XPropertySheet(std::string_view caption, HWND owner = 0, int select = 0);

  std::intptr_t DoModal() override;
};

class XPropertyPage : public CPropertyPage, public FieldOwner {
 public:
  XPropertyPage(CPropertySheet& sheet, unsigned number, unsigned caption = 0);

  bool OnKillActive() override { return Validate(); }  // An invalid field keeps the page.
  bool Validate() { return FieldOwner::Validate(*this); }

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange* exchange) override { ExchangeFields(exchange); }

  CPropertySheet& sheet_;
};

// Closes the dialog or sheet after a fatal error.
void PostCancel(const CWnd& dialog);

}  // namespace uikit
