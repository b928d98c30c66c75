// The whole road of a message, with the real programs as separate processes and real keys.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/records/program_kind.h"
#include "samples/provider/provider.h"
#include "store/setup/user_files.h"
#include "testkit/ask_python.h"
#include "testkit/real_programs.h"

namespace {

using testkit::Eventually, testkit::Program;

// The files admit one program of each kind, so the test takes the place that neither program uses.
constexpr core::ProgramKind kOnlooker{1};

constexpr char kQuestion[] = R"(From: =?utf-8?q?Zo=C3=AB?= <zoe@example.org>
To: ann@example.com
Subject: Tea at four?
Message-ID: <tea@example.org>
MIME-Version: 1.0
Content-Type: text/plain; charset=utf-8
Content-Transfer-Encoding: quoted-printable

Will you come?
)";

constexpr char kDescribe[] = R"(
import email, email.policy, sys
m = email.message_from_binary_file(open(sys.argv[1], "rb"), policy=email.policy.default)
print(m["From"], m["To"], m["Subject"], m["In-Reply-To"], len(m.defects), m.get_content(), sep="\n"))";

class WholeRoadTest : public testing::Test {
 protected:
  void SetUp() override {
    setenv("HOME", folder_.path().c_str(), 1);
    setenv("XDG_CONFIG_HOME", folder_.Path("config").c_str(), 1);
    setenv("XDG_DATA_HOME", folder_.Path("data").c_str(), 1);
    ASSERT_TRUE(provider_.IsListening());
    ASSERT_EQ(Program({"sample_installation", folder_.path()}).Wait(), 0u);
    core::SetProgramKind(kOnlooker);
    ASSERT_EQ(files_.SignOn(store::DataPaths::Usual(), "ann", ""), store::UserFiles::SignedOn::kDone);
    ASSERT_TRUE(files_.OpenShared());
    ASSERT_TRUE(screen_.Start(folder_));
  }

  bool Keys(const std::vector<std::string>& keys) { return screen_.Keys("^Larkmoor$", keys); }
  store::MailBox Box() { return files_.installation().mail->GetSeatBoxes(1).value().at(0); }

  TestFolder folder_;
  samples::Provider provider_{folder_.Path("provider"), samples::Provider::Contents::kNothing};
  store::UserFiles files_;
  testkit::VirtualScreen screen_;
};

TEST_F(WholeRoadTest, AMessageIsFetchedReadAndAnswered) {
  Program duvariv({"duvariv"});
  ASSERT_TRUE(screen_.Keys("Duvariv$", {"shift"}));
  Program larkmoor({"larkmoor"});
  ASSERT_TRUE(Keys({"shift"}));
  ASSERT_TRUE(provider_.mailbox().Add(kQuestion));
  ASSERT_TRUE(Eventually([&] { return Box().items == 1; }));

  // Ctrl+R marks only what the list shows, and the list must learn of the message by itself.
  ASSERT_TRUE(Eventually([&] { return Keys({"Home", "ctrl+r"}) && Box().unread == 0; }));
  ASSERT_TRUE(Keys({"Return", "ctrl+y", "Y", "e", "s", "Return", "ctrl+t"}));

  // The program asks whether we are sure, and then whether to file the original or leave it.
  ASSERT_TRUE(
      Eventually([&] { return screen_.Press("alt+y") && screen_.Press("alt+l") && !provider_.sent().Read().empty(); }));
  ASSERT_EQ(provider_.sent().Read().size(), 1u);
  folder_.Write("answer", provider_.sent().Read().begin()->second);
  EXPECT_THAT(AskPython(kDescribe, {folder_.Path("answer")}),
              AllOf(testing::StartsWith("Ann Example <ann@example.com>\nZoë <zoe@example.org>\nRe: Tea at four?\n"
                                        "<tea@example.org>\n0\n"),
                    testing::HasSubstr("Yes\n"), testing::HasSubstr(">Will you come?\n")));
  EXPECT_TRUE(Eventually([&] { return Box().items == 2; })) << "The provider's reply did not arrive.";

  ASSERT_TRUE(Keys({"alt+f", "x"}));
  EXPECT_EQ(larkmoor.Wait(), 0u);
}

}  // namespace
