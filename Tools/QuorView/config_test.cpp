/*
 * Checks the two parsers of the configuration, for the server list and for the command line, on
 * text alone, without plug-ins or a window.
 */
#include "Tools/QuorView/config.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace quorview {
namespace {

TEST(Configuration, ReadsOneServerALine) {
  const ConfigurationLine one{"GXSin.dll", "192.0.2.1", 22450}, other{"GXUnreal.dll", "192.0.2.2", 7778};
  const std::string first = "GXSin.dll/192.0.2.1/22450", second = "GXUnreal.dll/192.0.2.2/7778";
  EXPECT_THAT(ParseConfiguration(first + "\r\n\r\n\n" + second + "\r"), ElementsAre(one, other));
  EXPECT_THAT(ParseConfiguration(first + "\n" + second), ElementsAre(one)) << "the end may be missing";
  // The line with a single slash ends the list, so the valid server after it isn't read either.
  EXPECT_THAT(ParseConfiguration(first + "\nno server/\n" + second + "\n"), ElementsAre(one));
  EXPECT_THAT(ParseConfiguration(""), ElementsAre());
}

TEST(Configuration, ReadsOptions) {
  // Names are matched with their case, so "-port" and its 81 are ignored. The final "-Port" has no
  // value, and the default of 80 stays.
  const std::string arguments[] = {"-Server", "192.0.2.9", "-Path",   "/lists", "-port",
                                   "81",      "-File",     "all.txt", "-Port"};
  const Options options = ReadOptions(arguments);
  EXPECT_EQ(options.server, "192.0.2.9");
  EXPECT_EQ(options.path, "/lists");
  EXPECT_EQ(options.file, "all.txt");
  EXPECT_EQ(options.port, 80);
}

}  // namespace
}  // namespace quorview
