// The table between the two players: their hands, the rounds that each has won, and the score.
#pragma once

#include "games/sample/duel.h"
#include "outside/skin/controls/control.h"

namespace games::sample {

class TableView : public skin::StillControl {
 public:
  explicit TableView(const Duel& duel) : duel_(duel) {}

  Fitting Fit() const override;
  void Update() { Redraw(); }

 private:
  struct Side {
    unsigned name, picture;
    int wins;
    bool lit = false;  // has won the throw on view
  };

  void Paint(HDC dc) override;
  void PaintSide(HDC dc, const RECT& area, const Side& side) const;

  const Duel& duel_;
};

}  // namespace games::sample
