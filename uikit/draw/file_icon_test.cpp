/*
 * Builds icons and small program files byte by byte and checks which icon is picked from them, how
 * it is drawn and what damage does. Icon makes one image, PeProgram and NeProgram wrap images in
 * their format's resource tables, and both put their header behind the DOS header from Start.
 * Examine writes such a file into the test folder, opens it and sums up the result in a short text
 * for the tests to compare.
 */
#include "uikit/draw/file_icon.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace uikit {
namespace {

// The lowest byte comes first, as in Windows files: Numbers(2, {0x14C}) gives 4C 01. Higher bytes
// that don't fit are dropped.
std::string Numbers(int bytes, std::initializer_list<std::uint32_t> values) {
  std::string text;
  for (std::uint32_t value : values)
    for (int i = 0; i < bytes; i++) text += char(value >> 8 * i);
  return text;
}
std::string Words(std::initializer_list<std::uint32_t> values) { return Numbers(2, values); }
std::string Dwords(std::initializer_list<std::uint32_t> values) { return Numbers(4, values); }

// All in the first colour, red, and clear in its lowest row.
std::string Icon(int width, int height, int bits) {
  // An icon's header counts picture and mask together, hence twice the height. At 32x32x4 the
  // parts add up to 40 + 64 + 512 + 128 = 744 bytes.
  std::string icon = Dwords({40, std::uint32_t(width), std::uint32_t(height) * 2}) + Words({1, std::uint32_t(bits)});
  icon.resize(40);
  // Each pixel is 0 and so takes the first palette entry, whose bytes stand as blue, green, red,
  // 0.
  if (bits <= 8) icon += Dwords({0xFF0000}) + std::string(size_t(4 << bits) - 4, '\x11');
  const size_t row = size_t(width * bits + 31) / 32 * 4, mask_row = size_t(width + 31) / 32 * 4;
  for (size_t i = 0; i < row * size_t(height); i++) icon += bits == 24 ? "\x00\x00\xFF"[i % row % 3] : '\0';
  // Rows are stored from the bottom up, so the mask's first row is the lowest; its set bits are
  // the clear pixels.
  return icon + std::string(mask_row, '\xFF') + std::string(mask_row * size_t(height - 1), '\0');
}

// The DOS header fills 64 bytes: the word at 24 and the position at 60 both say 64, which is where
// the new header follows.
std::string Start(std::string_view new_header) {
  std::string start = "MZ";
  start.resize(24);
  start += Words({64});
  start.resize(60);
  return start + Dwords({64}) + std::string(new_header);
}

std::string PeProgram(const std::vector<std::string>& icons, std::string_view section = ".rsrc") {
  constexpr std::uint32_t kAddress = 0x4000, kStart = 0x200, kSub = 0x80000000;
  std::string head = std::string("PE\0\0", 4) + Words({0x14C, 1});
  head.resize(4 + 20);
  head += section;
  head.resize(4 + 20 + 12);
  head += Dwords({kAddress, 0, kStart});
  std::string file = Start(head);
  file.resize(kStart);
  const auto directory = [](std::uint32_t count) { return Dwords({0, 0, 0}) + Words({0, count}); };
  const auto count = std::uint32_t(icons.size());
  std::string tree = directory(2) + Dwords({14, 32, ExeFile::kIcon, kSub | 32}) + directory(count), leaves, data;
  // Offsets count from the section's start. With two icons, the icon directory at 32 ends at 64,
  // the two language directories of 24 bytes end at 112 and the table ends at 144, where the data
  // begin.
  const std::uint32_t languages = 32 + 16 + count * 8, places = languages + count * 24;
  for (std::uint32_t i = 0; i < count; i++) {
    tree += Dwords({i + 1, kSub | (languages + i * 24)});
    leaves += directory(1) + Dwords({1033, places + i * 16});
  }
  std::string table;
  for (const std::string& icon : icons) {
    // Unlike the offsets in the tree, this is an address in the loaded program, so kAddress is
    // added.
    table += Dwords({kAddress + places + count * 16 + std::uint32_t(data.size()), std::uint32_t(icon.size()), 0, 0});
    data += icon;
  }
  return file + tree + leaves + table + data;
}

std::string NeProgram(const std::string& icon) {
  std::string head = "NE";
  head.resize(36);
  head += Words({64});
  head.resize(64);
  // The first word, 4, is the shift for positions and lengths: 16 << 4 is 256, where the icon is
  // put below, and an icon of 744 bytes counts as 47 units.
  head += Words({4, 0x8001, 1, 0, 0, 9, 9, 0, 0, 0, 0}) +                                     // another type
          Words({0x8003, 1, 0, 0, 16, std::uint32_t(icon.size() + 15) / 16, 0, 1, 0, 0, 0});  // at 16 << 4
  std::string file = Start(head);
  file.resize(256);
  file += icon;
  file.resize((file.size() + 15) / 16 * 16);
  return file;
}

class FileIconTest : public testing::Test {
 protected:
  // Kind, size and depth of what is chosen for a display of 4 bits.
  std::string Examine(std::string_view program) {
    DeleteFile(folder_.Path("program.exe"));  // overwriting would wait for the disk
    folder_.Write("program.exe", program);
    ExeFile file;
    if (!file.Open(folder_.Path("program.exe"))) return "unreadable";
    std::string text = std::to_string(int(file.kind()));
    if (const auto icon = FindFileIcon(file, 4, {32, 32})) {
      const Picture picture = icon->Draw();
      EXPECT_EQ(picture.argb.size(), size_t(icon->width) * size_t(icon->height));
      text += " " + std::to_string(icon->width) + "x" + std::to_string(icon->height) + "x" + std::to_string(icon->bits);
    }
    return text;
  }

