// The rows of the address book, in the order of their names: the name, a tab, and the address that is written to.
// They are read from the file as they come into view.
#pragma once

#include <string>
#include <vector>

#include "uikit/lists/string_model.h"

namespace store {
class AddressBookFile;
}

namespace mailapp {

class AddressListModel : public uikit::TextListModel {
 public:
  // `mailing_lists` ("!name") are shown among the entries.
  explicit AddressListModel(store::AddressBookFile& book, std::vector<std::string> mailing_lists = {});

  static std::uint32_t EntryOf(std::string_view key);  // 0 for a mailing list
  bool HasAddress(const uikit::RowArray& node, int row) const;

  std::string RowName(const uikit::RowArray& node, int row) const override;
  std::string RowText(const uikit::RowArray& node, int row) const override;
  int CompareText(std::string_view a, std::string_view b) const override;

 protected:
  std::unique_ptr<uikit::RowArray> NewNode() override;
  std::optional<std::string> ReadRow(const std::string& key) override;

 private:
  class Block;

  store::AddressBookFile& book_;
  std::vector<std::string> mailing_lists_;
  // In the order of the index. In place of a record, each has its place in mailing_lists_.
  std::vector<std::string> mailing_list_keys_;
};

}  // namespace mailapp
