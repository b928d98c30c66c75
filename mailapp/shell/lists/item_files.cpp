/*
 * Exports items to a file, decodes the files they contain into a folder, and asks for a file to
 * insert. The commands of a list check the selection, ask for the destination and only then
 * collect the items; those of a reader are handed their items. Both share the same dialogs and end
 * in ExportToFile or DecodeItems.
 */
#include "mailapp/shell/lists/item_files.h"

#include "core/base/format.h"
#include "items/stored_item.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/shell/lists/item_text.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/shell/lists/strings.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "message/decode/decode_job.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/settings/path_dialog.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using uikit::FileChoice;
using uikit::XFileDialog;

struct ExportFile {
  std::string path;
  core::SaveMode mode;
};

// Cancelling returns nothing and leaves the remembered folder as it was. Of the other answers only
// kAppend adds to an existing file; the rest replace it.
std::optional<ExportFile> ChooseExportFile(DocStand& place, HWND owner, bool is_news) {
  constexpr int kNameDigits = 3;
  XFileDialog dialog(owner, LoadString(is_news ? text::kExportNewsTitle : text::kExportMailTitle),
                     {.types = {is_news ? uikit::kNewsFiles : uikit::kMailFiles, uikit::kTextFiles}, .save = true});
  const FileChoice choice =
      dialog.Run({.name = uikit::DefaultFileStem(is_news ? uikit::FileStem::kNews : uikit::FileStem::kMail),
                  .folder = place.identity().export_path,
                  .digits = kNameDigits,
                  .ask = true});
  if (choice == FileChoice::kCancelled) return std::nullopt;
  place.SetExportPath(dialog.GetFolder());
  return ExportFile{dialog.GetPathName(),
                    choice == FileChoice::kAppend ? core::SaveMode::kAppend : core::SaveMode::kReplace};
}

std::optional<std::string> ChooseDecodeFolder(DocStand& place, HWND owner, bool is_news) {
  std::string folder = place.identity().decode_path;
  if (!uikit::ChoosePath(owner, folder, LoadString(is_news ? text::kDecodeNewsTitle : text::kDecodeMailTitle)))
    return std::nullopt;
  // Both the remembered folder and the returned one end in a slash: "out" becomes "out/", and
  // "out/" stays.
  if (!folder.ends_with('/')) folder += '/';
  place.SetDecodePath(folder);
  return folder;
}

// The items that gave a part to a sound file are marked as read.
void DecodeItems(OperationList& items, const std::string& folder, std::uint32_t box, HWND owner) {
  ListProgress progress(owner, LoadString(text::kDecoding));
  message::DecodeLog log(folder);
  // The job names an article by its index alone, and the callback looks that up in fetched(). The
  // indexes given to BeginArticle must therefore follow the order in which the items were fetched,
  // from 0.
  message::DecodeJob job(folder, log, progress,
                         [&](message::DecodeJob::Article index) { items.fetched()[index]->SetRead(true, true, box); });
  for (message::DecodeJob::Article index = 0; const ItemPtr item = items.NextOperationItem(); index++) {
    const std::optional<std::string> subject = item->GetSubject();
    // An item without a subject ends the run just as a failed extraction or a cancel does: the log
    // is marked as cancelled and later items aren't tried.
    bool goes_on = subject.has_value();
    if (goes_on) {
      progress.SetText(*subject);
      job.BeginArticle(*subject, index);
      goes_on = item->ExtractParts(job);
      // Runs after a failed extraction too, so that each article begun is also ended.
      job.EndArticle();
    }
    if (goes_on && !job.IsCancelled() && !progress.IsCancelled()) continue;
    log.SetCancelled();
    break;
  }
  progress.Finish();
  job.Finish();
  log.Finish();
}

// Asked before a file is chosen, which an export of nothing would only empty.
bool RequireSelection(const ItemListView& view, ListCommand command) {
  if (view.HasSelection()) return true;
  uikit::AlertInfoId(view, CaptionOf(command), uikit::AlertRequest(text::kNothingSelected));
  return false;
}

// Null when the user wants neither the one part nor all of them.
std::unique_ptr<OperationList> OfferOtherParts(ItemListView& view, std::unique_ptr<OperationList> items) {
  // The question makes sense only for one item on its own; with several, the user has already
  // chosen the parts.
  if (!items->IsComplete() || items->fetched().size() != 1) return items;
  ItemPtrs parts = view.CollectParts(items->fetched().front());
  // An empty result means that the item isn't part of a series. For one part of three the question
  // appears: Yes decodes all three, No just the one, and Cancel nothing.
  if (parts.size() < 2) return items;
  uikit::AlertRequest question(text::kMayBePortion);
  question.AppendId(text::kDecodeAllParts);
  switch (uikit::AlertBoxId(view, MB_YESNOCANCEL | MB_ICONQUESTION, text::kDecoding, question)) {
    case IDYES:
      return std::make_unique<OperationList>(std::move(parts));
    case IDNO:
      return items;
    default:
      return nullptr;
  }
}

}  // namespace

// The dialog accepts only a file that exists, and its folder is remembered only after a choice.
std::optional<std::string> AskInsertFile(std::string_view title, DocStand& place) {
  XFileDialog dialog(GetApp().main_window(), core::FormatRes(text::kInsertFileTitle, title),
                     {.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  if (dialog.Run({.folder = place.identity().import_path}) == FileChoice::kCancelled) return std::nullopt;
  place.SetImportPath(dialog.GetFolder());
  return dialog.GetPathName();
}

void ExportSelected(ItemListView& view) {
  if (!RequireSelection(view, ListCommand::kExport)) return;
  const bool is_news = view.place().IsNews();
  const std::optional<ExportFile> file = ChooseExportFile(view.place(), view, is_news);
  // CollectItems ends any search, so it waits for the file: cancelling the dialog leaves the
  // search alone. It may also return null, and then nothing is written.
  const std::unique_ptr<OperationList> items = file ? view.CollectItems(ListCommand::kExport) : nullptr;
  if (items) ExportToFile(*items, is_news, file->path, file->mode, view);
}

void DecodeSelected(ItemListView& view) {
  if (!RequireSelection(view, ListCommand::kDecode)) return;
  const std::optional<std::string> folder = ChooseDecodeFolder(view.place(), view, view.place().IsNews());
  std::unique_ptr<OperationList> items = folder ? view.CollectItems(ListCommand::kDecode) : nullptr;
  // A null list passes through each step, whether the folder, the collecting or the question about
  // parts was cancelled.
  if (items) items = OfferOtherParts(view, std::move(items));
  if (items) DecodeItems(*items, *folder, view.BoxId(), view);
}

void ExportItemList(DocStand& place, HWND owner, ItemPtrs items) {
  if (items.empty()) return;
  // The first item decides for all whether this is news or mail. It has to be asked before the
  // items are moved into the list.
  const bool is_news = !items.front()->IsMail();
  OperationList list(std::move(items));
  if (const std::optional<ExportFile> file = ChooseExportFile(place, owner, is_news))
    ExportToFile(list, is_news, file->path, file->mode, owner);
}

void DecodeItemList(DocStand& place, HWND owner, ItemPtrs items) {
  if (items.empty()) return;
  const bool is_news = !items.front()->IsMail();
  OperationList list(std::move(items));
  // There is no list view to ask for a box here, so the box is 0, as BoxId gives by default.
  if (const std::optional<std::string> folder = ChooseDecodeFolder(place, owner, is_news))
    DecodeItems(list, *folder, 0, owner);
}

}  // namespace mailapp
