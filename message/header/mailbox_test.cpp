/*
 * Feeds address texts to the mailbox functions and compares the parts, the error reports and the
 * formatted results. Tables hold the input beside what is expected, and a failing row prints its
 * text where the expectation adds it. Where messages to the user matter, a ScriptedPrompts object
 * stands in the scope before the checks run and records what they show.
 */
#include "message/header/mailbox.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/header/address_checker.h"

namespace message {
namespace {

TEST(NamedAddress, ReadsBothForms) {
  // Spaces around "." and "@" vanish from the address, and a trailing comment, nested parentheses
  // included, serves as the name. A route is dropped, while a quoted local part and a bracketed
  // domain stay as written. Neighbouring encoded words join without the space between them, "An"
  // and "n" giving "Ann". Commas and parentheses inside an encoded word are plain text.
  for (const auto& [text, name, address] : {
           std::tuple{"ann@example.com", "", "ann@example.com"},
           {"ann . b @ example.com (Ann (B) Example) ", "Ann (B) Example", "ann.b@example.com"},
           {"\"Example, Ann\" <ann@example.com>", "Example, Ann", "ann@example.com"},
           {"J.R. Smith <@relay,@b:\"j r\"@[10.0.0.1]>", "J. R. Smith", "\"j r\"@[10.0.0.1]"},
           {"=?utf-8?Q?J._Caf=C3=A9?= Example <ann@example.com>", "J. Caf\xE9 Example", "ann@example.com"},
           {"=?iso-8859-1?q?An?= =?iso-8859-1?q?n?= <ann@example.com>", "Ann", "ann@example.com"},
           {"=?utf-8?Q?Example,_Ann_(B)?= <ann@example.com>", "Example, Ann (B)", "ann@example.com"},
           {"=?utf-8?Q?\"Example,_Ann\"?= <ann@example.com>", "Example, Ann", "ann@example.com"},
       }) {
    NamedAddress mailbox;
    EXPECT_TRUE(ParseMailbox(text, mailbox)) << text;
    EXPECT_EQ(mailbox.name, name);
    EXPECT_EQ(mailbox.address, address);
  }
}

TEST(NamedAddress, RefusesWhatIsNone) {
  NamedAddress mailbox;
  // A domain without a dot is refused here, as is a name whose address has no angle brackets.
  // Empty brackets count as an error too.
  for (const char* text :
       {"", "ann", "ann@localhost", "Ann Example ann@example.com", "<ann@example.com", "@", "a b <>"})
    EXPECT_FALSE(ParseMailbox(text, mailbox)) << text;
}

TEST(NamedAddress, NamesTheError) {
  ScriptedPrompts prompts;
  NamedAddress mailbox;
  // A dotted name and a route both pass in ReadsBothForms, where no title is set. With a title
  // they are errors, so the title makes the reading stricter as well as showing what is wrong.
  EXPECT_FALSE(CheckMailbox("J. Smith <j@example.com>", "Forward", mailbox));
  EXPECT_FALSE(CheckMailbox("<@relay:j@example.com>", "Forward", mailbox));
  ASSERT_EQ(prompts.shown.size(), 2u);
  EXPECT_EQ(prompts.shown[0].title, "Forward");
  EXPECT_EQ(prompts.shown[0].lines.back(), "Cannot have character \"<\" here");
}

TEST(NamedAddress, FormatsWhatItReads) {
  // The round trip covers a bare address, a plain name, one that needs quotes and escapes, and one
  // that must be split into several encoded words and joined again.
  for (const NamedAddress& mailbox :
       {NamedAddress{"", "ann@example.com"},
        {"Ann Example", "ann@example.com"},
        {"Example, Ann \"A\"", "ann@example.com"},
        {"Andr\xE9 with a name that is by far too long for a single encoded word, isn't it?", "ann@example.com"}}) {
    NamedAddress read;
    EXPECT_TRUE(ParseMailbox(FormatMailbox(mailbox), read)) << FormatMailbox(mailbox);
    EXPECT_EQ(read, mailbox);
  }
  EXPECT_EQ(FormatMailboxParts("Ann", "ann", "example.com"), "Ann <ann@example.com>");
}

TEST(NamedAddress, Counts) {
  // The empty entries are skipped and the comma inside the comment separates nothing. "c" counts
  // although it has no domain, since errors aren't looked at.
  EXPECT_EQ(CountMailboxes(",a@example.com, , B <b@example.com>, c (x, y)"), 3);
  EXPECT_EQ(CountMailboxes(""), 0);
  EXPECT_GE(CountMailboxes(");<>:@@,,"), 1);  // and it ends
}

TEST(EnvelopeAddress, LosesRelays) {
  for (const auto& [text, local_part, domain] : {std::tuple{"<host1!host2!user@example.com>", "user", "example.com"},
                                                 {"<user%relay@example.com>", "user", "example.com"},
                                                 {"<>", "", ""}}) {
    const RouteAddress address = ParseEnvelopeAddress(text);
    EXPECT_EQ(address.local_part, local_part) << text;
    EXPECT_EQ(address.domain, domain) << text;
  }
  EXPECT_EQ(FormatRouteAddr({}), "<>");
  EXPECT_EQ(FormatRouteAddr(ParseAngleAddress("<@a.b:c@d.e>")), "<@a.b:c@d.e>");
}

TEST(AddressChecker, ChecksWhatIsTyped) {
  ScriptedPrompts prompts;
  AddressChecker checker("Identity");
  EXPECT_TRUE(checker.CheckIdentity("ann.example"));
  EXPECT_FALSE(checker.CheckIdentity("ann example"));
  EXPECT_TRUE(checker.CheckDomain("example.com"));
  EXPECT_FALSE(checker.CheckDomain("localhost"));
  std::string domain;
  EXPECT_TRUE(checker.CheckAddress("Ann Example <ann@example.com>", "Reply-To", domain));
  EXPECT_EQ(domain, "example.com");
  EXPECT_TRUE(checker.CheckAddress(" ann@example.com (Ann) ", "Reply-To", domain));
  EXPECT_FALSE(checker.CheckAddress("ann@example.com, b@example.com", "Reply-To", domain));
  // One message for each of the three refusals: the identity with a space, the domain without a
  // dot, and the second address where one is allowed.
  EXPECT_EQ(prompts.shown.size(), 3u);
  EXPECT_EQ(prompts.shown.back().lines.front(), "Error in Reply-To");
}

TEST(NewsgroupNames, AreCheckedAsArticlesNeedThem) {
  // A leading "!" marks a local group. Wildcards and empty components, also after a final dot,
  // make a name invalid.
  for (const char* name : {"comp.lang.c++", "!local.talk"}) EXPECT_TRUE(IsValidNewsgroupName(name)) << name;
  for (const char* name : {"", "comp.*", "comp..c", "comp."}) EXPECT_FALSE(IsValidNewsgroupName(name)) << name;
  EXPECT_FALSE(CheckMimeToken("a/b", "Type", ""));
  EXPECT_TRUE(CheckMimeToken("x-b.c", "Type", ""));
}

}  // namespace
}  // namespace message
