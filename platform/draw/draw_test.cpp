#include <gtest/gtest.h>

#include <array>
#include <thread>

#include "platform/draw/gdi.h"
#include "platform/draw/glyph_table.h"
#include "platform/draw/screen.h"
#include "platform/draw/surface.h"

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = RGB(0, 0, 0), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// A memory context with a white bitmap of its own.
struct Sheet {
  Sheet(int width, int height, bool monochrome = false)
      : dc(CreateCompatibleDC(nullptr)),
        bitmap(monochrome ? CreateMonochromeBitmap(width, height) : CreateCompatibleBitmap(nullptr, width, height)) {
    SelectObject(dc, bitmap);
    FillSolidRect(dc, {0, 0, width, height}, kWhite);
  }
  ~Sheet() {
    DeleteDC(dc);
    DeleteObject(bitmap);
  }
  // One letter a pixel; white is a blank.
  std::string Row(int y, int width) const {
    std::string row;
    for (int x = 0; x < width; ++x) {
      COLORREF c = GetPixel(dc, x, y);
      row += c == kWhite ? ' ' : c == kBlack ? '#' : c == kRed ? 'r' : c == kBlue ? 'b' : '?';
    }
    return row;
  }
  const HDC dc;
  const HBITMAP bitmap;
};

// A window of 40 x 20 at (10, 5) of its surface, with a hole where another window lies.
class HoledWindow : public DrawTarget {
 public:
  HoledWindow() { surface->Resize(60, 40, 0xFFFFFFFF); }
  std::shared_ptr<Surface> GetSurface() override { return surface; }
  Region Visible(POINT& origin) override {
    origin = {10, 5};
    Region all(RECT{10, 5, 50, 25});
    all.Subtract(hole);
    return all;
  }
  void Drawn() override { ++drawn; }
  bool Black(int x, int y) const { return surface->pixels[y * 60 + x] == 0xFF000000; }

  std::shared_ptr<Surface> surface = std::make_shared<Surface>();
  RECT hole{20, 10, 30, 15};
  int drawn = 0;
};

}  // namespace

TEST(Draw, LinesLeaveOutTheirLastPixel) {
  for (POINT to : {POINT{15, 10}, {5, 10}, {10, 15}, {10, 5}, {15, 15}, {5, 5}, {13, 4}}) {
    Sheet sheet(20, 20);
    MoveTo(sheet.dc, 10, 10);
    LineTo(sheet.dc, to.x, to.y);
    EXPECT_EQ(GetPixel(sheet.dc, 10, 10), kBlack);
    EXPECT_EQ(GetPixel(sheet.dc, to.x, to.y), kWhite) << to.x << "," << to.y;
  }
}

TEST(Draw, FocusRectangleDrawnTwiceVanishes) {
  Sheet sheet(8, 6);
  DrawFocusRect(sheet.dc, {0, 0, 8, 6});
  EXPECT_EQ(sheet.Row(0, 8), "# # # # ");
  DrawFocusRect(sheet.dc, {0, 0, 8, 6});
  EXPECT_EQ(sheet.Row(0, 8), "        ");
}

TEST(Draw, PolygonsFillByTheAlternateRule) {
  Sheet sheet(10, 4);
  // A frame: the inner square is left out.
  const std::array points{POINT{0, 0}, POINT{9, 0}, POINT{9, 4}, POINT{0, 4}, POINT{0, 0},
                          POINT{3, 1}, POINT{6, 1}, POINT{6, 3}, POINT{3, 3}, POINT{3, 1}};
  FillPolygon(sheet.dc, points, GetStockObject(BLACK_BRUSH));
  EXPECT_EQ(sheet.Row(0, 10), "######### ");
  EXPECT_EQ(sheet.Row(1, 10), "###   ### ");
}

