// The record engine's own error numbers. Failures of the disk keep the system's.
#pragma once

#include "platform/base/types.h"

namespace core {

enum EngineError : DWORD {
  kDamagedPage = 0xE0008100,    // a key page failed its check
  kNoRecord = 0xE0008101,       // no record starts here
  kDamagedRecord = 0xE0008102,  // the check byte does not match the data
  kPastEnd = 0xE0008103,        // a read reaches past the end of the file
  kIndexTooDeep = 0xE0008104,
  kNoReservePage = 0xE0008105,  // a key page is needed and the reserve is empty
  kRecordTooLong = 0xE0008108,  // for the caller's buffer, or for the place that a rewritten record has
  kKeyExists = 0xE0008109,
  kFileTooLong = 0xE000810A,  // a write reaches past 4 GB
  kShortRead = 0xE000810B,
  kPartnerMissing = 0xE000810C,  // a journal names a file that is not there
  kShortWrite = 0xC0000070,      // compares equal to a full disk
};

}  // namespace core
