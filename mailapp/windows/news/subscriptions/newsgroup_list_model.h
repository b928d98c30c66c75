// The names of newsgroups for a list box: the subscribed ones, those of one server, or all. Rows are read from the news
// base as they come into view.
#pragma once

#include <cstdint>
#include <optional>

#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "uikit/dialogs/busy_box.h"
#include "uikit/lists/string_model.h"

namespace mailapp {

// A server mask has a bit for each server.
constexpr std::uint8_t kSubscribedGroups = 0, kGroupsOfAllServers = 0xFF;

class NewsgroupListModel : public uikit::TextListModel {
 public:
  // Reading that takes longer than `patience`, in milliseconds, shows a box in which the user can cancel it.
  explicit NewsgroupListModel(std::uint8_t server_mask, DWORD patience = 1000);

  std::uint8_t server_mask() const { return server_mask_; }
  std::optional<unsigned> RowCount() const;  // none while it isn't known

  // Its ratings, its name, and in the lists of servers whether it is subscribed.
  std::string RowText(const uikit::RowArray& node, int row) const override;

  void BeginUse(HWND owner) override;
  void EndUse() override;
  bool ContinueLoading() override;

 private:
  std::optional<store::NewsGroup> ReadGroup(const std::string& key) const;
  std::optional<std::string> ReadRow(const std::string& key) override;

  const std::uint8_t server_mask_;
  const GroupFilter filter_;

  const DWORD patience_;
  int uses_ = 0;
  HWND owner_ = 0;
  DWORD use_began_ = 0;
  std::string last_read_;
  std::optional<uikit::BusyBox> progress_;
};

}  // namespace mailapp