TEST(Draw, CodesCombinePatternSourceAndTarget) {
  // Black pattern; source and target go through black black, black white, white black, white white.
  for (auto [code, expected] : {std::pair<DWORD, const char*>{SRCCOPY, "##  "},
                                {SRCAND, "### "},
                                {SRCPAINT, "#   "},
                                {SRCINVERT, "#  #"},
                                {NOTSRCCOPY, "  ##"},
                                {MERGEPAINT, "  # "},
                                {MERGECOPY, "####"},
                                {PATCOPY, "####"},
                                {DSTINVERT, " # #"},
                                {0x00220326, "# ##"},
                                {0x00990066, " ## "}}) {
    Sheet target(4, 1), source(4, 1);
    SelectObject(target.dc, GetStockObject(BLACK_BRUSH));
    for (int x : {0, 2}) SetPixel(target.dc, x, 0, kBlack);
    for (int x : {0, 1}) SetPixel(source.dc, x, 0, kBlack);
    BitBlt(target.dc, 0, 0, 4, 1, source.dc, 0, 0, code);
    EXPECT_EQ(target.Row(0, 4), expected) << std::hex << code;
  }
}

TEST(Draw, PicturesKeepTheirShapeThroughAMask) {
  Sheet picture(4, 1), mask(4, 1, true), target(4, 1);
  SetPixel(picture.dc, 1, 0, kRed);
  SetPixel(picture.dc, 2, 0, kBlack);
  BitBlt(mask.dc, 0, 0, 4, 1, picture.dc, 0, 0, SRCCOPY);  // white where the picture has its background colour
  EXPECT_EQ(mask.Row(0, 4), " ## ");

  SetTextColor(target.dc, kBlue);
  SetBkColor(target.dc, kRed);
  BitBlt(target.dc, 0, 0, 4, 1, mask.dc, 0, 0, SRCCOPY);
  EXPECT_EQ(target.Row(0, 4), "rbbr");

  // An icon drawn on white leaves its shape in black.
  Sheet shape(4, 1, true);
  HICON icon = CreateIconFromPixels(4, 1, std::array<std::uint32_t, 4>{0, 0xFF0000FF, 0xFF202020, 0x20000000});
  DrawIcon(shape.dc, 0, 0, icon, 4, 1);
  EXPECT_EQ(shape.Row(0, 4), " ## ");
  DestroyIcon(icon);
}

TEST(Draw, CopiesOverlapAndStretch) {
  Sheet sheet(8, 1);
  SetPixel(sheet.dc, 0, 0, kRed);
  SetPixel(sheet.dc, 1, 0, kBlue);
  BitBlt(sheet.dc, 1, 0, 7, 1, sheet.dc, 0, 0, SRCCOPY);
  EXPECT_EQ(sheet.Row(0, 8), "rrb     ");
  BitBlt(sheet.dc, 4, 0, 4, 1, sheet.dc, -2, 0, SRCCOPY);  // pixels that don't exist change nothing
  EXPECT_EQ(sheet.Row(0, 8), "rrb   rr");

  Sheet wide(8, 1);
  StretchBlt(wide.dc, 0, 0, 8, 1, sheet.dc, 0, 0, 4, 1, SRCCOPY);
  EXPECT_EQ(wide.Row(0, 8), "rrrrbb  ");

  Sheet fax(9, 9, true), small(3, 3);
  SetPixel(fax.dc, 4, 4, kBlack);
  StretchBlt(small.dc, 0, 0, 3, 3, fax.dc, 0, 0, 9, 9, SRCCOPY);
  EXPECT_EQ(small.Row(1, 3), " # ");
}

TEST(Draw, ClippingFollowsTheViewportAndIsRestored) {
  Sheet sheet(10, 1);
  SetViewportOrg(sheet.dc, 2, 0);
  int saved = SaveDC(sheet.dc);
  IntersectClipRect(sheet.dc, {0, 0, 6, 1});
  ExcludeClipRect(sheet.dc, {2, 0, 4, 1});
  EXPECT_FALSE(RectVisible(sheet.dc, {2, 0, 4, 1}));
  FillSolidRect(sheet.dc, {-5, -5, 20, 20}, kBlack);
  SetViewportOrg(sheet.dc, 0, 0);
  EXPECT_EQ(sheet.Row(0, 10), "??##??##??");
  RECT box;
  EXPECT_TRUE(GetClipBox(sheet.dc, &box));
  EXPECT_EQ(box, (RECT{2, 0, 8, 1}));
  IntersectClipRect(sheet.dc, {20, 0, 30, 1});
  EXPECT_FALSE(GetClipBox(sheet.dc, &box));
  EXPECT_TRUE(RestoreDC(sheet.dc, saved));
  EXPECT_TRUE(GetClipBox(sheet.dc, &box));
  EXPECT_EQ(box, (RECT{-2, 0, 8, 1}));
}

