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
  if (dialog.Run({.folder = place.identity().import_path}) == uikit::FileChoice::kCancelled) return std::nullopt;
  place.SetImportPath(dialog.GetFolder());
  return dialog.GetPathName();
}

// Calls `step` until that returns false or the user cancels, and shows the subject that it has come to.
void RunSteps(const std::string& title, const std::function<bool()>& step, const std::string& subject) {
  constexpr int kDelaySeconds = 1;
  const HWND frame = GetApp().main_window();
  uikit::BusyBox box(frame, frame, title, {}, uikit::kCancellable, kDelaySeconds);
  while (step() && !box.IsCancelled()) box.SetText(subject);
}

void ReportCounts(unsigned title, std::initializer_list<std::pair<unsigned, unsigned>> lines) {
  uikit::AlertRequest report;
  for (const auto& [line, count] : lines) report.AppendFormatId(line, uikit::kAlertBlock, {}, count);
  uikit::AlertInfoId(0, title, report);
}

}  // namespace

void ImportMail(DocMailBox& box) {
  const std::optional<std::string> path = AskImportFile(box, text::kImportMailTitle);
  items::MailImport import(GetApp().installation());
  if (!path || !import.Open(*path)) return;
  const auto step = [&] { return import.ImportSome(box.box_id()) == items::MailImport::kMore; };
  RunSteps(core::FormatRes(text::kImportingMailFrom, *path), step, import.subject());
  import.Close();
  NotifyAllTrays();
  if (import.reached_groups()) GetApp().frame().QueueNewsNotice();
  ReportCounts(text::kFinishedImportingMail,
               {{text::kMessagesAdded, import.added()}, {text::kDuplicateMessagesIgnored, import.duplicates()}});
}

void ImportNews(DocStand& stand) {
  const std::optional<std::string> path = AskImportFile(stand, text::kImportNewsTitle);
  items::NewsImport import(GetApp().installation());
  if (!path || !import.Open(*path)) return;
  const auto step = [&] { return import.ImportSome() == items::NewsImport::kMore; };
  RunSteps(core::FormatRes(text::kImportingNewsFrom, *path), step, import.subject());
  import.Close();
  GetApp().frame().QueueNewsNotice();
  ReportCounts(text::kFinishedImportingNews, {{text::kArticlesAdded, import.added()},
                                              {text::kDuplicateArticlesIgnored, import.duplicates()},
                                              {text::kArticlesRejected, import.rejected()}});
}

}  // namespace mailapp
