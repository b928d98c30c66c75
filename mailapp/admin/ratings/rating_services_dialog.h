// "Newsgroup rating services": the services and their categories, with the strongest level of each that a workgroup may
// see. Services are added and removed at once; the limits are the caller's to store after OK.
#pragma once

#include <optional>
#include <vector>

#include "mailapp/admin/ratings/rating_fields.h"
#include "store/rules/rating_services.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

class RatingServicesDialog : public uikit::XModalDialog {
 public:
  RatingServicesDialog(HWND owner, const store::RatingList& limits);
  const store::RatingList& limits() const { return limits_; }

  const MessageMap& Messages() override;

 private:
  struct Row {
    const store::RatingService* service;
    std::optional<std::size_t> category;  // none in the service's own row
  };

  bool OnInitDialog() override;
  void Fill(int selected);
  void ShowRow();
  const Row* SelectedRow() const;
  std::size_t LevelOf(const Row& row) const;
  void OnLevel(UINT button);
  void OnAddService();
  void OnRemoveService();

  store::RatingList limits_;
  std::shared_ptr<const store::RatingServices::List> services_;
  std::vector<Row> rows_;
  uikit::XListBox list_{*this, rating_control::kServices};
};

}  // namespace mailapp
