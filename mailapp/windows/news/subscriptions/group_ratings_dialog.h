// Shows how one newsgroup is rated by each rating service. A user with the right can add and remove services here.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "mailapp/admin/ratings/rating_fields.h"
#include "store/news/news_group.h"
#include "store/rules/rating_services.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

class GroupRatingsDialog : public uikit::XModalDialog {
 public:
  GroupRatingsDialog(HWND owner, const store::NewsGroup& group);
  bool has_changed() const { return changed_; }  // the services

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void Fill();
  void ShowRow();
  void OnAddService();
  void OnRemoveService();

  struct Row {
    const store::RatingService* service = nullptr;
    const store::RatingCategory* category = nullptr;  // Null in the service's own row.
    std::optional<std::size_t> level;                 // None for an unrated category.
  };
  Row SelectedRow() const;

  const store::NewsGroup group_;
  std::shared_ptr<const store::RatingServices::List> services_;
  std::vector<Row> rows_;
  bool changed_ = false;
  uikit::XListBox list_{*this, rating_control::kServices};
};

}  // namespace mailapp