  const TestFolder folder_;
};

TEST_F(FileIconTest, KnowsTheKindsOfPrograms) {
  EXPECT_EQ(Examine(std::string(40, 'M')), "0");
  EXPECT_EQ(Examine(std::string(200, 'M')), "0");
  std::string dos = PeProgram({Icon(32, 32, 4)});
  // The word at 24 falls from 64 to 30, and the program counts as kind 1 although the position at
  // 60 still leads to a PE header.
  dos[24] = 30;
  EXPECT_EQ(Examine(dos), "1");
  EXPECT_EQ(Examine(NeProgram(Icon(32, 32, 4))), "2 32x32x4");
  EXPECT_EQ(Examine(PeProgram({Icon(32, 32, 4)})), "3 32x32x4");
  EXPECT_EQ(Examine(PeProgram({Icon(32, 32, 4)}, ".data")), "3");
  EXPECT_EQ(Examine(Start("LE" + std::string(100, '\0'))), "4");
  EXPECT_EQ(Examine("#!/bin/sh" + std::string(100, '\n')), "4");
  EXPECT_FALSE(ExeFile().Open(folder_.Path("missing.exe")));
}

TEST_F(FileIconTest, ChoosesWhatSuitsTheDisplay) {
  const std::string png = "\x89PNG\r\n\x1A\n" + std::string(100, 'x');
  // Depth goes before size: 16x16 in 4 bits beats 32x32 in 1 bit. Images deeper than the display
  // serve when nothing else is there, and a PNG image is passed over.
  for (const auto& [icons, chosen] : std::vector<std::pair<std::vector<std::string>, std::string>>{
           {{Icon(32, 32, 1), Icon(16, 16, 4)}, "3 16x16x4"},
           {{Icon(16, 16, 4), Icon(32, 32, 1), Icon(32, 32, 8), Icon(32, 32, 4), Icon(48, 48, 4)}, "3 32x32x4"},
           {{png, Icon(48, 48, 8)}, "3 48x48x8"},
           {{Icon(48, 48, 8), Icon(48, 48, 8), Icon(32, 32, 8)}, "3 48x48x8"},  // another icon begins
           {{Icon(16, 16, 24), Icon(32, 32, 32)}, "3 32x32x32"},
           {{png}, "3"},
       })
    EXPECT_EQ(Examine(PeProgram(icons)), chosen);
}

TEST_F(FileIconTest, DrawsPictureAndMask) {
  for (int bits : {1, 4, 8, 24, 32}) {
    const auto icon = StoredIcon::Read(Icon(20, 10, bits));
    ASSERT_TRUE(icon) << bits;
    const Picture picture = icon->Draw();
    // The 32-bit picture has no alpha anywhere, so the mask alone decides and its black comes out
    // opaque.
    EXPECT_EQ(picture.argb.front(), bits == 32 ? 0xFF000000 : 0xFFFF0000) << bits;
    // Pixel 180 begins the lowest of ten rows, the one that the mask clears.
    EXPECT_EQ(picture.argb[size_t(9 * 20)], 0u) << bits;
  }
  std::string cut = Icon(20, 10, 4);
  cut.pop_back();
  EXPECT_FALSE(StoredIcon::Read(cut));
}

TEST_F(FileIconTest, SurvivesDamagedFiles) {
  // The fixed seed repeats the same damage in every run of a build, so that a failure can be
  // looked into.
  std::mt19937 random(1998);
  const std::string programs[] = {PeProgram({Icon(32, 32, 4), Icon(16, 16, 8)}), NeProgram(Icon(32, 32, 4))};
  constexpr std::uint8_t kEdges[] = {0, 1, 0x7F, 0x80, 0xFF};
  int read = 0;
  for (int i = 0; i < 4000; i++) {
    std::string program = programs[i % 2];
    for (unsigned changes = 1 + random() % 4; changes; changes--) {
      // Mostly where the tables and headers are.
      const size_t at =
          random() % 8 ? 20 + random() % 100 + (random() % 2 ? 0x200 - 20 : 0) : random() % program.size();
      if (at < program.size()) program[at] = char(random() % 2 ? kEdges[random() % 5] : random());
    }
    if (random() % 10 == 0) program.resize(random() % program.size());
    // Only a size such as 32x32x4 puts an x into the text.
    read += Examine(program).find('x') != std::string::npos;
  }
  EXPECT_GT(read, 400);  // they weren't all refused at once
}

TEST_F(FileIconTest, EndsInALoopOfDirectories) {
  std::string program = PeProgram({Icon(32, 32, 4)});
  const size_t entry = 0x200 + 32 + 16 + 4;  // the icon's directory leads back to its type's
  program.replace(entry, 4, Dwords({0x80000000 | 32}));
  EXPECT_EQ(Examine(program), "3");
}

TEST_F(FileIconTest, TellsOnceWhatIsNoProgram) {
  folder_.Write("letter.exe", "Dear Ann");
  int alerts = 0;
  // The key press is prepared first, because LoadFileIcon shows its alert before it returns.
  testkit::WhenIdle([&] {
    alerts++;
    inject::PressKey(VK_RETURN);
  });
  EXPECT_FALSE(LoadFileIcon(folder_.Path("letter.exe")));
  EXPECT_EQ(alerts, 1);
  EXPECT_FALSE(LoadFileIcon(folder_.Path("letter.exe")));

  folder_.Write("plain.exe", PeProgram({}));
  folder_.Write("large.exe", PeProgram({Icon(48, 48, 4)}));
  const DrawImage plain = LoadFileIcon(folder_.Path("plain.exe")), large = LoadFileIcon(folder_.Path("large.exe"));
  EXPECT_EQ(plain.size().cx, 32);
  EXPECT_EQ(large.size().cx, 32);
  EXPECT_EQ(large.BackColor(), RGB(255, 0, 0));
}

}  // namespace
}  // namespace uikit
