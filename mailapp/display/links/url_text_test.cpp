/*
 * Checks the URL functions and ParseMailto with tables of inputs and expected results. PrefixIn
 * turns a FindUrl result into a short string, so that position, length and bracket are compared in
 * one step.
 */
#include "mailapp/display/links/url_text.h"

#include <gtest/gtest.h>

#include "mailapp/display/links/mailto.h"

namespace mailapp {
namespace {

// "<" marks one that was found in brackets.
std::string PrefixIn(std::string_view text) {
  const std::optional<UrlPrefix> found = FindUrl(text);
  if (!found) return "";
  return (found->is_bracketed ? "<" : "") + std::string(text.substr(found->start, found->length));
}

TEST(FindUrl, FindsTheSchemeOnlyWhereAUrlBegins) {
  for (const auto& [text, prefix] : {
           std::pair{"see (http://a.b/c). Then", "http:"},
           std::pair{"HTTP://A.B/", "HTTP:"},
           std::pair{"note: https://a", "https:"},
           std::pair{"xhttp://a.b/c", ""},
           std::pair{"http://abc", ""},
           std::pair{"http:a.b/c/d", ""},
           std::pair{"mailto:a@b", ""},
           std::pair{"mailto:ab@cd", "mailto:"},
           std::pair{"<URL:http://a>", "<http:"},
           std::pair{"<url:host.example:80/x>", "<host.example:"},
           std::pair{"<URL:no host: http://a.b/c", "http:"},
           std::pair{":", ""},
           std::pair{"", ""},
       })
    EXPECT_EQ(PrefixIn(text), prefix) << text;
}

// A "/" rules out an address, so "host/~ann@home" becomes a web URL. The last two texts contain
// blanks but no address and must come back unchanged.
TEST(GuessUrl, AddsTheLikelyScheme) {
  for (const auto& [text, url] : {
           std::pair{" host1/page ", "http://host1/page"},
           std::pair{"/host1", "http://host1"},
           std::pair{"//ftp.example.com/pub", "ftp://ftp.example.com/pub"},
           std::pair{"Ann <ann@host>", "mailto:ann@host"},
           std::pair{"ann@host", "mailto:ann@host"},
           std::pair{"host/~ann@home", "http://host/~ann@home"},
           std::pair{"gopher:x", "gopher:x"},
           std::pair{"Next time, look", "Next time, look"},
           std::pair{"Come @ nine o'clock", "Come @ nine o'clock"},
       })
    EXPECT_EQ(GuessUrl(text), url);
}

TEST(UrlEscapes, GoBothWays) {
  // "?" is escaped only because it is passed as an extra character; "=" is not passed and stays.
  EXPECT_EQ(EscapeUrl("a\t ~\xE9?=", "?"), "a%09%20%7e%e9%3f=");
  EXPECT_EQ(UnescapeUrl("a%09%7E%e9 100% %zz %4"), "a\t~\xE9 100% %zz %4");
  // The escape ends exactly at the end of the text, which checks the bound in UnescapeUrl.
  EXPECT_EQ(UnescapeUrl("%41"), "A");
}

TEST(IsHarmlessUrl, RefusesOptionsControlCharactersAndScripts) {
  EXPECT_TRUE(IsHarmlessUrl("http://a.b/-c?data:x"));
  for (const char* url : {"--upload-file=/etc/passwd:", "http://a.b/\nc", " JavaScript:alert(1)", "java\tscript:x",
                          "data:text/html,<script>"})
    EXPECT_FALSE(IsHarmlessUrl(url)) << url;
}

// A repeated "to" or "body" adds to the earlier one, "&amp;" separates like "&", names match in
// either case, and the unknown "x" leaves no trace.
TEST(ParseMailto, FillsTheWriter) {
  EXPECT_EQ(ParseMailto("ann@box1?subject=Hi%20there&amp;cc=bob@box2&to=cy@box3&x=y&In-Reply-To=%3c1@a%3e"
                        "&body=one%0d%0atwo&BODY=three"),
            (NewMail{"ann@box1,cy@box3", "Hi there", "<1@a>", {"bob@box2"}, {"one", "two", "three"}}));
}

TEST(ParseMailto, ReadsAccentsAsBrowsersAndOlderProgramsWriteThem) {
  // The literals are split because a hex escape takes in every hex digit that follows: "\x80" and
  // "5" in one piece would be read as a single number.
  const NewMail mail{"Zo\xEB <zoe@box1>",
                     "caf\xE9 \x80"
                     "5",
                     "",
                     {},
                     {"Gr\xFC\xDF"
                      "e",
                      "Zo\xEB"}};
  // The same mail three times: as escaped UTF-8, as raw UTF-8 and as escaped single bytes. All
  // must end up in the single-byte form, where the euro sign is 0x80.
  for (const char* link : {"Zo%C3%AB%20<zoe@box1>?subject=caf%C3%A9%20%E2%82%AC5&body=Gr%C3%BC%C3%9Fe%0AZo%C3%AB",
                           "Zo\xC3\xAB <zoe@box1>?subject=caf\xC3\xA9 \xE2\x82\xAC"
                           "5&body=Gr\xC3\xBC\xC3\x9F"
                           "e%0AZo\xC3\xAB",
                           "Zo%EB%20<zoe@box1>?subject=caf%E9%20%805&body=Gr%FC%DFe%0AZo%EB"})
    EXPECT_EQ(ParseMailto(link), mail) << link;
}

TEST(ParseMailto, AddsNoHeaderLines) {
  // The escaped line end must become one blank. If it survived, "Bcc:" would start a line of its
  // own in the header.
  EXPECT_EQ(ParseMailto("ann@box1?subject=Hi%0d%0aBcc:%20eve@box4").subject, "Hi Bcc: eve@box4");
}

}  // namespace
}  // namespace mailapp
