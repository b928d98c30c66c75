#include "store/setup/salvage_steps.h"

#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "platform/base/resources.h"
#include "store/records/text_key.h"
#include "store/setup/strings.h"

namespace store {

bool PrepareSpool(const std::string& path, RecordEngine& engine) {
  if (!PathExists(path)) return ReportSalvageFailure(path, text::kNoSpoolToSalvage);
  XFile probe;
  DWORD error = 0;
  if (!probe.Open(path, GENERIC_READ, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error))
    return ReportSalvageFailure(path,
                                error == ERROR_SHARING_VIOLATION ? text::kSalvageNeedsFiles : text::kSpoolUnreadable);
  probe.Abort();

  IndexedFile spool(engine);
  if (!spool.Open(path, 0, kSalvageFlags, 0)) return ReportSalvageFailure(path, text::kSpoolUnreadable);
  spool.Abandon();
  return true;
}

unsigned CountMissingTexts(BaseFile& base, const std::set<std::uint32_t>& found) {
  std::set<std::uint32_t> missing;
  TextKey key;
  for (Found at = key.Seek(base, kTextIndex); at == Found::kFound; at = key.Next(base, kTextIndex))
    if (!found.contains(key.message())) missing.insert(key.message());
  return static_cast<unsigned>(missing.size());
}

bool ReportSalvageFailure(const std::string& path, unsigned reason) {
  GetPrompts().Show({.title = LoadString(text::kSalvageFailedTitle), .lines = {path, LoadString(reason)}});
  return false;
}

}  // namespace store
