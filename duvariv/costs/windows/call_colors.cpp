/*
 * Keeps the text and background colours of the rows, reads them from the settings, lets the user
 * change them and picks the pair for a record. One index serves both colors_ and kSettings, so
 * their order must agree.
 */
#include "duvariv/costs/windows/call_colors.h"

#include <vector>

#include "duvariv/costs/call_log.h"
#include "duvariv/costs/windows/strings.h"
#include "platform/base/resources.h"
#include "uikit/kit_query.h"
#include "uikit/settings/appearance_settings.h"
#include "uikit/settings/color_dialog.h"

namespace duvariv {
namespace {

constexpr COLORREF kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255);

// Pairs stand in the order of CallColors::Use, text before background: kSubtotal is 2 and owns
// entries 4 and 5. A pair added or moved here needs the same change there.
constexpr struct {
  std::string_view key;
  unsigned name;
  COLORREF usual;
} kSettings[] = {
    {"StdTxtCol", text::kCallTextColor, kBlack},          {"StdBkCol", text::kCallBackColor, kWhite},
    {"HiTxtCol", text::kSelectedTextColor, kBlack},       {"HiBkCol", text::kSelectedBackColor, RGB(255, 128, 128)},
    {"StdSubTxtCol", text::kSubtotalTextColor, kWhite},   {"StdSubBkCol", text::kSubtotalBackColor, RGB(0, 128, 128)},
    {"StdSumTxtCol", text::kSummaryTextColor, kWhite},    {"StdSumBkCol", text::kSummaryBackColor, RGB(128, 128, 192)},
    {"HiSubTxtCol", text::kSelectedSumTextColor, kWhite}, {"HiSubBkCol", text::kSelectedSumBackColor, RGB(128, 0, 0)},
};

}  // namespace

CallColors::CallColors(const ProfileStore& settings) {
  for (std::size_t i = 0; i < colors_.size(); ++i)
    colors_[i] = ReadColorSetting(settings, kCostSection, "", kSettings[i].key, kSettings[i].usual);
}

bool CallColors::Choose(HWND owner, ProfileFile& settings) {
  std::vector<ColorEntry> entries;
  // The dialog gets pointers into colors_, so the choices are there when it returns.
  for (std::size_t i = 0; i < colors_.size(); ++i) entries.push_back({.name = kSettings[i].name, .color = &colors_[i]});
  int shown = 0;
  if (!ChooseColors(owner, settings, LoadString(text::kCallCostsTitle), entries, shown)) return false;
  for (std::size_t i = 0; i < colors_.size(); ++i) {
    // A usual colour leaves no key behind; the constructor then falls back on the table.
    if (colors_[i] == kSettings[i].usual)
      settings.DeleteKey(kCostSection, "", kSettings[i].key);
    else
      WriteColorSetting(settings, kCostSection, "", kSettings[i].key, colors_[i]);
  }
  settings.Save();
  return true;
}

RowColors CallColors::Of(const CallRecord& record, bool is_hot) const {
  const RowColors selected = mouse_options.single_click && mouse_options.system_colors
                                 ? RowColors{GetSysColor(COLOR_HIGHLIGHTTEXT), GetSysColor(COLOR_HIGHLIGHT)}
                                 : Pair(record.IsCall() ? kSelectedCall : kSelectedSum);
  if (record.selected) return selected;
  RowColors colors = Pair(record.IsCall() ? kCall : record.IsStoredSummary() ? kSummary : kSubtotal);
  // A hot row borrows the selection's background as its text colour, unless that equals its own
  // background and would hide the text.
  if (is_hot && selected.back != colors.back) colors.text = selected.back;
  return colors;
}

}  // namespace duvariv
