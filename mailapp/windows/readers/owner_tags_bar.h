// The bar at the foot of the mail reader and of the writers: whom the message belongs to, who may see it, and its tags.
//
// Its two lists report CBN_SELENDOK and CBN_SELENDCANCEL to the frame, and the tags button sends command::kChangeTags.
#pragma once

#include <cstdint>
#include <vector>

#include "mailapp/shell/settings/name_combos.h"
#include "uikit/bars/progress_status_bar.h"

namespace mailapp {

struct Ownership {
  std::uint16_t owner = 0;
  std::uint8_t access = 0;  // An items::MessageItem::Access.
  std::vector<std::uint32_t> tags;

  bool operator==(const Ownership&) const = default;
};

class OwnerTagsBar : public uikit::ProgressStatusBar {
 public:
  static constexpr unsigned kOwnerCombo = 2540, kAccessCombo = 2541;

  OwnerTagsBar();
  // The label is the number of a text: the news writer's has another access key.
  [[nodiscard]] bool Create(HWND frame, unsigned access_label);
  void Fill(const Ownership& ownership, bool is_editable);
  Ownership Chosen() const;  // What the lists show now, with the tags that it was filled with.

  // It handles the keys that open its lists, if the frame passes its commands on.
  const MessageMap& Messages() override;
  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;

 private:
  void FillCombos();
  void DropList(UINT command);
  LRESULT OnTagChanged(WPARAM, LPARAM tag);
  void OnWorkgroupsChanged();

  TagCombo owner_combo_;
  VisibilityCombo access_combo_;
  uikit::HotSpot tags_item_;
  Ownership shown_;
  unsigned access_label_ = 0;
  bool is_editable_ = false;
};

}  // namespace mailapp
