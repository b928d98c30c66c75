// However many parts, lines or links a letter has, it opens, answers and closes in time that is in line with its size.
#include "mailapp/display/links/mailto.h"
#include "mailapp/display/pictures/picture_image.h"
#include "mailapp/display/testing/part_test.h"
#include "testkit/processor_time.h"

namespace mailapp {
namespace {

std::string Repeat(std::size_t count, std::string_view piece) {
  std::string text;
  while (count-- > 0) text += piece;
  return text;
}

void ExpectTimeInLineWithSize(std::size_t count, const std::function<void(std::size_t)>& work) {
  EXPECT_LT(testkit::GrowthOfTime(count, work), testkit::kMostGrowth);
}

using HostileLetters = PartTest;

// The pictures all stay alive in the vector until the work ends, so creating and destroying one
// among thousands of others is part of what is measured.
TEST_F(HostileLetters, WithManySmallPictures) {
  constexpr std::uint32_t kBlack = 0xFF000000;
  const outside::DecodedPicture dot{.width = 1, .height = 1, .pixels = {&kBlack, 1}, .full_size = {1, 1}};
  ExpectTimeInLineWithSize(5000, [&](std::size_t count) {
    std::vector<std::unique_ptr<PictureImage>> pictures;
    while (pictures.size() < count) pictures.push_back(std::make_unique<PictureImage>(PictureImage::Source{}, dot));
  });
}

TEST_F(HostileLetters, WithLinesThatAreShownAboveManyLinks) {
  // The count of links comes in three times: in the attached text, in the body and in the lines
  // inserted at the top. Objects that aren't links come on top, hence more than 3 * count.
  ExpectTimeInLineWithSize(1000, [&](std::size_t count) {
    const std::string links = Repeat(count, "mid:a\n");
    Read(Multipart("mixed", {"Content-Disposition: attachment; filename=a.txt\n\n" + links, "\n" + links}));
    Press("Show");
    text_->InsertLines(std::vector<std::string>(count, "X-Link: mid:a"), 0, true);
    EXPECT_GT(text_->objects().size(), 3 * count);
    // Taking out all the links again belongs to the measured work.
    text_->DeleteFrom(0);
  });
}

TEST_F(HostileLetters, WithManyFieldsInAMailLink) {
  // Each "=&" is a field with neither name nor value. Each "%0A" must add exactly one to the size
  // of the body.
  ExpectTimeInLineWithSize(100'000, [](std::size_t count) {
    EXPECT_EQ(ParseMailto("ann@box1?" + Repeat(count, "=&") + "body=" + Repeat(count, "%0A")).body.size(), count);
  });
}

}  // namespace
}  // namespace mailapp
