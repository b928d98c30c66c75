// The list of the messages from and to an entry of the address book. It follows the entry when that changes.
#pragma once

#include <optional>

#include "mailapp/windows/boxes/doc_mail_fil.h"

namespace mailapp {

class DocMailMsg : public DocMailFil {
 public:
  explicit DocMailMsg(const std::string& name);  // as its section of the settings describes it
  DocMailMsg(const std::string& name, const std::string& title, std::uint32_t entry,
             const std::vector<std::uint32_t>& entries);

  const std::vector<std::uint32_t>& Selector() override;
  bool HasEntryIn(const std::vector<std::uint32_t>& entries) const override;
  void NewMessage(const std::string& path) override;

 private:
  unsigned OwnEmptyTextId(const CView& view) const override;

  std::uint32_t tracked_entry_ = 0;          // 0: the list of entries is a fixed one
  std::optional<std::uint32_t> book_stamp_;  // when the entries were read from the book
};

}  // namespace mailapp
