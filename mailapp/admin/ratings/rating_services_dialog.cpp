/*
 * Shows the rating services with their categories, and lets the user set the strongest level
 * allowed in each category. Fill builds the list and rows_ in step; SelectedRow leads from the
 * selection back to a service and perhaps a category, and ShowRow displays it. A click on a level
 * is written to limits_, after which Fill runs again, as it does when a service is added or
 * removed.
 */
#include "mailapp/admin/ratings/rating_services_dialog.h"

#include "core/app/user_rights.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "store/setup/user_files.h"

namespace mailapp {
namespace {

using namespace rating_control;

constexpr unsigned kServicesDialog = 3100;
constexpr int kColumns[] = {10, 90};  // of a category and its level, in dialog units

const DialogTable kServicesTable{
    kServicesDialog,
    "Newsgroup rating services",
    ServiceFields("Strongest level allowed"),
    RatingDescription(),
    layout::Label{"A user must keep within the limits of each of their workgroups, and those of the workgroup 'all'."},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

RatingServicesDialog::RatingServicesDialog(HWND owner, const store::RatingList& limits)
    : XModalDialog(kServicesDialog, owner), limits_(limits) {}

const MessageMap& RatingServicesDialog::Messages() {
  static const MessageMap map{
      XModalDialog::Messages(),
      {
          OnControl(kServices, LBN_SELCHANGE, &RatingServicesDialog::ShowRow),
          OnCommandRange(kFirstLevel, kFirstLevel + kMostLevels - 1, &RatingServicesDialog::OnLevel),
          OnCommand(kAddService, &RatingServicesDialog::OnAddService),
          OnCommand(kRemoveService, &RatingServicesDialog::OnRemoveService),
      }};
  return map;
}

bool RatingServicesDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  list_.tab_stops().Set(kColumns, true);
  // Loaded before Fill, which lists the services held in memory. If the records can't be had,
  // those stay as they are.
  if (const auto records = GetApp().installation().news->LoadRatings()) GetApp().files().ratings().Load(*records);
  Fill(0);
  return true;
}

void RatingServicesDialog::Fill(int selected) {
  GetApp().files().ratings().Prune(limits_);
  // rows_ points into these services, so services_ must hold them for as long as the rows are in
  // use, and both must be renewed together.
  services_ = GetApp().files().ratings().services();
  list_.ResetContent();
  rows_.clear();
  for (const store::RatingService& service : *services_) {
    // Services and categories that are passed over make list rows differ from their indexes, hence
    // the need for rows_.
    if (service.deleted) continue;
    list_.AddString(NameOf(service));
    rows_.push_back({&service, {}});
    for (std::size_t index = 0; index < service.categories.size(); index++) {
      const store::RatingCategory& category = service.categories[index];
      // LevelOf takes the number of labels less one, which would wrap around for an empty
      // category.
      if (category.labels.empty()) continue;
      rows_.push_back({&service, index});
      list_.AddString("\t" + NameOf(category) + "\t" + category.labels[LevelOf(rows_.back())].name);
    }
  }
  list_.SetCurSel(selected);
  ShowRow();
}

const RatingServicesDialog::Row* RatingServicesDialog::SelectedRow() const {
  const int index = list_.GetCurSel();
  return index >= 0 && index < int(rows_.size()) ? &rows_[std::size_t(index)] : nullptr;
}

// A category without a limit allows its strongest level.
std::size_t RatingServicesDialog::LevelOf(const Row& row) const {
  const std::size_t strongest = row.service->categories[*row.category].labels.size() - 1;
  const store::Rating* limit = limits_.Find(row.service->id);
  if (!limit || *row.category >= limit->values.size()) return strongest;
  // The byte is read as unsigned, so 0xFF counts as 255 and not as -1. With four labels the
  // strongest is 3: 255 gives 3, and 1 stays 1.
  return std::min<std::size_t>(std::uint8_t(limit->values[*row.category]), strongest);
}

void RatingServicesDialog::ShowRow() {
  const Row* row = SelectedRow();
  const store::RatingCategory* category = row && row->category ? &row->service->categories[*row->category] : nullptr;
  SetDlgItemText(m_hWnd, kDescription, category ? category->description : row ? row->service->description : "");
  SetDlgItemText(m_hWnd, kLevel, category ? category->labels[LevelOf(*row)].description : "");
  ShowLevels(m_hWnd, category, category ? std::optional(LevelOf(*row)) : std::nullopt);
  // Adding needs only the right, but removing also needs the row of a service itself, not of a
  // category.
  const bool may_change = core::GetUserRights().Has(core::kAlterRatings);
  ::EnableWindow(GetDlgItem(kAddService), may_change);
  ::EnableWindow(GetDlgItem(kRemoveService), may_change && row && !category);
}

void RatingServicesDialog::OnLevel(UINT button) {
  const Row* row = SelectedRow();
  store::Rating* limit = row && row->category ? limits_.Find(row->service->id) : nullptr;
  // A limit is found only for a category's row, so past this line both the row and its category
  // exist.
  if (!limit) return;
  // The stored values may be fewer than the categories; those added here get no limit of their
  // own.
  limit->values.resize(row->service->categories.size(), char(store::Rating::kNone));
  // Button 3112 gives level 2.
  limit->values[*row->category] = char(button - kFirstLevel);
  // Fill clears rows_, so `row` can't be used after this.
  Fill(list_.GetCurSel());
}

void RatingServicesDialog::OnAddService() {
  if (AddRatingService(m_hWnd)) Fill(0);
}

void RatingServicesDialog::OnRemoveService() {
  if (!SelectedRow() || !RemoveRatingService(m_hWnd, SelectedRow()->service->id)) return;
  // Fill may disable the Remove button, for instance when no service is left, so the focus has to
  // leave it first.
  list_.SetFocus();
  Fill(0);
}

}  // namespace mailapp
