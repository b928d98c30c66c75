/*
 * Prices a call by its carrier's tariff, which is loaded on first use and then kept under the
 * carrier's name. Alerts from loading and pricing gather in reports_ until ShowReports shows them.
 */
#include "duvariv/costs/tariff_cache.h"

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "duvariv/costs/strings.h"
#include "duvariv/costs/tariff_files.h"
#include "platform/base/resources.h"

namespace duvariv {

double TariffCache::CallCost(const CallRecord& call) {
  if (call.carrier == kFreeCarrier) return 0;
  if (call.carrier < kFreeCarrier) return kNoCost;
  const std::string carrier = carriers_.NameOf(call.carrier);
  auto found = tariffs_.find(carrier);
  // Empty tariffs are kept too, so a missing file is not looked for again with each call until
  // ForgetMissing drops the entry.
  if (found == tariffs_.end()) found = tariffs_.emplace(carrier, LoadTariff(carrier)).first;
  return found->second.TariffCost(call, reports_);
}

Tariff TariffCache::LoadTariff(const std::string& carrier) {
  const std::string file_name = FindTariffFile(folder_, carrier);
  if (file_name.empty()) return {};
  Tariff tariff(ReadTariffFile(AddTrailingSlash(folder_) + file_name), file_name, reports_);
  if (tariff.empty())
    reports_.push_back({.title = LoadString(text::kNoTariffTitle), .lines = {FormatRes(text::kNoTariff, carrier)}});
  return tariff;
}

void TariffCache::ForgetMissing() {
  std::erase_if(tariffs_, [](const auto& entry) { return entry.second.empty(); });
}

void TariffCache::ShowReports() {
  // The list is emptied before the first alert is shown, so the loop runs over its own copy.
  for (const Alert& report : std::exchange(reports_, {})) GetPrompts().Show(report);
}

}  // namespace duvariv
