/*
 * Checks that names survive the way from header to field and back, that unusual lines stay as they
 * are, and that a name can't hide the true address.
 */
#include "mailapp/windows/writers/header/address_text.h"

#include <gtest/gtest.h>

#include "message/header/mailbox.h"

namespace mailapp {
namespace {

TEST(AddressText, ShowsNamesAndWritesThemBack) {
  // Each name is written by FormatMailbox, and both directions are compared with that. The
  // "!spain, " in front shows that other entries aren't touched. The third name holds quotes and
  // an address, which must stay inside the name.
  for (const auto& [name, shown] : {
           std::pair{"Zo\xEB", "Zo\xEB <z@example.org>"},
           {"M\xFCller, Zo\xEB", "\"M\xFCller, Zo\xEB\" <z@example.org>"},
           {"\xEB\" <x@example.net>, \"", "\"\xEB\\\" <x@example.net>, \\\"\" <z@example.org>"},
           {"Example, Ann", "\"Example, Ann\" <z@example.org>"},
       }) {
    const std::string written = message::FormatMailbox({name, "z@example.org"});
    EXPECT_EQ(DecodeNames("!spain, " + written), std::string("!spain, ") + shown);
    EXPECT_EQ(EncodeNames(std::string("!spain, ") + shown), "!spain, " + written);
  }
}

TEST(AddressText, LeavesTheRestAlone) {
  // An open comment, an open quote and an encoded name that can't be shown must all come back byte
  // for byte, double blanks included.
  for (const std::string_view line :
       {"ann@example.com,  ben@ (Ben", "<a@b>, \"open <c@d>", "=?utf-8?q?=E6=97=A5?= <j@example.jp>"}) {
    EXPECT_EQ(DecodeNames(line), line);
    EXPECT_EQ(EncodeNames(line), line);
  }
}

TEST(AddressText, NoNameHidesWhereALetterGoes) {
  const std::string blanks(300, '\xA0'), address = "eve@example.net";
  for (const std::string& line :
       {"\"ann@example.com" + blanks + "\" <eve@example.net>", "Ann" + blanks + "<eve@example.net>",
        std::string("=?us-ascii?q?ann=40example.com=20=20=20?= <eve@example.net>"),
        "(ann@example.com" + blanks + ") eve@example.net",
        "\"ann@example.com" + blanks + "\"@example.org, eve@example.net"})
    EXPECT_EQ(DropMisleadingNames(line), address) << line;
  // The last line has 86 characters and its limit is 13 + 60 = 73, but decoded and quoted it has
  // only 55. It passes because the length is measured after decoding.
  for (const std::string_view line :
       {"Ann Example <ann@example.com>, ben@example.com", "ann", "ann@", "",
        "=?iso-8859-1?q?M=FCller=2C_J=FCrgen_=28Gesch=E4ftsf=FChrung_S=FCd=29?= <jm@example.de>"})
    EXPECT_EQ(DropMisleadingNames(line), line);
}

}  // namespace
}  // namespace mailapp
