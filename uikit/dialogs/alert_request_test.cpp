#include "uikit/dialogs/alert_request.h"

#include <gtest/gtest.h>

#include "platform/dialogs/dialog.h"
#include "uikit/dialogs/alert_text.h"

namespace uikit {
namespace {

TEST(AlertRequest, LeadsEachSegmentByItsLayout) {
  AlertRequest request("a\r\tb", kAlertLeft);
  request.AppendBlankLine();
  request.Append("x");
  request.AppendFormat("%1 of %2", kAlertContinued, ", ", 3, 4);
  request.AppendBlankLine();  // costs nothing at the end
  EXPECT_EQ(request.GetText(),
            "\x01"
            "a\n b"
            "\x06"
            "\x02"
            "x, 3 of 4");
  EXPECT_EQ(request.PlainText(), "a\n b\n\nx, 3 of 4");

  EXPECT_EQ(AlertRequest({"one", "two", "three"}, kAlertContinued, ", ").GetText(),
            "\x02"
            "one, two, three");
}

class AlertText : public testing::Test {
 protected:
  AlertText() { SelectObject(dc_, font_); }
  ~AlertText() override {
    DeleteDC(dc_);
    DeleteObject(font_);
  }
  std::vector<std::string> Shown(const AlertRequest& request, int lines) {
    std::vector<std::string> texts;
    const RECT area{0, 0, 300, lines * line_};
    for (const AlertPiece& piece : LayOutAlertText(dc_, request.GetText(), area)) texts.push_back(piece.text);
    return texts;
  }

  HDC dc_ = CreateDC(nullptr);
  HFONT font_ = CreateDialogFont("MS Sans Serif", 10);
  int line_ = GetFontBaseUnits(font_).cy;
};

TEST_F(AlertText, GivesUpBlankLinesFirst) {
  AlertRequest request("first");
  request.AppendBlankLine();
  request.Append("second");
  request.Append("third");
  using Texts = std::vector<std::string>;
  EXPECT_EQ(Shown(request, 4), (Texts{"first", " ", "second", "third"}));
  EXPECT_EQ(Shown(request, 3), (Texts{"first", "second", "third"}));
  EXPECT_EQ(Shown(request, 1), (Texts{"first", "second"}));
}

TEST_F(AlertText, CentersBlocksByTheWidest) {
  AlertRequest request("short", kAlertBlock);
  request.Append("a longer name", kAlertBlock);
  const auto pieces = LayOutAlertText(dc_, request.GetText(), {0, 0, 300, 200});
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(pieces[0].place.left, pieces[1].place.left);
  EXPECT_EQ(pieces[1].place.left, (300 - GetTextExtent(dc_, "a longer name").cx) / 2);
}

TEST_F(AlertText, ShowsLongAddressesWhole) {
  const std::string address = "a.person.with.a.long.name@a.department.of.a.university.example";
  const auto pieces = LayOutAlertText(dc_, AlertRequest("To: " + address).GetText(), {0, 0, 150, 200});
  ASSERT_EQ(pieces.size(), 1u);
  std::string shown = pieces[0].text;
  EXPECT_GE(std::ranges::count(shown, '\n'), 2);
  std::erase(shown, '\n');
  EXPECT_EQ(shown, "To: " + address);
}

TEST_F(AlertText, ShortensPathsUntilTheyFit) {
  const std::string path = "/home/ann/a folder with a long name/another folder/letters.txt";
  EXPECT_EQ(Shown({path, kAlertPath}, 5), std::vector<std::string>{"/.../another folder/letters.txt"});

  std::string shortened = "/home/ann/mail/list.txt";
  std::vector<std::string> steps;
  while (ShortenPathText(shortened)) steps.push_back(shortened);
  EXPECT_EQ(steps, (std::vector<std::string>{"/.../ann/mail/list.txt", "/.../mail/list.txt", "/.../list.txt"}));
}

}  // namespace
}  // namespace uikit
