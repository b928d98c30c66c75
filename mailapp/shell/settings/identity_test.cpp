/*
 * Checks what an identity becomes when it is loaded from a settings text, and what is written when
 * it is saved. The fixture has a default mail box, and a second box and a news stand that inherit
 * from it. The tests go through the values of last resort, inheritance, signatures chosen
 * elsewhere, numbers out of range, and a full round trip.
 */
#include "mailapp/shell/settings/identity.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "core/file/profile_store.h"
#include "testkit/test_folder.h"

namespace mailapp {
namespace {

using testing::HasSubstr;
using testing::Not;

class IdentityTest : public testing::Test {
 protected:
  // The default box must be loaded first, since the second one reads its values from `first`.
  void Load(std::string_view text) {
    settings.Parse(text);
    first = LoadIdentity(settings, first_place, defaults);
    second = LoadIdentity(settings, second_place, defaults);
  }
  // The store starts empty, so the text shows only what this one call has written.
  std::string Saved(const IdentityPlace& place, const Identity& identity) {
    core::ProfileStore saved;
    SaveIdentity(saved, place, defaults, identity);
    return saved.Format();
  }

  const IdentityDefaults defaults{
      "ann", "Ann Example", "example.com", "Traders", 1, "/Home/user001/", "/Home/", [](std::string_view name) {
        // The user may write as "ann", with seat 1, or as "sales", with seat 7. Other names are
        // refused.
        return name == "ann" || name == "sales" ? std::optional<std::uint16_t>(name == "ann" ? 1 : 7) : std::nullopt;
      }};
  core::ProfileStore settings;
  Identity first, second;
  const IdentityPlace first_place{"DESKMAIL", "first", false, nullptr, 1};
  // The pointer refers to the fixture's member, so it sees whatever Load has last put there.
  const IdentityPlace second_place{"DESKMAIL", "second", false, &first, 2};
  // Without an access of its own, the stand takes that of the default box.
  const IdentityPlace stand_place{"DESKNEWS", "stand", true, &first, {}};
};

TEST_F(IdentityTest, WithoutSettingsItIsTheUsers) {
  Load("");
  for (const Identity& identity : {first, second}) {
    EXPECT_EQ(identity.reply_to, "Ann Example <ann@example.com>");
    EXPECT_EQ(identity.organization, "Traders");
    EXPECT_EQ(identity.mdn_to, "");
    EXPECT_EQ(identity.signature, "/Home/user001/standard.sig");
    EXPECT_EQ(identity.import_path, "/Home/");
  }
  EXPECT_EQ(first.default_access, 1);  // each box keeps the access of its record
  EXPECT_EQ(second.default_access, 2);
}

TEST_F(IdentityTest, OtherPlacesFollowTheDefaultBox) {
  Load(
      "[DESKMAIL first]\nSender=sales\nReplyTo=a@x.org\nMDNTo=a@x.org\nAttribution=%a said\nColor12=1,2,3\n"
      "ExportPath=/Out\n[DESKMAIL second]\nSender=boss\nReplyTo=b@x.org\nOrganization=-\n");
  EXPECT_EQ(second.sender, "sales");  // the user may not be "boss"
  EXPECT_EQ(second.sender_seat, 7);
  // The first box has the same address in ReplyTo and MDNTo, so the second asks for receipts at
  // its own reply address.
  EXPECT_EQ(second.mdn_to, "b@x.org");
  EXPECT_EQ(second.organization, "");
  EXPECT_EQ(second.attribution, "%a said");
  EXPECT_EQ(second.colors[kListText], RGB(1, 2, 3));
  EXPECT_EQ(second.export_path, "/Out/");
  // The stand has its news text although the default box has an attribution of its own.
  EXPECT_EQ(LoadIdentity(settings, stand_place, defaults).attribution, "In article %m, %a writes");
}

TEST_F(IdentityTest, WhereOthersMayWriteNoOtherFileIsTakenAsTheSignature) {
  const TestFolder home;
  IdentityDefaults shared = defaults;
  shared.user_folder = home.Path("user001/");
  std::filesystem::create_directory(shared.user_folder);
  // This sets up the case in the test's name: a user's folder that everyone may write to.
  std::filesystem::permissions(shared.user_folder, std::filesystem::perms::all);
  const std::string config = std::getenv("XDG_CONFIG_HOME");
  setenv("XDG_CONFIG_HOME", home.path().c_str(), true);
  Identity own = LoadIdentity(settings, first_place, shared);
  // The file lies outside the user's folder and is accepted below because the save has noted it.
  own.signature = home.Path("own.sig");
  SaveIdentity(settings, first_place, shared, own);
  EXPECT_EQ(LoadIdentity(settings, first_place, shared).signature, home.Path("own.sig"));

  // Each pair has the stored name and the path expected below the test's folder. A plain name in
  // the user's folder is taken; the two that lead out of it fall back on standard.sig.
  for (const auto& [name, path] : {std::pair{std::string("Work.sig"), "user001/Work.sig"},
                                   {home.Path(".netrc"), "user001/standard.sig"},
                                   {"../.netrc", "user001/standard.sig"}}) {
    settings.SetString("DESKMAIL", "first", "Signature", name);
    own = LoadIdentity(settings, first_place, shared);
    EXPECT_EQ(own.signature, home.Path(path)) << name;
    // For the refused names the signature equals the usual one and StoredSignature finds none, so
    // the save doesn't touch the key.
    SaveIdentity(settings, first_place, shared, own);  // leaves it to the account that has chosen it
    EXPECT_EQ(settings.GetString("DESKMAIL", "first", "Signature"), name);
  }
  setenv("XDG_CONFIG_HOME", config.c_str(), true);
}

TEST_F(IdentityTest, NumbersOutOfRangeAreReplaced) {
  // 7 is cut to the last action, 3 goes back to the first choice, and 5 is ignored in favor of the
  // record's access, 1.
  Load("[DESKMAIL first]\nMDNAction=7\nFlash=3\nDefPrivate=5\n");
  EXPECT_EQ(first.mdn_action, MdnAction::kDefer);
  EXPECT_EQ(first.flash, Flash::kWhileMail);
  EXPECT_EQ(first.default_access, 1);
}

TEST_F(IdentityTest, OnlyDifferencesAreSavedAndComeBack) {
  Load("[DESKMAIL first]\nUsername=A. Example\nColor3=9,9,9\nScreenFont=Courier New,14,0,0,0,700,0,0,0,0,0,0,0,49\n");
  // The second box has these values only from the first, so none of them is a difference.
  for (const char* key : {"Username", "Color", "Font", "Signature", "ReplyTo", "Path"})
    EXPECT_THAT(Saved(second_place, second), Not(HasSubstr(key)));
  // A stand writes no numbers either, so not a single key is left.
  EXPECT_EQ(Saved(stand_place, LoadIdentity(settings, stand_place, defaults)).find('='), std::string::npos);

  // The usual texts aren't empty, so these have to be saved as "-" to come back empty.
  second.organization = second.forward = "";
  second.signature = "/Home/user001/Work.sig";
  second.print_font.lfHeight = 17;
  second.flash = Flash::kNever;
  // Both sections are needed, because the second box gets what it didn't save from the first.
  const std::string saved = Saved(first_place, first) + Saved(second_place, second);
  EXPECT_THAT(saved, HasSubstr("Signature=Work.sig"));
  const Identity before = second;
  // Nothing of the earlier settings may remain, or it could hide a value that wasn't saved.
  settings.Clear();
  Load(saved);
  EXPECT_EQ(second.organization + second.forward, "");
  EXPECT_EQ(second.full_name, "A. Example");
  EXPECT_EQ(second.signature, before.signature);
  EXPECT_EQ(second.colors, before.colors);
  EXPECT_EQ(second.screen_font.lfHeight, before.screen_font.lfHeight);
  // The height of the print font is saved in points and has to return as the same number.
  EXPECT_EQ(second.print_font.lfHeight, 17);
  EXPECT_EQ(second.flash, Flash::kNever);
}

}  // namespace
}  // namespace mailapp
