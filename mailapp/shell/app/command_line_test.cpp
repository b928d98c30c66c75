/*
 * Checks how a command line is told apart as user and paths or as a command, and how outside
 * commands are read. ParseCommandLine relies on ParseOutsideCommand, so the cases with commas also
 * test the order of the two.
 */
#include "mailapp/shell/app/command_line.h"

#include <gtest/gtest.h>

namespace mailapp {
namespace {

TEST(CommandLine, NamesAUserAndPaths) {
  // With and without a comma at the end, blanks and closing slashes; both must give the same
  // result. The second field is ignored, even when filled.
  for (const char* text :
       {"ann,,/srv/Lark,/srv/Lark/MAIL/,/srv/News,", "ann,secret, /srv/Lark, /srv/Lark/MAIL, /srv/News"}) {
    const CommandLine line = ParseCommandLine(std::vector<std::string>{text});
    EXPECT_EQ(line.user, "ann") << text;
    EXPECT_EQ(line.paths.admin + line.paths.mail + line.paths.news, "/srv/Lark//srv/Lark/MAIL//srv/News/") << text;
    EXPECT_EQ(line.command, "") << text;
  }
}

TEST(CommandLine, MayLeaveThePathsOut) {
  // Five commas give five fields, the last four empty. With one comma less this would be a
  // command.
  const CommandLine line = ParseCommandLine(std::vector<std::string>{"ann,,,,,"});
  EXPECT_EQ(line.user, "ann");
  EXPECT_EQ(line.paths, store::DataPaths());
}

TEST(CommandLine, AnythingElseIsACommand) {
  // The first text would split into five fields, so it must be recognised as mailto before that.
  for (const char* text : {"mailto:a@x.org,b@x.org,c@x.org,d@x.org,e@x.org,", "ann,,/srv", ""}) {
    const CommandLine line = ParseCommandLine(std::vector<std::string>{text});
    EXPECT_EQ(line.user, "") << text;
    EXPECT_EQ(line.command, text);
  }
}

TEST(OutsideCommand, IsReadInBothForms) {
  using enum OutsideCommand::Verb;
  for (const auto& [text, command] : std::initializer_list<std::pair<const char*, std::optional<OutsideCommand>>>{
           {"mailto:info@example.com?subject=a b", {{kMailTo, "info@example.com?subject=a b"}}},
           {" MAILTO  mailto:info@example.com ", {{kMailTo, "info@example.com"}}},
           {"mailto %1", {{kMailTo, ""}}},
           {"news:alt.test", {{kNews, "alt.test"}}},
           {"mailtox:ann", {}},
           {"telnet host", {}},
       })
    EXPECT_EQ(ParseOutsideCommand(text), command) << text;
}

}  // namespace
}  // namespace mailapp
