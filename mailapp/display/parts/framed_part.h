// A part in a band across the whole window, with folded corners: the opening of a section, or its end.
#pragma once

#include "mailapp/display/parts/line_part.h"

namespace mailapp {

class FramedPart : public LinePart {
 public:
  bool IsOpaque() const override { return true; }
  bool SetCursor(POINT point) override;

 protected:
  enum class Band {
    kOpening,  // of a section whose text follows
    kClosed,   // a whole section, out of sight
    kEnd,
  };

  using LinePart::LinePart;

  virtual Band GetBand() const = 0;
  virtual int GetLevel() const = 0;  // how many messages it is enclosed in

  void Draw(uikit::DrawContext& context, POINT origin, bool selected) override;
  void SetMetrics(Metrics& metrics) const override;
  int BandHeight() const;  // what the band adds to its contents

 private:
  void DrawBand(uikit::DrawContext& context, int top, bool selected) const;
  void PrintDivider(uikit::DrawContext& context, POINT origin) const;
};

}  // namespace mailapp
