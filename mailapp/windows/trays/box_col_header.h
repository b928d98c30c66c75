// The five columns over a mail tray. Both panes of a mail box follow one such bar.
//
//   TrayCols={58,200,205,350,500}    where Sent, Arrived, Author, Recipient and Subject begin
#pragma once

#include <string>
#include <string_view>

#include "uikit/views/column_bar.h"

namespace mailapp {

class BoxColHeader : public uikit::ColumnBar {
 public:
  enum TrayColumn { kSent, kArrived, kAuthor, kRecipient, kSubject, kColumns };
  static constexpr int kFirstColumnLeft = 58;  // The glyphs stand left of it.
  static constexpr int kTextInset = 5;

  BoxColHeader();

  [[nodiscard]] bool Create(HWND frame, uikit::LScrollView& view);
  void SetSecondView(HWND view) { second_view_ = view; }

  // Columns whose positions are out of order change places. A text that can't be read gives the usual layout.
  void LoadLayout(std::string_view text);
  std::string SaveLayout() const;

  TrayColumn ColumnAt(int position) const { return TrayColumn(column(position).order); }

 protected:
  unsigned GetCaptionId(int position) const override;
  void OnColumnsChanged(const RECT& area) override;

 private:
  HWND second_view_ = 0;
};

}  // namespace mailapp
