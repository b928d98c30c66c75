/*
 * Checks that settings survive being stored and loaded, that a command the user hasn't chosen is
 * ignored, and how GetFetchCommand picks a program and places the URL. The expected "xdg-open" is
 * what the test's registry names for http and file URLs.
 */
#include "mailapp/display/links/url_settings.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "testkit/test_folder.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(UrlSettings, SurviveTheSettingsFile) {
  const TestFolder folder;
  core::ProfileStore store;
  EXPECT_EQ(UrlSettings::Load(store, folder.path()), UrlSettings{});
  // The blank in the path and the quotes in the parameters would show a wrong split when loading.
  const UrlSettings settings{"/opt/my browser/run", "--title \"a b\" %1", false, true};
  settings.Store(store);
  EXPECT_EQ(store.GetString("URLS", "", "Command"), "\"/opt/my browser/run\",\"--title \"a b\" %1\"");
  EXPECT_EQ(UrlSettings::Load(store, folder.path()), settings);

  // Without a program neither the parameters nor use_always are kept, so the defaults come back.
  UrlSettings{.parameters = "-x", .use_always = true}.Store(store);
  EXPECT_EQ(UrlSettings::Load(store, folder.path()), UrlSettings{});
}

TEST(UrlSettings, WhereOthersMayWriteTheirCommandIsNotTaken) {
  const TestFolder folder;
  std::filesystem::permissions(folder.path(), std::filesystem::perms::all);
  core::ProfileStore store;
  // Written straight into the store, this command isn't noted as the user's own. Store below makes
  // that note, and its command is accepted in the same open folder.
  store.SetString("URLS", "", "Command", "\"/home/tim/own.sh\",\"\"");
  EXPECT_EQ(UrlSettings::Load(store, folder.path()), UrlSettings{});
  const UrlSettings settings{.program = "/usr/bin/browser"};
  settings.Store(store);
  EXPECT_EQ(UrlSettings::Load(store, folder.path()), settings);
}

TEST(FetchCommand, KeepsTheUrlInOneArgument) {
  UrlSettings settings{"/opt/100% browser", "--open=%1 -x", false, true};
  // The "%" in the program's path isn't taken for the URL's place, and the "%1" that the URL
  // brings along isn't replaced again.
  EXPECT_THAT(GetFetchCommand(settings, false, "http://a.b/\" --evil %1"),
              ElementsAre("/opt/100% browser", "--open=http://a.b/\" --evil %1", "-x"));
  settings.parameters = "-x";
  EXPECT_THAT(GetFetchCommand(settings, false, "odd:thing"), ElementsAre("/opt/100% browser", "-x", "odd:thing"));
  // As an argument of its own, this would look like an option to the program.
  EXPECT_THAT(GetFetchCommand(settings, false, "--evil=http://a.b/c"), IsEmpty());
}

TEST(FetchCommand, PrefersTheDesktopAndWaitsForTheConnection) {
  const UrlSettings settings{.program = "browser"};
  EXPECT_THAT(GetFetchCommand(settings, true, "http://a.b/c"), ElementsAre("xdg-open", "http://a.b/c"));
  EXPECT_THAT(GetFetchCommand(settings, false, "http://a.b/c"), IsEmpty());
  EXPECT_THAT(GetFetchCommand(settings, false, "file:///tmp/a"), ElementsAre("xdg-open", "file:///tmp/a"));
  // No program is set, and none is registered for this scheme.
  EXPECT_THAT(GetFetchCommand({}, true, "odd:thing"), IsEmpty());
}

}  // namespace
}  // namespace mailapp
