#include "mailapp/windows/news/subscriptions/group_ratings_dialog.h"

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace mailapp {
namespace {

using enum GroupRatingsDialog::Control;

constexpr unsigned kRatingsDialog = 3150;
constexpr int kColumns[] = {10, 120};  // of a category and its level, in dialog units

const DialogTable kRatingsTable{
    kRatingsDialog,
    "Newsgroup rating details",
    layout::Label{"Rating &services and their categories"},
    layout::Row{
        layout::List{kServices}.Lines(9).Width(56).Style(LBS_OWNERDRAWFIXED),
        layout::Buttons{layout::Button{kAddService, "&Add service..."}, layout::Button{kRemoveService, "&Remove..."}}
            .Stacked()},
    layout::Group{"Description", layout::Label{kDescription, ""}.Plain().Lines(3).Grow(),
                  layout::Label{kLevel, ""}.Plain().Lines(3).Grow()},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

store::RatingLabel LevelOf(const store::Rating* rating, const store::RatingCategory& category, std::size_t index) {
  const std::size_t level =
      rating && index < rating->values.size() ? std::uint8_t(rating->values[index]) : store::Rating::kNone;
  if (level < category.labels.size()) return category.labels[level];
  return {LoadString(text::kUnrated), LoadString(text::kNoRatingObtained)};
}

}  // namespace

const MessageMap& GroupRatingsDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnControl(kServices, LBN_SELCHANGE, &GroupRatingsDialog::ShowRow),
                                  OnCommand(kAddService, &GroupRatingsDialog::OnAddService),
                                  OnCommand(kRemoveService, &GroupRatingsDialog::OnRemoveService),
                              }};
  return map;
}

GroupRatingsDialog::GroupRatingsDialog(HWND owner, const store::NewsGroup& group)
    : XModalDialog(kRatingsDialog, owner), group_(group) {}

bool GroupRatingsDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  SetWindowText(core::FormatRes(text::kRatingsOfGroup, group_.name));
  list_.tab_stops().Set(kColumns, true);
  Fill();
  return true;
}

void GroupRatingsDialog::Fill() {
  const store::RatingList ratings = store::ReadGroupRatings(group_.ratings);
  list_.ResetContent();
  rows_.clear();
  for (const auto services = GetApp().files().ratings().services(); const store::RatingService& service : *services) {
    if (service.deleted) continue;
    list_.AddString(service.name.empty() ? service.url : service.name);
    rows_.push_back({service.id, service.description, ""});
    for (std::size_t index = 0; index < service.categories.size(); index++) {
      const store::RatingCategory& category = service.categories[index];
      if (category.labels.empty()) continue;
      const store::RatingLabel level = LevelOf(ratings.Find(service.id), category, index);
      list_.AddString("\t" + (category.name.empty() ? category.transmit_name : category.name) + "\t" + level.name);
      rows_.push_back({0, category.description, level.name + "\n" + level.description});
    }
  }
  list_.SetCurSel(0);
  ShowRow();
}

const GroupRatingsDialog::Row* GroupRatingsDialog::SelectedRow() const {
  const int index = list_.GetCurSel();
  return index >= 0 && index < int(rows_.size()) ? &rows_[index] : nullptr;
}

void GroupRatingsDialog::ShowRow() {
  const Row* row = SelectedRow();
  const bool may_change = core::GetUserRights().Has(core::kAlterRatings);
  SetDlgItemText(m_hWnd, kDescription, row ? row->description : "");
  SetDlgItemText(m_hWnd, kLevel, row ? row->level : "");
  ::EnableWindow(GetDlgItem(kAddService), may_change);
  ::EnableWindow(GetDlgItem(kRemoveService), may_change && row && row->service);
}

void GroupRatingsDialog::OnAddService() {
  if (!AddRatingService(m_hWnd)) return;
  changed_ = true;
  Fill();
}

void GroupRatingsDialog::OnRemoveService() {
  if (!SelectedRow() || !RemoveRatingService(m_hWnd, SelectedRow()->service)) return;
  changed_ = true;
  list_.SetFocus();
  Fill();
}

}  // namespace mailapp
