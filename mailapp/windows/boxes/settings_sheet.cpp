/*
 * Runs the modal sheet for a mailbox or a news stand. The callers make the sheet and the name
 * page, and RunSheet adds the common pages, waits for the user and then shuts the place, leaves it
 * alone or applies the pages and saves. The pages work on the place's identity by reference, so it
 * must outlive the sheet.
 */
#include "mailapp/windows/boxes/settings_sheet.h"

#include "core/base/busy_cursor.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/editor/spelling/windows/dictionaries_page.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/pages/colours_page.h"
#include "mailapp/windows/boxes/pages/fonts_page.h"
#include "mailapp/windows/boxes/pages/name_pages.h"
#include "mailapp/windows/boxes/pages/standard_text_page.h"
#include "mailapp/windows/boxes/pages/strings.h"
#include "mailapp/windows/boxes/pages/user_info_page.h"

namespace mailapp {
namespace {

using Pages = std::vector<std::unique_ptr<SettingsPage>>;

// Shows the pages of every place, with those of its own behind them. Returns true when the user has changed the place,
// and false after Cancel, and when the place is gone.
bool RunSheet(uikit::XPropertySheet& sheet, DocStand& place, NamePage& name, const Pages& own_pages) {
  UserInfoPage user_info(sheet, place.identity());
  StandardTextPage standard_text(sheet, place.identity());
  ColoursPage colours(sheet, place);
  FontsPage fonts(sheet, place.identity(), name);
  std::vector<SettingsPage*> pages{&name, &user_info, &standard_text, &colours, &fonts};
  for (const auto& page : own_pages) pages.push_back(page.get());
  for (SettingsPage* page : pages) sheet.AddPage(page);
  // The spelling pages stay out of the vector because their Apply takes the spelling settings as
  // an argument. They are added last, behind the place's own pages.
  SpellingPage spelling(sheet, place.identity().spelling);
  DictionariesPage dictionaries(sheet, place.identity().spelling, spelling);
  sheet.AddPage(&spelling);
  sheet.AddPage(&dictionaries);

  const bool accepted = sheet.DoModal() == IDOK;
  // Shut waits until the modal loop has ended. The place is not used after it.
  if (name.IsDestroyed()) place.Shut();
  if (name.IsDestroyed() || !accepted) return false;
  const core::BusyCursor busy;
  // The name page is first in the vector, so the rename comes before SaveIdentity.
  for (SettingsPage* page : pages) page->Apply();
  spelling.Apply(place.identity().spelling);
  dictionaries.Apply(place.identity().spelling);
  place.SaveIdentity();
  ReloadAllIdentities();
  return true;
}

}  // namespace

void RunMailboxSheet(DocMailBox& box) {
  uikit::XPropertySheet sheet(text::kAlterMailboxSheet, GetApp().main_window());
  BoxNamePage name(sheet, box);
  // The vector of pages is a temporary that lives until RunSheet has returned. The box is used
  // again only after true, when it still exists.
  if (RunSheet(sheet, box, name, MakeMailBoxPages(sheet, box)))
    static_cast<void>(box.StoreBoxSettings(box.record().settings.tags));  // The base reports a failure.
}

void RunNewsstandSheet(DocStand& stand) {
  uikit::XPropertySheet sheet(text::kAlterNewsstandSheet, GetApp().main_window());
  StandNamePage name(sheet, stand);
  RunSheet(sheet, stand, name, {});
}

}  // namespace mailapp
