/*
 * Runs the phone number and host name checks over tables of texts and expected faults, without a
 * window. A failing case prints its text and the loop goes on to the next, since EXPECT_EQ doesn't
 * end the test.
 */
#include "duvariv/shell/first_start/checked_fields.h"

#include <gtest/gtest.h>

#include "duvariv/shell/first_start/strings.h"
#include "duvariv/signup/strings.h"

namespace duvariv {
namespace {

using Cases = std::initializer_list<std::pair<const char*, unsigned>>;

TEST(CheckedFields, PhoneNumbers) {
  // The limit of 20 characters also turns on the limit of digits. The last number fits the first
  // with its 15 characters, but without a plus its 15 digits are one too many.
  for (const auto& [number, fault] : Cases{{"01234 567890", 0},
                                           {"+44 1234-567890", 0},
                                           {"(0123) 456789", 0},
                                           {"", 0},
                                           {"-01234 567890", text::kPhoneNumberInvalid},
                                           {"(0123)-456789", text::kPhoneNumberInvalid},
                                           {"(0123 456789", text::kPhoneNumberInvalid},
                                           {"0+44 1234 567890", text::kPhoneNumberInvalid},
                                           {"+44 123", text::kPhoneNumberTooShort},
                                           {"012345678901234", text::kPhoneNumberTooLong}})
    EXPECT_EQ(FindPhoneNumberFault(number, {.limit = 20, .must_be_complete = true}), fault) << number;
}

TEST(CheckedFields, HostNames) {
  // With a least length of 3, "ab" is too short, while "ab-" is long enough and so gets as far as
  // the check of its ending.
  for (const auto& [name, fault] : Cases{{"a-b", 0},
                                         {"ab", text::kHostNameTooShort},
                                         {"ab-", text::kHostNameInvalid},
                                         {"a--b", text::kHostNameInvalid},
                                         {"1abc", text::kHostNameInvalid},
                                         {"", text::kHostNameInvalid}})
    EXPECT_EQ(FindHostNameFault(name, 3), fault) << name;
}

}  // namespace
}  // namespace duvariv
