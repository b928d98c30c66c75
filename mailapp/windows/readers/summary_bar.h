// A bar at the top of a reader with some fields of the header: "From: [ann@example.com] Date: [...]".
#pragma once

#include <string>
#include <vector>

#include "uikit/bars/pane_status_bar.h"

namespace mailapp {

class SummaryBar : public uikit::PaneStatusBar {
 public:
  struct Field {
    unsigned label = 0;  // The number of a text. Without one the field is a blank stretch of the bar.
    std::string value;
    bool stretches = false;
    unsigned aligned_with = 0;  // The label of another bar, which is given the same width.
  };

  [[nodiscard]] bool Create(HWND frame, unsigned id);
  void Fill(
      const std::vector<Field>& fields);  // Without any the bar is hidden. The frame is to be laid out afterwards.
};

}  // namespace mailapp