TEST(Draw, WindowsAreDrawnOnlyWhereTheyAreVisible) {
  auto window = std::make_shared<HoledWindow>();
  HDC dc = CreateDC(window);
  window->surface->dirty = {};
  FillSolidRect(dc, {5, 0, 100, 100}, kBlack);
  EXPECT_TRUE(window->Black(15, 5) && window->Black(49, 24) && window->Black(30, 12));
  EXPECT_FALSE(window->Black(14, 5) || window->Black(50, 24) || window->Black(20, 10) || window->Black(29, 14));
  EXPECT_EQ(window->surface->dirty, (RECT{15, 5, 50, 25}));
  EXPECT_EQ(window->drawn, 1);

  window->hole = {};  // the other window went away
  ++window->surface->generation;
  FillSolidRect(dc, {0, 0, 100, 100}, kBlack);
  EXPECT_TRUE(window->Black(20, 10));
  DeleteDC(dc);
}

TEST(Draw, ADeletedObjectStaysWhileItIsSelected) {
  Sheet sheet(4, 1);
  HBRUSH brush = CreateSolidBrush(kRed);
  HBRUSH before = SelectObject(sheet.dc, brush);
  DeleteObject(brush);
  PatBlt(sheet.dc, 0, 0, 2, 1, PATCOPY);
  EXPECT_EQ(sheet.Row(0, 4), "rr  ");
  SelectObject(sheet.dc, before);
  DeleteObject(GetStockObject(BLACK_BRUSH));  // not ours to delete
  FillRect(sheet.dc, {0, 0, 4, 1}, GetStockObject(BLACK_BRUSH));
  EXPECT_EQ(sheet.Row(0, 4), "####");
}

