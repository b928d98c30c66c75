/*
 * Opens the address book's window and runs its import and export. The document holds no entries
 * itself; they come from GetAddressBook. Both commands take the same path: a file dialog starts in
 * the folder remembered by the default box, the chosen folder is stored there, the file is read or
 * written, and a message reports the counts. Import also tells the windows to catch up.
 */
#include "mailapp/admin/addresses/doc_addr_book.h"

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "mailapp/admin/addresses/addr_book_view.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/strings.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "store/addresses/address_csv.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {

DocOff* OpenAddressBook() {
  // This makes a new document on each call; finding one that is already open is left to
  // AddressBookDoc. The caller gets null if the frame couldn't be opened.
  auto* book = new DocAddrBook;
  return GetApp().OpenFrame(book, DocTemplate::Of<FrameKid, AddrBookView>(kAddressBookWindow)) ? book : nullptr;
}

DocOff* AddressBookDoc() {
  const std::vector<DocAddrBook*> open = GetApp().Documents<DocAddrBook>();
  return open.empty() ? nullptr : open.front();
}

DocAddrBook::DocAddrBook() { SetTitle(LoadString(text::kAddressBookTitle)); }

const MessageMap& DocAddrBook::Messages() {
  static const MessageMap map{DocOff::Messages(),
                              {
                                  OnCommand(command::kImport, &DocAddrBook::OnImport),
                                  OnCommand(command::kExport, &DocAddrBook::OnExport),
                              }};
  return map;
}

void DocAddrBook::OnImport() {
  const HWND owner = GetApp().main_window();
  DocStand& box = *GetApp().default_box();
  uikit::XFileDialog dialog(owner, LoadString(text::kImportAddressesTitle),
                            {.types = {uikit::kAddressFiles}, .flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  // Replaces the first type from the constructor before the dialog runs, so that one choice shows
  // both .txt and .csv files.
  dialog.types.front() = {LoadString(text::kAddressFileTypes), "*.txt;*.csv"};
  if (dialog.Run({.folder = box.identity().import_path}) == uikit::FileChoice::kCancelled) return;
  // The folder is remembered as soon as a file is chosen, even if the import then fails.
  box.SetImportPath(dialog.GetFolder());
  // Declared outside the block so that the counts outlive the busy cursor, which has to be gone
  // before the report waits for the user.
  std::optional<store::ImportedAddresses> counts;
  {
    const core::BusyCursor busy;
    counts = store::ImportAddresses(GetAddressBook(), dialog.GetPathName());
  }
  if (!counts) return;
  // The import returns only counts, not entry numbers, so the vector is empty. The windows are
  // told before the report opens and don't wait for the user to close it.
  NotifyEntriesChanged({});
  uikit::AlertRequest report;
  report.AppendFormatId(text::kPersonsAdded, uikit::kAlertBlock, {}, counts->added);
  report.AppendFormatId(text::kKnownAddressesSkipped, uikit::kAlertBlock, {}, counts->known);
  report.AppendFormatId(text::kInvalidAddressesSkipped, uikit::kAlertBlock, {}, counts->invalid);
  uikit::AlertInfoId(owner, text::kImportAddressesTitle, report);
}

void DocAddrBook::OnExport() {
  const HWND owner = GetApp().main_window();
  DocStand& box = *GetApp().default_box();
  uikit::XFileDialog dialog(owner, LoadString(text::kExportAddressesTitle),
                            {.types = {uikit::kAddressFiles}, .save = true});
  const uikit::FileChoice choice = dialog.Run({.name = uikit::DefaultFileStem(uikit::FileStem::kAddresses),
                                               .folder = box.identity().export_path,
                                               .digits = 2,
                                               .ask = true});
  // From here on the choice matters only as append or not: kAppend passes true, any other answer
  // false.
  if (choice == uikit::FileChoice::kCancelled) return;
  box.SetExportPath(dialog.GetFolder());
  // The test is whether there is a count, not its value: an export of 0 persons is still reported,
  // while a failed one shows no message here.
  if (const auto count =
          store::ExportAddresses(GetAddressBook(), dialog.GetPathName(), choice == uikit::FileChoice::kAppend))
    uikit::AlertInfoId(owner, text::kExportAddressesTitle, core::FormatRes(text::kPersonsExported, *count));
}

}  // namespace mailapp
