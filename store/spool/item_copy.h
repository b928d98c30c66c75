// Turns a stored item back into the form in which it can be filed again.
#pragma once

#include "store/records/item_record.h"
#include "store/spool/mail_filing.h"

namespace store {

// The address is left empty, because the item only has its id.
inline MailCopy ToMailCopy(const ItemRecord& item) {
  return {.flags = item.flags(),
          .seat = item.seat(),
          .box = item.box(),
          .state = item.state(),
          .box_value = item.box_value(),
          .owner = item.owner(),
          .access = item.access(),
          .tags = item.tags(),
          .mail_lists = item.mail_lists(),
          .boxes = item.boxes()};
}

}  // namespace store
