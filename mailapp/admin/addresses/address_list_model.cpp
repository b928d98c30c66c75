/*
 * Builds the rows of the address list from two sources: the name index of the book's file and the
 * mailing list names given to the constructor. Each mailing list gets a key shaped like those of
 * the index, but with entry number 0. Block weaves these keys into every walk through the index,
 * and ReadRow tells them apart again by that 0. Names are compared without the part after the tab.
 */
#include "mailapp/admin/addresses/address_list_model.h"

#include <algorithm>

#include "core/base/format.h"
#include "mailapp/admin/addresses/strings.h"
#include "platform/base/resources.h"
#include "store/addresses/address_book_file.h"
#include "store/records/packed_key.h"

namespace mailapp {
namespace {

using store::EntryNameKey;
using store::Found;

// A row without a tab is all name: find then gives npos, and substr keeps everything.
std::string_view NameOf(std::string_view row) { return row.substr(0, row.find('\t')); }

// An index is ordered by the last byte of its keys first.
bool KeyLess(const std::string& a, const std::string& b) {
  // The keys are read from the back, so {2, 1} comes before {1, 2}. Bytes count as unsigned, or
  // those from 0x80 up would sort before ASCII.
  return std::lexicographical_compare(a.rbegin(), a.rend(), b.rbegin(), b.rend(), std::less<unsigned char>());
}

}  // namespace

// Walks the book's index as if the mailing lists' keys stood in it.
class AddressListModel::Block : public uikit::StringListModel {
 public:
  explicit Block(AddressListModel& model) : StringListModel(model), own_keys_(model.mailing_list_keys_) {}

 private:
  Found FindKey(Step step, std::string& key) override {
    // This must come before the base call, which overwrites `key` with what it finds.
    const std::string* own = FindOwnKey(step, key);
    const Found found = StringListModel::FindKey(step, key);
    if (!own || found == Found::kFailed) return found;
    const bool is_backward = step == Step::kPrev || step == Step::kLast;
    // Of two candidates the nearer one wins: the smaller going forward, the larger going backward.
    // If the index offers C and the own keys B, a forward step takes B and leaves C for the next
    // step; a backward step takes C.
    if (found == Found::kNone || KeyLess(*own, key) != is_backward) key = *own;
    return Found::kFound;
  }

  const std::string* FindOwnKey(Step step, const std::string& key) const {
    // kNext needs a key beyond `key`, hence upper_bound. For kPrev, lower_bound less one place is
    // the last key before it. Other steps get the first key that isn't less than `key`.
    auto place = step == Step::kFirst  ? own_keys_.begin()
                 : step == Step::kLast ? own_keys_.end()
                 : step == Step::kNext ? std::ranges::upper_bound(own_keys_, key, KeyLess)
                                       : std::ranges::lower_bound(own_keys_, key, KeyLess);
    if (step == Step::kPrev || step == Step::kLast) return place == own_keys_.begin() ? nullptr : &*--place;
    return place == own_keys_.end() ? nullptr : &*place;
  }

  const std::vector<std::string>& own_keys_;
};

AddressListModel::AddressListModel(store::AddressBookFile& book, std::vector<std::string> mailing_lists)
    : TextListModel(&book, store::address_index::kNames, EntryNameKey::kLength, EntryNameKey::kNameAt,
                    EntryNameKey::kNameLength),
      book_(book),
      mailing_lists_(std::move(mailing_lists)) {
  // The place in front of each key survives the sorting and leads back to the name. FindOwnKey's
  // binary searches need the order of KeyLess.
  for (std::uint32_t place = 0; place < mailing_lists_.size(); ++place)
    mailing_list_keys_.push_back(store::PackKey(place) + EntryNameKey::Value(0, mailing_lists_[place]));
  std::ranges::sort(mailing_list_keys_, KeyLess);
}

std::uint32_t AddressListModel::EntryOf(std::string_view key) { return EntryNameKey::NumberOf(key); }

std::unique_ptr<uikit::RowArray> AddressListModel::NewNode() { return std::make_unique<Block>(*this); }

std::optional<std::string> AddressListModel::ReadRow(const std::string& key) {
  const std::uint32_t number = EntryOf(key);
  if (number == 0) {
    // Reads back the place that the constructor packed in front of the key.
    const auto place = core::LoadLittle<std::uint32_t>(key.data());
    if (place >= mailing_lists_.size()) return std::nullopt;
    return mailing_lists_[place] + '\t' + LoadString(text::kMailingListRow);
  }
  store::AddressEntry entry, address;
  if (book_.FindEntry(number, entry) != Found::kFound) return std::nullopt;
  const std::size_t count = entry.members.size();
  if (entry.kind == store::EntryKind::kList)
    return entry.name + '\t' +
           (count == 1 ? LoadString(text::kListOfOne) : core::FormatRes(text::kListOfSeveral, count));
  // A person's first member is the entry that holds the address. Only a failed read gives up the
  // row; a missing address doesn't.
  if (count > 0 && book_.FindEntry(entry.members.front(), address) == Found::kFailed) return std::nullopt;
  return entry.name + '\t' + address.name;
}

std::string AddressListModel::RowText(const uikit::RowArray& node, int row) const {
  // This has to be the base's RowName: the one of this class calls RowText, and the two would call
  // each other without end.
  return TextListModel::RowName(node, row);
}

bool AddressListModel::HasAddress(const uikit::RowArray& node, int row) const {
  const std::string text = RowText(node, row);
  // The search starts behind the name, so "ann@work" with nothing after the tab has no address.
  return text.find('@', NameOf(text).size()) != text.npos;
}

std::string AddressListModel::RowName(const uikit::RowArray& node, int row) const {
  return std::string(NameOf(RowText(node, row)));
}

int AddressListModel::CompareText(std::string_view a, std::string_view b) const {
  return TextListModel::CompareText(NameOf(a), NameOf(b));
}

}  // namespace mailapp
