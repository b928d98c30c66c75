/*
 * Keeps the modem, ISDN, point of presence and number controls in step with a connection and its
 * access script. The lists behind the combo boxes are held in the same order as their entries, so
 * a selected index leads straight to a modem or a number. Each change of script or ISDN compiles
 * the script's header again for its points of presence, and then enables the controls to match.
 */
#include "duvariv/dial/windows/line_fields.h"

#include <algorithm>

#include "duvariv/dial/connections/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

// The order matters. FillPops reads the ISDN box and fills in a number only if the field is empty,
// so a stored number wins over the script's. FillModemCombo comes last, as it enables the controls
// by the new pops_.
void LineFields::Show(const ConnectionEntry& connection) {
  const auto entry = connection.is_direct ? std::nullopt : configuration_.dialler->FindEntry(connection.name);
  script_ = connection.access_script;
  controls_.isdn.SetCheck(connection.is_isdn);
  controls_.number.SetText(entry ? entry->number : "");
  FillPops(connection.point_of_presence);
  FillModemCombo(connection.is_direct ? std::nullopt : std::optional(entry ? entry->modem : ""));
}

// None selects the direct connection, and an unknown name the first modem.
void LineFields::FillModemCombo(const std::optional<std::string>& selected) {
  modems_ = configuration_.dialler ? configuration_.dialler->ListModems() : std::vector<std::string>();
  controls_.modem.ResetContent();
  for (const std::string& modem : modems_) controls_.modem.AddString(modem);
  controls_.modem.AddString(LoadString(text::kDirectConnection));
  const auto place = selected ? std::ranges::find(modems_, *selected) : modems_.end();
  // With modems A and B, the direct connection is at 2. None gives 2, "B" gives 1 and an unknown
  // name gives 0.
  controls_.modem.SetCurSel(selected && place == modems_.end() ? 0 : static_cast<int>(place - modems_.begin()));
  OnModemChosen();
}

void LineFields::FillPops(const std::string& selected) {
  // Only the header is compiled, so no real user is needed. A script that doesn't compile counts
  // as one without points of presence.
  ScriptUser nobody;
  const auto header = ScriptFile(configuration_, script_, nobody)
                          .Compile(RunMode::kHeader, {.is_isdn = controls_.isdn.GetCheck() != 0});
  pops_ = header ? header->points_of_presence : std::vector<PointOfPresence>();
  controls_.pop.ResetContent();
  for (const PointOfPresence& pop : pops_) controls_.pop.AddString(pop.name);
  const auto place = std::ranges::find_if(pops_, [&](const auto& pop) { return EqualsNoCase(pop.name, selected); });
  if (place != pops_.end()) controls_.pop.SetCurSel(static_cast<int>(place - pops_.begin()));
  if (controls_.number.GetText().empty()) OnPopChosen();
}

void LineFields::InstallModem(HWND owner) {
  if (!configuration_.dialler || !configuration_.dialler->InstallModem(owner)) return;
  SelectNewModem();
  controls_.modem.SetFocus();  // Enter goes on now
}

void LineFields::OfferToInstall(HWND owner, const std::string& missing) {
  if (configuration_.dialler->OfferToInstall(owner, missing, Dialler::OtherWay::kSelectModem)) SelectNewModem();
}

// Compares the dialler's new list with the old modems_, so it must do so before FillModemCombo
// replaces them. With several new modems the last one wins; with none, the present choice stays if
// it is a modem.
void LineFields::SelectNewModem() {
  std::string selected = Modem();
  for (const std::string& modem : configuration_.dialler->ListModems())
    if (!std::ranges::count(modems_, modem)) selected = modem;
  FillModemCombo(selected);
}

void LineFields::OnModemChosen() {
  controls_.isdn.EnableWindow(!IsDirect());
  controls_.pop.EnableWindow(!IsDirect() && !pops_.empty());
  controls_.number.EnableWindow(!IsDirect());
}

void LineFields::OnPopChosen() {
  if (const int index = controls_.pop.GetCurSel(); index >= 0) controls_.number.SetText(pops_.at(index).number);
}

void LineFields::OnIsdnChanged() {
  // A number from the old list must go, or FillPops would keep it. One typed for a script without
  // such a list stays.
  if (!pops_.empty()) controls_.number.SetText("");
  FillPops(Pop());
  OnModemChosen();
}

void LineFields::ChangeScript(const std::string& script) {
  script_ = script;
  const bool had_pops = !pops_.empty();
  FillPops("");
  if (had_pops || !pops_.empty()) controls_.number.SetText("");
  // SetCurSel returns 0 only if there is a first entry; on an empty list it fails with a negative
  // value.
  if (controls_.pop.SetCurSel(0) == 0) OnPopChosen();
  OnModemChosen();
}

std::string LineFields::Pop() const {
  const int index = controls_.pop.GetCurSel();
  return index < 0 ? "" : pops_.at(index).name;
}

}  // namespace duvariv
