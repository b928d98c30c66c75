// What holds for all dialogs, and for the menus and buttons of every kind of window.
#include <map>

#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/menus/button_bars.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/shell/menus/menus.h"
#include "mailapp/windows/news/testing/news_fixture.h"
#include "platform/dialogs/dialog_table.h"
#include "testkit/looks.h"

namespace mailapp {
namespace {

using testing::IsEmpty;

class EveryWindow : public NewsFixture {
 protected:
  // The bar of that kind of window with all its popups filled, and then the menus of the right mouse button.
  static std::vector<HMENU> AllMenus() {
    std::vector<HMENU> menus;
    for (const uikit::BarTable& table : MenuBars()) {
      const HMENU bar = menus.emplace_back(uikit::BuildMenuFromStrings(MenuBars(), table.id)->bar);
      for (int i = 0; i < GetMenuItemCount(bar); i++)
        uikit::RestorePopupItem(MenuBars(), GetSubMenu(bar, i), unsigned(i));
    }
    for (int context = 0; context <= int(MenuContext::kNewsWriterBars); context++)
      AppendMenuTable(menus.emplace_back(CreatePopupMenu()), MenuContext(context));
    return menus;
  }
};

TEST_F(EveryWindow, DialogsAreInOrder) { EXPECT_THAT(testkit::FaultsOfAllDialogs(), IsEmpty()); }

TEST_F(EveryWindow, MenuItemsHaveAPromptAndAMnemonicOfTheirOwn) {
  for (const HMENU menu : AllMenus()) {
    EXPECT_THAT(testkit::FaultsOfMenu(menu), IsEmpty());
    EXPECT_THAT(testkit::DialogControlsThatCommand(testkit::CommandsOf(menu), ButtonRows()), IsEmpty());
    for (const auto& [command, caption] : testkit::CommandsOf(menu))
      EXPECT_NE(GetApp().frame().GetMessageString(command), "") << caption;
    DestroyMenu(menu);
  }
}

// A command without a handler shows as a grey item, which is easily taken for intended.
TEST_F(EveryWindow, EachMenuItemAndButtonIsHandledInSomeWindow) {
  std::map<unsigned, std::string> unhandled;
  for (const HMENU menu : AllMenus()) {
    for (const auto& [command, caption] : testkit::CommandsOf(menu)) unhandled[command] = caption;
    DestroyMenu(menu);
  }
  for (const unsigned row : ButtonRows()) {
    const DialogTemplate buttons = DialogTable::Find(row)->Template();
    for (const DialogTemplate::Item& button : buttons.items) unhandled[button.id] = button.title.text;
  }
  const auto ask_active_window = [&] {
    Settle();
    std::erase_if(unhandled,
                  [](const auto& item) { return GetApp().frame().OnCmdMsg({.id = item.first, .only_find = true}); });
  };

  File({{"article"}});
  Receive("Letter");
  for (DocOff* document : GetApp().Documents()) {
    document->BringToFront();
    ask_active_window();
  }
  box().BringToFront();
  for (const unsigned step : {command::kOpenItem, command::kReplyByEmail}) {
    RunCommand(step);
    ask_active_window();
  }
  stand().BringToFront();
  for (const unsigned step : {command::kOpenNewsgroup, command::kOpenItem}) {
    RunCommand(step);
    ask_active_window();
  }
  EXPECT_THAT(unhandled, IsEmpty());
}

}  // namespace
}  // namespace mailapp
