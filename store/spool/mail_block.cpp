/*
 * Splits a block's header into one view for each copy, and gives up all of them if one reaches
 * past the end.
 */
#include "store/spool/mail_block.h"

namespace store {

std::vector<std::span<char>> CopiesIn(std::span<char> header) {
  std::vector<std::span<char>> copies;
  std::size_t at = MailBlock::kItems;
  for (int count = MailBlock(header).copies(); count > 0; --count) {
    if (header.size() < at + ItemRecord::kFixedLength) return {};
    const std::span<char> rest = header.subspan(at);
    const ItemRecord item(rest);
    const std::size_t length = ItemRecord::kFixedLength + item.envelope_length() +
                               4u * (item.tag_count() + item.mail_list_count() + item.box_count());
    if (length > rest.size()) return {};
    copies.push_back(rest.first(length));
    // The next view overlaps this one by kHeadLength, so that ItemRecord's offsets hold though the
    // common bytes aren't repeated.
    at += length - ItemRecord::kHeadLength;
  }
  return copies;
}

}  // namespace store
