/*
 * Converts a table of short texts and compares the result, including what Finish adds. Each text
 * is converted twice, whole and in the smallest pieces, and both must give the same, which shows
 * that no state is lost between calls.
 */
#include "message/mime/enriched_text.h"

#include <gtest/gtest.h>

namespace message {
namespace {

TEST(EnrichedText, BecomesPlain) {
  struct Case {
    bool is_richtext;
    const char *text, *plain;
  };
  for (const Case& c : {
           Case{false, "<bold>Hello</bold> there\r\nworld\r\n\r\nnext", "Hello there world\r\nnext"},
           Case{false, "a\r\n\r\n\r\nb\r\n", "a\r\n\r\nb\r\n"},
           Case{false, "1 << 2 <param>red</param>ok", "1 < 2 ok"},
           Case{false, "a<center>b</center>c", "a\r\nb\r\nc"},
           Case{false, "a<bo\r\nld>b", "ab"},
           Case{false, "a <param>lost", "a lost"},
           Case{false, "a <lost", "a <lost"},
           Case{true, "a<nl>\r\nb\r\n\r\n<lt>c", "a\r\nb <c"},
       }) {
    // Finish doesn't reset what is owed, so each run needs a converter of its own.
    EnrichedText converter(c.is_richtext);
    std::string plain = converter.Convert(c.text);
    EXPECT_EQ(plain + converter.Finish(), c.plain) << c.text;

    EnrichedText by_character(c.is_richtext);
    plain.clear();
    // CR LF stays together, as Convert needs it to.
    for (std::string_view rest = c.text; !rest.empty(); rest.remove_prefix(rest.starts_with("\r\n") ? 2 : 1))
      plain += by_character.Convert(rest.substr(0, rest.starts_with("\r\n") ? 2 : 1));
    EXPECT_EQ(plain + by_character.Finish(), c.plain) << c.text;
  }
}

}  // namespace
}  // namespace message
