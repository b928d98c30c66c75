/*
 * Offers the age limits as radio buttons and stores the marked one on OK. Choice i, its control
 * kFirstChoice + i, its caption and kLimits[i] belong together, so all must keep the same order.
 */
#include "games/setup/parental/age_limit_dlg.h"

#include "outside/languages/english/setup.h"

namespace games {

const MessageMap& CAgeLimitDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(), {OnCommand(kOkButton, &CAgeLimitDlg::OnOK)}};
  return map;
}

skin::Form CAgeLimitDlg::Layout() {
  using namespace skin;
  constexpr unsigned kCaptions[] = {text::kAgeUpTo10, text::kAgeUpTo14, text::kAgeUpTo17, text::kAgeAdult};
  // A stored 0 is shown as adult, and OK then stores 99.
  const DWORD limit = settings().parental.allowed_rating ? settings().parental.allowed_rating : kAdult;
  Items parts{Note(text::kAgeNote)};
  for (unsigned i = 0; i < choices_.size(); i++) {
    choices_[i].SetValue(kLimits[i] == limit);
    parts.push_back(Put(choices_[i], kFirstChoice + i, kCaptions[i]));
    parts.back().focused = choices_[i].GetValue();
  }
  return Popup(Title(text::kAgeTitle), std::move(parts), {Button(kOkButton, text::kOk).Default()});
}

void CAgeLimitDlg::OnOK() {
  // If no choice is marked, the stored limit stays as it was.
  for (std::size_t i = 0; i < choices_.size(); i++)
    if (choices_[i].GetValue()) settings().parental.allowed_rating = kLimits[i];
  SendQuit(0);
}

}  // namespace games
