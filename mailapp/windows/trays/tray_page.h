// A page of a tray's rows: the messages of one second, or the whole out tray, whose keys have no time.
//
// Within a second, the index has the messages by the time zones of their senders, which would put an answer above its
// question. The list has them by their numbers.
#pragma once

#include <vector>

#include "mailapp/windows/trays/tray_list_model.h"

namespace mailapp {

class TrayPage : public uikit::RowArray {
 public:
  explicit TrayPage(TrayListModel& model);

  std::vector<items::MessageItem>& rows() { return rows_; }

  // A key of the index that leads to the row's page.
  static std::string KeyOf(const TrayListing& listing, const ItemDisplay& row);

  void Clear() override;
  int CompareRecords(std::string_view a, std::string_view b) const override;
  int CompareKeyText(std::string_view) const override { return 0; }

 private:
  const TrayListing& listing() const { return model_.listing(); }
  store::TrayKey Parse(std::string_view bytes) const;

  int CompareKeys(std::string_view a, std::string_view b) const override;
  core::IndexedFile* File() const override;
  unsigned IndexNumber() const override { return store::TrayKey::IndexOf(listing().kind, listing().order); }
  size_t RecordSize() const override { return store::TrayKey::LengthOf(listing().kind); }
  int KeyCount() const override { return int(listing().owners.size()); }
  bool PrepareFirst(std::string& key, int cursor) const override;
  bool PrepareLast(std::string& key, int cursor) const override;
  void SetRangeKey(std::string& key, int cursor, bool lowest) const override;
  void MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const override;
  void MoveToRange(std::string& key, int cursor) const override;
  bool Reject(const std::string& key, int cursor, bool* stop) const override;
  std::optional<Place> PlaceRecord(const std::string& key) override;
  void OnBlockRead() override;

  TrayListModel& model_;
  std::vector<items::MessageItem> rows_;
};

}  // namespace mailapp
