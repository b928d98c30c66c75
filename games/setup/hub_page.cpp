#include "games/setup/hub_page.h"

namespace games {

const MessageMap& HubPage::Messages() {
  static const MessageMap map{CTSDialog::Messages(), {On(kUpdateAccessMessage, &HubPage::UpdateAccess)}};
  return map;
}

skin::Item HubPage::Explained(skin::Item note, skin::Items buttons) {
  constexpr int kButtonWidth = 104;
  for (skin::Item& button : buttons) button.width = kButtonWidth;
  return skin::Row({std::move(note), skin::Column(std::move(buttons)).Gap(skin::kGrid)});
}

void HubPage::OpenDialog(CTSDialog* dialog) {
  DestroyChild(chained_child_);
  chained_child_ = dialog;
  if (!dialog->Create(false)) chained_child_ = nullptr;
  UpdateAccess(!chained_child_);
}

// The hub is enabled first, so that it is the one to get the keyboard back.
void HubPage::CloseDialog() {
  UpdateAccess(true);
  DestroyChild(chained_child_);
}

LRESULT HubPage::UpdateAccess(WPARAM enable, LPARAM) {
  EnableWindow(enable);
  return ::SendMessage(parent_window(), kUpdateAccessMessage, enable);
}

}  // namespace games
