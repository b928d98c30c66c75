/*
 * Runs an import from the choice of a file to the closing report. Both kinds take the same path:
 * AskImportFile gets the file, RunSteps calls the import in small steps so that the user can
 * cancel between them, and ReportCounts shows the totals. The import is closed before other
 * windows are told of the change.
 */
#include "mailapp/windows/boxes/import_dialogs.h"

#include "items/transfer/mail_import.h"
#include "items/transfer/news_import.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/strings.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/busy_box.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

std::optional<std::string> AskImportFile(DocStand& place, unsigned title) {
  uikit::XFileDialog dialog(GetApp().main_window(), LoadString(title), {.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  // Cancelling leaves the remembered folder as it was; a choice stores the new one for the next
  // import.
  if (dialog.Run({.folder = place.identity().import_path}) == uikit::FileChoice::kCancelled) return std::nullopt;
  place.SetImportPath(dialog.GetFolder());
  return dialog.GetPathName();
}

// Imports until the end of the file, or until the user cancels, and shows the subject that it has come to. False when
// the rest of the file couldn't be imported.
template <typename Import>
bool RunSteps(const std::string& title, Import& import, const std::function<typename Import::Result()>& step) {
  constexpr int kDelaySeconds = 1;
  const HWND frame = GetApp().main_window();
  uikit::BusyBox box(frame, frame, title, {}, uikit::kCancellable, kDelaySeconds);
  // At least one step runs before the cancel button is asked. A cancelled import ends with kMore,
  // which isn't kFailed, so it returns true and the report doesn't speak of a rest that failed.
  typename Import::Result result = Import::kMore;
  while ((result = step()) == Import::kMore && !box.IsCancelled()) box.SetText(import.subject());
  return result != Import::kFailed;
}

void ReportCounts(unsigned title, bool is_whole, std::initializer_list<std::pair<unsigned, unsigned>> lines) {
  uikit::AlertRequest report;
  // Each pair is the number of a text and the count put into it; they appear in the order given.
  for (const auto& [line, count] : lines) report.AppendFormatId(line, uikit::kAlertBlock, {}, count);
  if (!is_whole) report.AppendFormatId(text::kRestNotImported, uikit::kAlertBlock, {});
  uikit::AlertInfoId(0, title, report);
}

}  // namespace

void ImportMail(DocMailBox& box) {
  const std::optional<std::string> path = AskImportFile(box, text::kImportMailTitle);
  items::MailImport import(GetApp().installation());
  if (!path || !import.Open(*path)) return;
  const bool is_whole = RunSteps(core::FormatRes(text::kImportingMailFrom, *path), import,
                                 [&] { return import.ImportSome(box.box_id()); });
  import.Close();
  // Duplicates count as messages found: 0 added and 3 duplicates still gives the normal report.
  // After a failure the counts are shown even if both are 0, with the line about the rest.
  if (is_whole && import.added() + import.duplicates() == 0) {
    uikit::AlertInfoId(0, text::kImportMailTitle, uikit::AlertRequest(text::kNoMailboxFile));
    return;
  }
  NotifyAllTrays();
  ReportCounts(text::kFinishedImportingMail, is_whole,
               {{text::kMessagesAdded, import.added()}, {text::kDuplicateMessagesIgnored, import.duplicates()}});
}

void ImportNews(DocStand& stand) {
  const std::optional<std::string> path = AskImportFile(stand, text::kImportNewsTitle);
  items::NewsImport import(GetApp().installation());
  if (!path || !import.Open(*path)) return;
  const bool is_whole =
      RunSteps(core::FormatRes(text::kImportingNewsFrom, *path), import, [&] { return import.ImportSome(); });
  import.Close();
  // News has a notice of its own, queued with the main frame, in place of the one for the trays.
  GetApp().frame().QueueNewsNotice();
  ReportCounts(text::kFinishedImportingNews, is_whole,
               {{text::kArticlesAdded, import.added()},
                {text::kDuplicateArticlesIgnored, import.duplicates()},
                {text::kArticlesRejected, import.rejected()}});
}

}  // namespace mailapp
