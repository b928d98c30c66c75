// The page "Colours": samples of a place's readers, writers and lists.
#pragma once

#include <array>

#include "mailapp/shell/settings/identity.h"
#include "mailapp/shell/settings/settings_page.h"

namespace mailapp {

class DocStand;

class ColoursPage : public SettingsPage {
 public:
  enum : unsigned { kDialog = 2480, kAlter = 2496, kDefault = 2497 };

  ColoursPage(CPropertySheet& sheet, DocStand& place);
  ~ColoursPage() override;
  void Apply() override;
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind);
  void OnAlter();
  void OnDefault();
  void ShowColours();
  void DeleteBrushes();

  DocStand& place_;
  Colors colors_;
  std::array<HBRUSH, kColorSlots> brushes_{};  // made when they are first needed
};

}  // namespace mailapp
