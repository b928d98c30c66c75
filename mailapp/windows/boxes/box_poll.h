// Looks for what other programs have changed in the mail base, and tells the windows.
#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "mailapp/windows/boxes/tray_notices.h"

namespace mailapp {

class DocMailBox;

class BoxPoll {
 public:
  void Start();  // The windows show the base as it is now.

  // While the online program is at work, waiting for the files could hold the user up.
  enum class Patience { kWait, kDontWait };
  void Run(Patience patience);

 private:
  std::optional<unsigned> LookAtBase(Patience patience);  // TrayChange bits; none when nothing has changed
  ChangedBoxes LookAtBoxes();
  bool MayShowChanges(const DocMailBox& box);

  std::uint32_t base_counter_ = 0, out_tray_changes_ = 0, out_tray_additions_ = 0, book_stamp_ = 0;
  bool put_off_ = false;                                // a box has changes that its window doesn't show yet
  std::map<std::uint32_t, std::uint32_t> asked_about_;  // by box, its counter of changes when the user was asked
};

}  // namespace mailapp
