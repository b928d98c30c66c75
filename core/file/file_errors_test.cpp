/*
 * Checks that error numbers from different sources compare by meaning, and that ErrorText picks
 * the expected text and help page in both of its branches.
 */
#include "core/file/file_errors.h"

#include <gtest/gtest.h>

#include "core/file/engine_errors.h"

namespace core {
namespace {

TEST(FileErrors, CompareByMeaning) {
  EXPECT_TRUE(IsErrorCode(kPastEnd, 0x20000103));
  EXPECT_TRUE(IsErrorCode(kShortWrite, ERROR_DISK_FULL));
  EXPECT_FALSE(IsErrorCode(ERROR_LOCK_VIOLATION, ERROR_SHARING_VIOLATION));
  // The low bits agree, but only one of the two has the bit 0x20000000, so these are different
  // errors.
  EXPECT_FALSE(IsErrorCode(0x20000002, ERROR_FILE_NOT_FOUND));
}

TEST(FileErrors, HaveATextAndAHelpPage) {
  // Two rows show the fallbacks: 254 has no text of its own but keeps its page, 256 + 254 = 510,
  // while 267 lies beyond the 256 numbers with pages and gets the general one, 768.
  for (const auto& [error, text, help] : {
           std::tuple{DWORD{ERROR_FILE_NOT_FOUND}, "The file was not found.", 258u},
           std::tuple{DWORD{kShortWrite}, "The disk is full.", 368u},
           std::tuple{DWORD{kFileTooLong},
                      "The file has reached its limit of 4 GB. Deleting messages and emptying the waste basket makes "
                      "room in it.",
                      512u + (DWORD{kFileTooLong} & 0xFFF) - 256},
           std::tuple{DWORD{254}, "System error 254", 510u},
           std::tuple{DWORD{ERROR_DIRECTORY}, "System error 267", 768u},
           std::tuple{DWORD{kPastEnd}, "Software error 259", 515u},
           std::tuple{DWORD{kDamagedPage}, "Software error 256", 512u},
           std::tuple{kUnexpectedEndOfFile, "Unexpected end of file", 556u},
       }) {
    EXPECT_TRUE(ErrorText(error).text.starts_with(text)) << ErrorText(error).text;
    EXPECT_EQ(ErrorText(error).help, help);
  }
}

}  // namespace
}  // namespace core