TEST(Text, FontsHaveTheSizesThatDialogsCountOn) {
  HDC dc = CreateDC(nullptr);
  struct Case {
    LOGFONT font;
    int width, height;  // of the average letter, and of the line
    bool fixed;
  };
  for (const auto& [font, width, height, fixed] :
       {Case{{.lfHeight = -11, .lfFaceName = "MS Sans Serif"}, 6, 13, false},
        Case{{.lfHeight = -13, .lfFaceName = "MS Sans Serif"}, 8, 16, false},
        Case{{.lfHeight = -13, .lfFaceName = "Courier New"}, 8, 15, true},
        Case{{.lfHeight = -13, .lfPitchAndFamily = FIXED_PITCH, .lfFaceName = "Unknown"}, 8, 15, true},
        Case{{.lfFaceName = "Arial"}, 8, 15, false}}) {
    HFONT made = CreateFontIndirect(font);
    SelectObject(dc, made);
    TEXTMETRIC metrics;
    ASSERT_TRUE(GetTextMetrics(dc, &metrics));
    int letters = GetTextExtent(dc, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz").cx;
    EXPECT_EQ((letters / 26 + 1) / 2, width) << font.lfFaceName;
    EXPECT_EQ(metrics.tmHeight, height) << font.lfFaceName;
    EXPECT_EQ(!(metrics.tmPitchAndFamily & TMPF_FIXED_PITCH), fixed) << font.lfFaceName;
    DeleteObject(made);
  }
  DeleteDC(dc);
}

TEST(Text, LooksTheSameDrawnAtOnceInPiecesOrThroughClips) {
  const std::string text = "Waffle: \"fj\xDF\xC4\" 10 \x80, jelly";
  for (const LOGFONT& font : {LOGFONT{.lfHeight = -11, .lfFaceName = "MS Sans Serif"},
                              LOGFONT{.lfHeight = -17, .lfWeight = FW_BOLD, .lfFaceName = "Arial"}}) {
    Sheet whole(300, 30), pieces(300, 30), clipped(300, 30);
    HFONT made = CreateFontIndirect(font);
    for (const Sheet* sheet : {&whole, &pieces, &clipped}) {
      SelectObject(sheet->dc, made);
      SetBkMode(sheet->dc, TRANSPARENT);
    }
    TextOut(whole.dc, 3, 2, text);
    SetTextAlign(pieces.dc, TA_UPDATECP);
    MoveTo(pieces.dc, 3, 2);
    for (char c : text) TextOut(pieces.dc, 0, 0, std::string_view(&c, 1));
    for (int x = 0; x < 300; x += 7) {
      SaveDC(clipped.dc);
      IntersectClipRect(clipped.dc, {x, 0, x + 7, 30});
      TextOut(clipped.dc, 3, 2, text);
      RestoreDC(clipped.dc, -1);
    }
    int ink = 0;
    for (int y = 0; y < 30; ++y)
      for (int x = 0; x < 300; ++x) {
        ASSERT_EQ(GetPixel(whole.dc, x, y), GetPixel(pieces.dc, x, y)) << x << "," << y;
        ASSERT_EQ(GetPixel(whole.dc, x, y), GetPixel(clipped.dc, x, y)) << x << "," << y;
        ink += GetPixel(whole.dc, x, y) != kWhite;
      }
    EXPECT_GT(ink, 200);
    DeleteObject(made);
  }
}

TEST(Text, DrawTextBreaksAlignsAndMeasures) {
  HDC dc = CreateDC(nullptr);
  SelectObject(dc, GetStockObject(SYSTEM_FIXED_FONT));  // 8 x 15
  struct Case {
    const char* text;
    int width;  // of the area
    unsigned format;
    SIZE size;
  };
  for (const Case& c : {Case{"one two three", 60, DT_WORDBREAK, {56, 30}},       // "one two", "three"
                        Case{"one  two", 30, DT_WORDBREAK, {24, 30}},            // blanks at the break vanish
                        Case{"a extraordinary b", 40, DT_WORDBREAK, {104, 45}},  // a long word stands alone
                        Case{"one\r\n\r\ntwo\n", 10, DT_LEFT, {24, 45}}, Case{"one\ntwo", 10, DT_SINGLELINE, {56, 15}},
                        Case{"&Save && close", 10, DT_SINGLELINE, {96, 15}},
                        Case{"&Save && close", 10, DT_SINGLELINE | DT_NOPREFIX, {112, 15}},
                        Case{"a long subject", 72, DT_SINGLELINE | DT_END_ELLIPSIS, {72, 15}}}) {
    RECT area{100, 50, 100 + c.width, 60};
    EXPECT_EQ(DrawText(dc, c.text, &area, c.format | DT_CALCRECT), c.size.cy) << c.text;
    EXPECT_EQ(area, (RECT{100, 50, 100 + c.size.cx, 50 + c.size.cy})) << c.text;
  }
  // A link in a letter may be as long as the letter.
  RECT area{0, 0, 72, 15};
  DrawText(dc, std::string(3'000'000, 'x'), &area, DT_SINGLELINE | DT_END_ELLIPSIS | DT_CALCRECT);
  EXPECT_EQ(Width(area), 72);
  DeleteDC(dc);
}

TEST(Text, DrawTextPlacesAndUnderlines) {
  Sheet sheet(100, 40);
  SelectObject(sheet.dc, GetStockObject(SYSTEM_FIXED_FONT));
  auto ink = [&] {  // what was drawn, and the sheet is white again
    RECT all;
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 100; ++x)
        if (GetPixel(sheet.dc, x, y) != kWhite) all = UnionRect(all, {x, y, x + 1, y + 1});
    FillSolidRect(sheet.dc, {0, 0, 100, 40}, kWhite);
    return all;
  };
  RECT area{20, 0, 100, 40};
  DrawText(sheet.dc, "H", &area, DT_SINGLELINE);
  RECT left = ink();
  DrawText(sheet.dc, "H", &area, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
  EXPECT_EQ(ink(), OffsetRect(left, 36, 12));
  DrawText(sheet.dc, "H", &area, DT_SINGLELINE | DT_RIGHT | DT_BOTTOM);
  EXPECT_EQ(ink(), OffsetRect(left, 72, 25));
  DrawText(sheet.dc, "&H", &area, DT_SINGLELINE);
  RECT marked = ink();
  EXPECT_EQ(marked.left, 20);
  EXPECT_EQ(marked.right, 28);
  EXPECT_GT(marked.bottom, left.bottom);
  RECT small{20, 0, 24, 5};
  DrawText(sheet.dc, "HHH", &small, DT_SINGLELINE);
  RECT cut = ink();
  EXPECT_EQ(IntersectRect(cut, small), cut);
}

TEST(Text, TabsReachTheirStops) {
  Sheet sheet(200, 20);
  SelectObject(sheet.dc, GetStockObject(SYSTEM_FIXED_FONT));
  const std::array stops{30, 100};
  EXPECT_EQ(TabbedTextOut(sheet.dc, 0, 0, "ab\tc\td", stops, 0).cx, 108);
  EXPECT_EQ(TabbedTextOut(sheet.dc, 0, 0, "abcd\tc", stops, 0).cx, 108);  // past the first stop
  EXPECT_EQ(TabbedTextOut(sheet.dc, 0, 0, "a\tb\tc", std::array{50}, 0).cx, 108);
  EXPECT_EQ(TabbedTextOut(sheet.dc, 10, 0, "a\tb", stops, 10).cx, 38);
}

TEST(Draw, ThreadsShareAWindow) {
  auto window = std::make_shared<HoledWindow>();
  window->hole = {};
  std::vector<std::thread> threads;
  for (int part = 0; part < 4; ++part)
    threads.emplace_back([&window, part] {
      HDC dc = CreateDC(std::make_shared<HoledWindow>(*window));
      for (int i = 0; i < 500; ++i) {
        FillSolidRect(dc, {part * 10, 0, part * 10 + 10, 20}, i % 2 ? kBlack : kWhite);
        TextOut(dc, part * 10, 0, "x");
        if (part == 3) {
          std::lock_guard lock(window->surface->mutex);
          window->surface->Resize(i % 2 ? 60 : 30, 40, 0xFFFFFFFF);
        }
      }
      DeleteDC(dc);
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(window->surface->width, 60);
}

TEST(DenseScreens, ProgramsSeeTheSamePixelsAndWidths) {
  const auto draw = [](int fineness) {
    const ScreenInfo before = GetScreen();
    SetScreen({before.size, fineness});
    const Sheet sheet(40, 30), mask(4, 4, true);
    FillSolidRect(sheet.dc, {1, 1, 9, 4}, kRed);
    MoveTo(sheet.dc, 20, 2);
    LineTo(sheet.dc, 12, 2);
    LineTo(sheet.dc, 12, 9);
    DrawFocusRect(sheet.dc, {22, 1, 31, 9});
    BitBlt(sheet.dc, 3, 12, 20, 8, sheet.dc, 0, 0, SRCCOPY);
    SetPixel(mask.dc, 1, 2, kBlack);
    StretchBlt(sheet.dc, 28, 12, 8, 8, mask.dc, 0, 0, 4, 4, SRCAND);
    std::string seen = std::to_string(GetTextExtent(sheet.dc, "Larkmoor").cx) + " at " +
                       std::to_string(GetDeviceCaps(sheet.dc, LOGPIXELSX));
    for (int y = 0; y < 30; ++y) seen += "\n" + sheet.Row(y, 40);
    SetScreen(before);
    return seen;
  };
  EXPECT_EQ(draw(2), draw(1));
  EXPECT_EQ(draw(3), draw(1));
}

TEST(DenseScreens, LettersKeepTheirTails) {
  const auto height_of_g = [](int size, int fineness) {
    LOGFONT font;
    font.lfFaceName = "MS Sans Serif";
    font.lfHeight = -size;
    return GlyphTable::For(font).GetPictures(fineness).characters['g'].height;
  };
  EXPECT_GE(height_of_g(11, 2), height_of_g(22, 1));
}
