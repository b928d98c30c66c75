/*
 * Loads the numbered texts from the settings into the list and writes them back, up to the limit.
 */
#include "uikit/lists/history_combo.h"

#include <algorithm>

namespace uikit {

void HistoryCombo::Load(const core::ProfileStore& settings) {
  ResetContent();
  for (int i = 1; i <= limit_; i++) {
    const std::string text = settings.GetString(place_.section, place_.sub_key, Key(i));
    if (!text.empty()) SelectString(text, i);
  }
  SetCurSel(GetCount() ? 0 : -1);
}

void HistoryCombo::Save(core::ProfileStore& settings, bool purge) const {
  const int count = GetCount();
  if (count < 0) return;
  if (purge || count > limit_) {
    // Former keys go first, up to the first missing number, because the loop below only writes as
    // many as the list has.
    for (int i = 1; !settings.GetString(place_.section, place_.sub_key, Key(i)).empty(); i++)
      settings.DeleteKey(place_.section, place_.sub_key, Key(i));
  }
  for (int i = 1; i <= std::min(count, limit_); i++)
    settings.SetString(place_.section, place_.sub_key, Key(i), GetLBText(i - 1));
}

}  // namespace uikit
