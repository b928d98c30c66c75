#include "duvariv/costs/tariff_files.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/file/profile_store.h"
#include "core/file/xfile.h"
#include "duvariv/costs/carrier_table.h"

namespace duvariv {

std::string ReadTariffTitle(std::string_view path) {
  XFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)) return {};
  ProfileStore tariff;
  tariff.Parse(file.ReadAll().value_or(""));
  return tariff.GetString("Title", "", "ident");
}

std::vector<std::string> ListTariffTitles(const std::string& folder) {
  std::vector<std::string> titles;
  for (const std::string& name : FindFileNames(AddTrailingSlash(folder) + "*.CST")) {
    std::string title = ReadTariffTitle(AddTrailingSlash(folder) + name);
    if (!title.empty() && CarrierTable().Find(title) == kCarrierNotFound) titles.push_back(std::move(title));
  }
  std::ranges::sort(titles, LessNoCase());
  return titles;
}

}  // namespace duvariv
