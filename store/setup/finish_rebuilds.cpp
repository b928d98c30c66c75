/*
 * Puts rebuilt mail or news files in place through RebuiltFiles, and passes it a callback that
 * fits the remaining files to the new base: SalvageAddresses for mail, AttachMarks for news. If a
 * step fails, the result is that of ReportSalvageFailure.
 */
#include "store/setup/finish_rebuilds.h"

#include "core/file/path_names.h"
#include "store/news/group_files.h"
#include "store/news/user_news_file.h"
#include "store/records/seat_numbers.h"
#include "store/setup/address_salvage.h"
#include "store/setup/rebuilt_files.h"
#include "store/setup/salvage_steps.h"
#include "store/setup/strings.h"
#include "store/spool/news_spool.h"

namespace store {
namespace {

// The articles have kept their numbers. A user whose marks can't be taken over begins with new ones when he signs on.
bool AttachMarks(const DataPaths& paths, RecordEngine& engine) {
  NewsBase base(engine);
  GroupFiles groups(base, paths.news, engine);
  NewsSpool spool(groups, engine);
  UserNewsFile marks(engine);
  // One object serves all users in turn, so it is closed after each successful Attach.
  if (!base.Open(paths.NewsBase(), IndexedFile::kCommit, spool)) return false;
  for (unsigned user = 1; user <= kLastUser; ++user) {
    const std::string path = paths.UserFolder(user) + "USERNEWS";
    if (PathExists(path) && marks.Attach(path, base)) static_cast<void>(marks.Close());
  }
  // Only a base that can't be opened or closed makes this fail; a user's file that can't be
  // attached doesn't.
  return base.Close();
}

}  // namespace

bool FinishMailRebuild(const DataPaths& paths, RecordEngine& engine) {
  const auto attach = [&] { return SalvageAddresses(paths, engine).has_value(); };
  // The address book goes first, and if that fails the mail base isn't touched.
  return (RebuiltFiles(paths.mail, "ADDRBOOK").PutInPlace() &&
          RebuiltFiles(paths.mail, "MAILBASE").PutInPlace(attach)) ||
         ReportSalvageFailure(paths.mail, text::kSalvageNotPutInPlace);
}

bool FinishNewsRebuild(const DataPaths& paths, RecordEngine& engine) {
  return RebuiltFiles(paths.news, "NEWSBASE").PutInPlace([&] { return AttachMarks(paths, engine); }) ||
         ReportSalvageFailure(paths.news, text::kSalvageNotPutInPlace);
}

}  // namespace store
