// The kinds of window of the mail program. A kind's number is that of its menu bar, its key table and its icon.
#pragma once

namespace mailapp {

enum WindowKind : unsigned {
  kMainWindow = 50,
  kNewsStandWindow = 1002,
  kNewsReaderWindow = 1003,
  kNewsWriterWindow = 1004,
  kMailBoxWindow = 1005,
  kMailReaderWindow = 1006,
  kMailWriterWindow = 1007,
  kAddressBookWindow = 1008,
  kOutTrayWindow = 1009,
  kWasteBasketWindow = 1010,
  kMailListWindow = 1011,     // the mailroom view
  kMessageListWindow = 1012,  // the messages of an entry of the address book
  kTagListWindow = 1013,
};

}  // namespace mailapp
