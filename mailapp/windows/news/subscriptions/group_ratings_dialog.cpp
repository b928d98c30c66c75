/*
 * Lists each rating service with its categories below it, and shows the description and level of
 * the selected row. Fill builds the list box and rows_ in step, so that a line's index also finds
 * its Row, and ends in ShowRow, which fills the fields and enables the buttons. Adding or removing
 * a service runs Fill again and sets changed_, by which the caller knows that its own ratings are
 * out of date.
 */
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

using namespace rating_control;

constexpr unsigned kRatingsDialog = 3150;
constexpr int kColumns[] = {10, 90};  // of a category and its level, in dialog units

const DialogTable kRatingsTable{
    kRatingsDialog,
    "Newsgroup rating details",
    ServiceFields("Levels"),
    RatingDescription(),
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

// None when the group has no rating from the service, when the rating has no value for this
// category, or when the value is beyond the category's labels. The value passes through an
// unsigned byte: with 5 labels, 4 is the last level, and -1 becomes 255 and counts as unrated.
std::optional<std::size_t> LevelOf(const store::Rating* rating, const store::RatingCategory& category,
                                   std::size_t index) {
  if (!rating || index >= rating->values.size()) return std::nullopt;
  const std::size_t level = std::uint8_t(rating->values[index]);
  return level < category.labels.size() ? std::optional(level) : std::nullopt;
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
  // rows_ points into this list of services, so the shared pointer must be held for as long as the
  // rows are used.
  services_ = GetApp().files().ratings().services();
  list_.ResetContent();
  rows_.clear();
  for (const store::RatingService& service : *services_) {
    // Skipped before either list grows, since a line without its Row would shift all the later
    // ones.
    if (service.deleted) continue;
    list_.AddString(NameOf(service));
    rows_.push_back({&service});
    for (std::size_t index = 0; index < service.categories.size(); index++) {
      const store::RatingCategory& category = service.categories[index];
      rows_.push_back({&service, &category, LevelOf(ratings.Find(service.id), category, index)});
      const std::optional<std::size_t> level = rows_.back().level;
      // The leading tab puts the category at the first tab stop, indented below its service, and
      // the level at the second.
      list_.AddString("\t" + NameOf(category) + "\t" +
                      (level ? category.labels[*level].name : LoadString(text::kUnrated)));
    }
  }
  // Selecting a line from code sends no LBN_SELCHANGE, so ShowRow has to be called. With no
  // services nothing gets selected, and the fields are cleared.
  list_.SetCurSel(0);
  ShowRow();
}

// GetCurSel is negative when nothing is selected. The empty Row returned then has neither service
// nor category, which callers test for.
GroupRatingsDialog::Row GroupRatingsDialog::SelectedRow() const {
  const int index = list_.GetCurSel();
  return index >= 0 && index < int(rows_.size()) ? rows_[index] : Row();
}

// The levels only show how the group is rated.
void GroupRatingsDialog::ShowRow() {
  const Row row = SelectedRow();
  const bool may_change = core::GetUserRights().Has(core::kAlterRatings);
  SetDlgItemText(m_hWnd, kDescription,
                 row.category  ? row.category->description
                 : row.service ? row.service->description
                               : "");
  // A level is set only in the rows of categories, so row.category isn't null where its labels are
  // read.
  SetDlgItemText(m_hWnd, kLevel,
                 row.level      ? row.category->labels[*row.level].description
                 : row.category ? LoadString(text::kNoRatingObtained)
                                : "");
  // Both arguments are empty in a service's own row, and only the level is empty for an unrated
  // category.
  ShowLevels(m_hWnd, row.category, row.level);
  for (unsigned level = 0; level < kMostLevels; level++) ::EnableWindow(GetDlgItem(kFirstLevel + level), false);
  ::EnableWindow(GetDlgItem(kAddService), may_change);
  ::EnableWindow(GetDlgItem(kRemoveService), may_change && row.service && !row.category);
}

void GroupRatingsDialog::OnAddService() {
  if (!AddRatingService(m_hWnd)) return;
  changed_ = true;
  Fill();
}

void GroupRatingsDialog::OnRemoveService() {
  const Row row = SelectedRow();
  // Only a service's own row can be removed, not one of its categories. If RemoveRatingService
  // returns false, the list stays as it was and changed_ isn't set.
  if (!row.service || row.category || !RemoveRatingService(m_hWnd, row.service->id)) return;
  changed_ = true;
  // Fill may leave no service, which disables the Remove button, so the focus goes to the list
  // beforehand.
  list_.SetFocus();
  Fill();
}

}  // namespace mailapp
