// The colours of the call cost window's rows.
#pragma once

#include <array>

#include "core/file/profile_file.h"
#include "duvariv/costs/call_record.h"
#include "uikit/lists/row_drawing.h"

namespace duvariv {

class CallColors {
 public:
  explicit CallColors(const ProfileStore& settings);

  // Asks the user, and saves what was chosen.
  bool Choose(HWND owner, ProfileFile& settings);
  // `is_hot`: one click opens items, and the mouse is over this one.
  RowColors Of(const CallRecord& record, bool is_hot) const;
  COLORREF background() const { return Pair(kCall).back; }

 private:
  enum Use { kCall, kSelectedCall, kSubtotal, kSummary, kSelectedSum, kUses };
  RowColors Pair(Use use) const { return {colors_[2 * use], colors_[2 * use + 1]}; }

  std::array<COLORREF, 2 * kUses> colors_;  // text and background of each use
};

}  // namespace duvariv
