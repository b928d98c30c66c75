/*
 * Finds tariffs by the title inside the text, not by the name of the file, so a lookup reads and
 * parses the files of the folder one after the other until it can decide. A file that can't be
 * read has no title and is passed over.
 */
#include "duvariv/costs/tariff_files.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/file/profile_store.h"
#include "core/file/xfile.h"
#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/file_stamp.h"

namespace duvariv {
namespace {

constexpr char kTariffFiles[] = "*.CST";

std::string ReadTariffText(std::string_view path) {
  XFile file;
  DWORD error = 0;
  const bool is_open = file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error);
  return is_open ? file.ReadAll().value_or("") : "";
}

std::string TitleOf(const ProfileStore& tariff) { return tariff.GetString("Title", "", "ident"); }

}  // namespace

ProfileStore ReadTariffFile(std::string_view path) {
  ProfileStore tariff;
  tariff.Parse(ReadTariffText(path));
  return tariff;
}

std::string ReadTariffTitle(std::string_view path) { return TitleOf(ReadTariffFile(path)); }

std::string FindTariffFile(const std::string& folder, std::string_view carrier) {
  std::string installed;
  // An empty name would match the files that have no title.
  if (carrier.empty()) return installed;
  for (const std::string& name : FindFileNames(AddTrailingSlash(folder) + kTariffFiles)) {
    const std::string text = ReadTariffText(AddTrailingSlash(folder) + name);
    ProfileStore tariff;
    tariff.Parse(text);
    if (!EqualsNoCase(TitleOf(tariff), carrier)) continue;
    // Text without a valid stamp is the user's own and ends the search; a stamped match is kept
    // back in case such a file follows.
    if (!ReadStamp(text)) return name;
    if (installed.empty()) installed = name;
  }
  return installed;
}

std::vector<std::string> ListTariffTitles(const std::string& folder) {
  std::vector<std::string> titles;
  for (const std::string& name : FindFileNames(AddTrailingSlash(folder) + kTariffFiles)) {
    std::string title = ReadTariffTitle(AddTrailingSlash(folder) + name);
    // A new CarrierTable knows just the built-in names, so a title it finds is one of those.
    if (!title.empty() && CarrierTable().Find(title) == kCarrierNotFound) titles.push_back(std::move(title));
  }
  std::ranges::sort(titles, LessNoCase());
  // Neighbours alone are compared here, so titles that differ in case must have been sorted
  // together first.
  titles.erase(std::ranges::unique(titles, EqualsNoCase).begin(), titles.end());
  return titles;
}

}  // namespace duvariv
