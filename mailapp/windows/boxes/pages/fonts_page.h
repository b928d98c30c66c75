// The page "Fonts": those of a place's messages on the screen, on paper and in HTML.
#pragma once

#include "mailapp/shell/settings/identity.h"
#include "mailapp/windows/boxes/pages/name_pages.h"

namespace mailapp {

class FontsPage : public SettingsPage {
 public:
  enum : unsigned { kDialog = 2500, kScreen, kPrint, kHtml, kAlterScreen, kAlterPrint, kAlterHtml, kDefault };

  // The font dialogs' titles have the name that stands on the other page.
  FontsPage(CPropertySheet& sheet, Identity& identity, NamePage& name);
  void Apply() override;
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  bool Choose(unsigned title, LOGFONT& font, int dots_per_inch = 0);
  void OnAlterScreen();
  void OnAlterPrint();
  void OnAlterHtml();
  void OnDefault();
  void Describe();

  Identity& identity_;
  NamePage& name_;
  LOGFONT screen_, print_, html_;
};

}  // namespace mailapp
