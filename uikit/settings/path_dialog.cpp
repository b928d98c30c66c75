#include "uikit/settings/path_dialog.h"

#include "platform/base/resources.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/settings/strings.h"

namespace uikit {

bool ChoosePath(HWND owner, std::string& path, std::string_view title) {
  SystemDialog<CFileDialog> dialog;
  dialog.owner = owner;
  dialog.title = title.empty() ? LoadString(text::kSelectPathTitle) : std::string(title);
  dialog.choose_folder = true;
  dialog.folder = path;
  if (dialog.DoModal() != IDOK) return false;
  path = dialog.path;
  return true;
}

}  // namespace uikit
