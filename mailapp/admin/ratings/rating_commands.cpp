// "Add service..." and "Remove..." of the rating dialogs.
#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/ratings/rating_fields.h"
#include "mailapp/admin/ratings/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {

// The user's right is checked before the file dialog opens. True means that a file was chosen and
// loaded; a refusal, Cancel and a failed load all give false.
bool AddRatingService(HWND owner) {
  if (!core::GetUserRights().Check(core::kAlterRatings, text::kRatingServicesTitle)) return false;
  uikit::XFileDialog dialog(owner, LoadString(text::kAddRatingServiceTitle),
                            {.types = {uikit::kRatingsFiles}, .flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  return dialog.Run({.folder = GetIdentityDefaults().home_folder}) != uikit::FileChoice::kCancelled &&
         GetApp().files().ratings().LoadFile(dialog.GetPathName(), *GetApp().installation().news);
}

bool RemoveRatingService(HWND owner, std::uint32_t id) {
  store::RatingServices& services = GetApp().files().ratings();
  // A service that is no longer there ends the call before the rights are checked or a question is
  // asked.
  const std::optional<store::RatingService> service = services.Find(id);
  if (!service || !core::GetUserRights().Check(core::kAlterRatings, text::kRatingServicesTitle)) return false;
  const std::string question = core::FormatRes(text::kAskRemoveRatingService, NameOf(*service));
  // Delete runs only after a Yes, and its result becomes the answer. The callers can thus take
  // false to mean that their list needn't be filled again.
  return uikit::AlertAskId(owner, text::kRatingServicesTitle, question) == IDYES &&
         services.Delete(id, *GetApp().installation().news);
}

}  // namespace mailapp
