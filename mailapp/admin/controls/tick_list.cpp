/*
 * Keeps the ticked values in ticked_, and shows them as check marks while the list has a window.
 * SetChoices stores them, Attach fills the rows, and GetTicked and Exchange read the marks back.
 * SeatList builds its choices from the installation's users and workgroups and leaves the rest to
 * TickList.
 */
#include "mailapp/admin/controls/tick_list.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/admin/controls/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "platform/base/letters.h"
#include "store/records/id_list.h"
#include "store/records/installation.h"

namespace mailapp {
namespace {

bool SortsBefore(const TickList::Choice& a, const TickList::Choice& b) { return ::CompareNoCase(a.text, b.text) < 0; }

}  // namespace

layout::List TickListField(unsigned id) { return layout::List{id}.Style(LBS_OWNERDRAWFIXED); }

void TickList::SetChoices(std::vector<Choice> choices, Values ticked) {
  choices_ = std::move(choices);
  ticked_ = std::move(ticked);
  if (attached_) Fill();
}

const TickList::Values& TickList::GetTicked() {
  // Without filled rows there are no marks to read, and the stored values are the answer.
  if (!attached_ || !m_hWnd) return ticked_;
  // Row numbers serve as indexes into choices_, so the list must keep the order in which Fill adds
  // them. Values outside choices_ aren't touched.
  for (std::size_t row = 0; row < choices_.size(); row++) {
    if (IsChecked(int(row)))
      store::AddIds(ticked_, {choices_[row].value});
    else
      std::erase(ticked_, choices_[row].value);
  }
  return ticked_;
}

void TickList::Attach() {
  TrackListBox::Attach();
  attached_ = true;
  Fill();
}

void TickList::Exchange(CDataExchange* exchange) {
  TrackListBox::Exchange(exchange);
  // Called for its effect on ticked_: the marks must be read while the window still exists.
  GetTicked();
}

void TickList::Fill() {
  ResetContent();
  for (unsigned row = 0; row < choices_.size(); row++)
    AddItem(choices_[row].text, row, store::ContainsId(ticked_, choices_[row].value));
}

SeatList::SeatList(uikit::FieldOwner& owner, unsigned id, Shows shows, const store::Seats& ticked)
    : TickList(owner, id) {
  const auto lists = GetApp().installation().seats->lists();
  std::vector<Choice> choices;
  for (const store::User& user : lists->users) choices.push_back({user.name, user.seat});
  std::ranges::sort(choices, SortsBefore);
  if (shows == Shows::kUsersAndWorkgroups) {
    for (const store::Workgroup& group : lists->workgroups)
      choices.push_back({core::FormatRes(text::kWorkgroupChoice, group.name), group.number});
    // Only the part behind the users is sorted: with three users, it begins at index 3.
    std::sort(choices.begin() + std::ssize(lists->users), choices.end(), SortsBefore);
  }
  // TickList would keep an unknown seat ticked, and GetSeats would return it. With kUsers, this
  // drops workgroups as well.
  Values known;
  for (const std::uint16_t seat : ticked)
    if (std::ranges::count(choices, seat, &Choice::value)) known.push_back(seat);
  SetChoices(std::move(choices), std::move(known));
}

store::Seats SeatList::GetSeats() {
  store::Seats seats;
  for (const std::uint32_t seat : GetTicked()) seats.push_back(std::uint16_t(seat));
  return seats;
}

std::string DescribeSeats(const store::Seats& seats) {
  std::string names;
  // A seat without a description is skipped along with its comma.
  for (const std::uint16_t seat : seats)
    if (const std::string name = GetApp().installation().seats->DescribeSeat(seat); !name.empty())
      names += (names.empty() ? "" : ", ") + name;
  return names;
}

}  // namespace mailapp
