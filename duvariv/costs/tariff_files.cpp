#include "duvariv/costs/tariff_files.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/file/profile_store.h"
#include "core/file/xfile.h"
#include "duvariv/costs/carrier_table.h"

namespace duvariv {
namespace {

constexpr char kTariffFiles[] = "*.CST";

}  // namespace

ProfileStore ReadTariffFile(std::string_view path) {
  XFile file;
  ProfileStore tariff;
  DWORD error = 0;
  if (file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error))
    tariff.Parse(file.ReadAll().value_or(""));
  return tariff;
}

std::string ReadTariffTitle(std::string_view path) { return ReadTariffFile(path).GetString("Title", "", "ident"); }

std::string FindTariffFile(const std::string& folder, std::string_view carrier) {
  if (carrier.empty()) return {};
  for (const std::string& name : FindFileNames(AddTrailingSlash(folder) + kTariffFiles))
    if (EqualsNoCase(ReadTariffTitle(AddTrailingSlash(folder) + name), carrier)) return name;
  return {};
}

std::vector<std::string> ListTariffTitles(const std::string& folder) {
  std::vector<std::string> titles;
  for (const std::string& name : FindFileNames(AddTrailingSlash(folder) + kTariffFiles)) {
    std::string title = ReadTariffTitle(AddTrailingSlash(folder) + name);
    if (!title.empty() && CarrierTable().Find(title) == kCarrierNotFound) titles.push_back(std::move(title));
  }
  std::ranges::sort(titles, LessNoCase());
  titles.erase(std::ranges::unique(titles, EqualsNoCase).begin(), titles.end());
  return titles;
}

}  // namespace duvariv
