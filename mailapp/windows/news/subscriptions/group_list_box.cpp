/*
 * Shows the newsgroups that a server mask selects, and swaps the list's model when the user
 * chooses another mask. The radio buttons and the server combo box both end in SetMask, which
 * builds a new NewsgroupListModel, places the tab stops for it and words the label. Each of these
 * paths then calls OnSelectionChanged, so that the dialog's buttons follow the new selection. Show
 * has to come first, as it attaches the list and sets the first model.
 */
#include "mailapp/windows/news/subscriptions/group_list_box.h"

#include <algorithm>
#include <utility>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "mailapp/windows/news/subscriptions/group_ratings_dialog.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace group_control;

// The user is told once in a run of the program.
void WarnIfOutOfDate(HWND owner) {
  // The flag is set only when the warning is shown. As long as no server waits for a refresh,
  // later calls look at the servers again.
  static bool has_warned = false;
  const auto waits = [](const store::NewsServer& server) {
    return server.is_enabled && server.refresh_groups && !server.host.empty();
  };
  if (has_warned || std::ranges::none_of(LoadNewsServers(), waits)) return;
  has_warned = true;
  uikit::AlertInfoId(owner, text::kAllGroupsTitle, uikit::AlertRequest(text::kListOutOfDate));
}

}  // namespace

const MessageMap& GroupListBox::Messages() {
  static const MessageMap map{EntryListBox::Messages(),
                              {
                                  OnCommandRange(kShowSubscribed, kShowAll, &GroupListBox::OnDisplay),
                                  OnControl(kServer, CBN_SELCHANGE, &GroupListBox::OnServer),
                                  OnCommand(kRatings, &GroupListBox::OnRatings),
                                  OnUpdate(kRatings, &GroupListBox::OnUpdateRatings),
                              }};
  return map;
}

GroupListBox::GroupListBox(CWnd& dialog, uikit::FieldOwner& fields, Choice choice)
    : EntryListBox(fields, kGroups, {.multiple = true}), dialog_(dialog), choice_(choice) {
  if (choice == Choice::kServer)
    servers_ = std::make_unique<ServerCombo>(fields, kServer, ServerCombo::AllServers::kOffered);
}

// model_ is destroyed before the base class is, so a list that still has its window must let go of
// the model here.
GroupListBox::~GroupListBox() {
  if (m_hWnd) SetModel(nullptr);
}

layout::Column GroupListBox::Layout(int lines, int width) {
  constexpr int kRatingsWidth = 9;
  return {layout::Row{layout::Label{"Ratings"}.Width(kRatingsWidth), layout::Label{kLabel, "Newsgroups"}.Grow()},
          layout::List{kGroups}.Multiple().Lines(lines).Width(width).Style(LBS_OWNERDRAWFIXED)};
}

// The list is attached before SetMask, which measures its window and gives it the model. A name
// can be selected only after that, when there are rows to search.
void GroupListBox::Show(std::uint8_t server_mask, const std::string& selected) {
  if (servers_) servers_->Fill(kGroupsOfAllServers, std::nullopt);
  if (choice_ == Choice::kSubscribedOrAll) {
    ::SendMessage(dialog_.GetDlgItem(server_mask == kSubscribedGroups ? kShowSubscribed : kShowAll), BM_SETCHECK, true);
    ::EnableWindow(dialog_.GetDlgItem(kShowAll), core::GetUserRights().Has(core::kAdministrateNewsgroups));
  }
  AttachList();
  SetMask(server_mask);
  if (!selected.empty()) SelectByText(selected, false);
  OnSelectionChanged();
}

void GroupListBox::SetMask(std::uint8_t server_mask) {
  // Asking for the mask already shown keeps the model with what it has loaded. A held model stays
  // too, whatever mask is asked for.
  if (model_ && (model_->server_mask() == server_mask || model_->IsHeld())) return;
  if (server_mask != kSubscribedGroups) WarnIfOutOfDate(dialog_);
  // `former` keeps the old model alive to the end of the function, so the list never points to a
  // destroyed one before SetModel hands it the new one. PlaceColumns reads the mask from model_,
  // and so comes after the exchange.
  const auto former = std::exchange(model_, std::make_unique<NewsgroupListModel>(server_mask));
  PlaceColumns();
  SetModel(model_.get());

  const std::optional<unsigned> count = model_->RowCount();
  // An unknown count isn't equal to 0, so it counts as having groups. The label for an empty list
  // needs a count that is known to be zero.
  const bool has_groups = NewsgroupListModel(kGroupsOfAllServers).RowCount() != 0u;
  const unsigned label = !has_groups                        ? text::kNoGroupsYet
                         : server_mask == kSubscribedGroups ? text::kSubscribedGroupsLabel
                         : count                            ? text::kAllGroupsCounted
                                                            : text::kAllGroupsLabel;
  SetDlgItemText(dialog_, kLabel, core::FormatRes(label, count.value_or(0)));
}

// The names stand below the label, and the mark of a subscribed group at the right edge.
void GroupListBox::PlaceColumns() {
  std::vector<int> stops{ScreenToClient({::GetWindowRect(dialog_.GetDlgItem(kLabel)).left, 0}).x};
  if (model_->server_mask() != kSubscribedGroups) {
    const CClientDC dc(m_hWnd);
    SelectObject(dc, GetFont());
    // The client area already leaves out a scroll bar that is there. If there is none yet, its
    // width is kept free, so that the mark stays visible when one appears: 300 wide, with a bar of
    // 17 and a mark of 23, puts the stop at 260.
    const int bar = GetStyle() & WS_VSCROLL ? 0 : GetSystemMetrics(SM_CXVSCROLL);
    stops.push_back(GetClientRect().right - bar - GetTextExtent(dc, LoadString(text::kSubscribedMark) + "  ").cx);
  }
  tab_stops().Set(stops, false);
}

std::vector<std::string> GroupListBox::SelectedNames() {
  std::vector<std::string> names;
  if (model_)
    for (const RowMark& row : GetSelectedRows()) names.push_back(row.name);
  return names;
}

void GroupListBox::OnDisplay(UINT button) {
  SetMask(button == kShowSubscribed ? kSubscribedGroups : kGroupsOfAllServers);
  OnSelectionChanged();
}

void GroupListBox::OnServer() {
  const std::optional<std::uint8_t> server = servers_->GetServer();
  // Each server has one bit in the mask: server 3 gives 8. No server chosen means the groups of
  // all.
  SetMask(server ? std::uint8_t(1 << *server) : kGroupsOfAllServers);
  OnSelectionChanged();
  SetFocus();
}

void GroupListBox::OnRatings() {
  const std::vector<std::string> names = SelectedNames();
  const std::optional<store::NewsGroup> group = names.size() == 1 ? FindGroup(names.front()) : std::nullopt;
  if (!group) return;
  GroupRatingsDialog dialog(dialog_, *group);
  dialog.DoModal();
  // The rows show ratings by service, so their texts are out of date once services were added or
  // removed.
  if (dialog.has_changed()) Reload();
}

}  // namespace mailapp
