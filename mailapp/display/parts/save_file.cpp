/*
 * Asks where to save the data of a part, and writes it there. The two steps are separate, so a
 * caller goes on to SavePartData only with a path from ChooseSaveFile, which returns none when the
 * user cancels.
 */
#include "mailapp/display/parts/save_file.h"

#include "core/base/busy_cursor.h"
#include "core/base/text.h"
#include "core/file/saved_file.h"
#include "mailapp/display/part_host.h"
#include "mailapp/display/parts/part_view.h"
#include "mailapp/display/parts/strings.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {

std::optional<std::string> ChooseSaveFile(const PartContext& context, const SaveProposal& proposal) {
  uikit::XFileDialog dialog(
      context.owner(), LoadString(text::kFileSelection),
      {.types = proposal.types, .save = true, .flags = OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_NOREADONLYRETURN});
  const std::string extension = core::ToLower(proposal.extension);
  // The part's own type goes to the front: "PDF" gives the pattern "*.pdf".
  if (!extension.empty())
    dialog.types.insert(dialog.types.begin(), {proposal.type_name + "(*." + extension + ")", "*." + extension});

  const bool has_name = !proposal.name.empty();
  // A full name is taken as it is, without an extension added. Otherwise the stem is offered with
  // the extension.
  if (dialog.Run({.name = has_name ? proposal.name : proposal.stem,
                  .extension = has_name ? "" : extension,
                  .folder = context.host.GetExportPath(),
                  .digits = proposal.digits,
                  .is_whole_name = has_name}) == uikit::FileChoice::kCancelled)
    return std::nullopt;
  // Reached only after a choice, so cancelling keeps the former folder.
  context.host.SetExportPath(dialog.GetFolder());
  return dialog.GetPathName();
}

bool SavePartData(message::PartData& data, const std::string& path, LineEnds line_ends) {
  const core::BusyCursor busy;
  core::XFile file;
  core::SavedFile saved(file);
  // Finish runs only if opening and writing both succeeded.
  return saved.Open(path, core::SaveMode::kReplace) &&
         (line_ends == LineEnds::kCrLf ? data.SaveWithCRLF(file) : data.Save(file)) && saved.Finish();
}

}  // namespace mailapp
