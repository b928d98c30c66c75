/*
 * Lets the user change a set of named colours in the system colour dialog. The dialog works on
 * copies, and only OK brings back the colours, the chosen entry and the custom colours. The custom
 * colours are saved to the settings file here, while storing the entries' colours is left to the
 * caller.
 */
#include "uikit/settings/color_dialog.h"

#include "core/base/format.h"
#include "platform/base/resources.h"
#include "uikit/settings/appearance_settings.h"
#include "uikit/settings/strings.h"

namespace uikit {
namespace {

bool Run(SystemDialog<CColorDialog>& dialog, HWND owner, ProfileFile& settings, std::string_view name) {
  dialog.owner = owner;
  dialog.title = FormatRes(text::kColourSelectionTitle, name);
  dialog.custom_colors = LoadCustomColors(settings);
  if (dialog.DoModal() != IDOK) return false;
  SaveCustomColors(settings, dialog.custom_colors);
  settings.Save();
  return true;
}

}  // namespace

bool ChooseColors(HWND owner, ProfileFile& settings, std::string_view name, std::span<const ColorEntry> entries,
                  int& chosen) {
  if (entries.empty()) return false;
  SystemDialog<CColorDialog> dialog;
  // Each entry's color must point to a value; a detail of 0 adds no second part to the name.
  for (const ColorEntry& entry : entries)
    dialog.entries.push_back(
        {LoadString(entry.name) + (entry.detail ? " : " + LoadString(entry.detail) : ""), *entry.color});
  // An index out of range, such as -1, selects the first entry.
  dialog.entry = chosen >= 0 && chosen < int(entries.size()) ? chosen : 0;
  dialog.color = dialog.entries[size_t(dialog.entry)].color;
  if (!Run(dialog, owner, settings, name)) return false;
  for (size_t i = 0; i < entries.size(); i++) *entries[i].color = dialog.entries[i].color;
  chosen = dialog.entry;
  return true;
}

}  // namespace uikit
