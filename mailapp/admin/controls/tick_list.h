// Lists in which the user ticks tags, users or workgroups. They keep their values without a window, too.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/dialogs/dialog_table.h"
#include "store/admin/seat_tables.h"
#include "uikit/lists/track_list_box.h"

namespace mailapp {

layout::List TickListField(unsigned id);  // for the dialog's table

class TickList : public uikit::TrackListBox {
 public:
  struct Choice {
    std::string text;
    std::uint32_t value = 0;
  };
  using Values = std::vector<std::uint32_t>;

  TickList(uikit::FieldOwner& owner, unsigned id) : TrackListBox(owner, id) {}

  // Ticked values that aren't among the choices stay ticked, unseen.
  void SetChoices(std::vector<Choice> choices, Values ticked);
  const Values& GetTicked();

  void Attach() override;
  void Exchange(CDataExchange* exchange) override;

 private:
  void Fill();

  std::vector<Choice> choices_;
  Values ticked_;
  bool attached_ = false;
};

// The installation's users, by name, and perhaps its workgroups behind them. Seats that no longer exist are dropped.
class SeatList : public TickList {
 public:
  enum class Shows { kUsers, kUsersAndWorkgroups };
  SeatList(uikit::FieldOwner& owner, unsigned id, Shows shows, const store::Seats& ticked);

  store::Seats GetSeats();
};

// "ann, guest, family"
std::string DescribeSeats(const store::Seats& seats);

}  // namespace mailapp
