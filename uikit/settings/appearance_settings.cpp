/*
 * Turns colours and fonts into comma-separated settings text and back. Reading is strict: a wrong
 * count of numbers, stray characters, or a colour part or font height out of range drops the whole
 * text for a default. Stored font heights are in points, and loading and writing convert them to
 * and from screen pixels by the screen's dots per inch. Fonts for print stay in points throughout,
 * so the caller must name the height unit that fits the font.
 */
#include "uikit/settings/appearance_settings.h"

#include <cmath>
#include <cstdlib>
#include <optional>
#include <vector>

#include "core/base/format.h"
#include "core/base/text.h"
#include "uikit/settings/strings.h"

namespace uikit {
namespace {

constexpr std::string_view kCustomSection = "CUSTOM", kCustomSub = "COLORS";
constexpr COLORREF kWhite = RGB(255, 255, 255);
// A LOGFONT face name holds 32 characters with the closing zero.
constexpr size_t kLongestFace = 31;
constexpr int kLargestFont = 1000;  // in points; more is a damaged setting

// So many decimal numbers with commas between them, and nothing else.
std::optional<std::vector<int>> ParseNumbers(std::string text, size_t count) {
  std::vector<int> numbers;
  while (numbers.size() < count) {
    if (numbers.size() + 1 < count && text.find(',') == text.npos) return {};
    // The last number takes all the remaining text, so a surplus one fails: for a count of 3,
    // "1,2,3,4" leaves "3,4", which isn't a number.
    const std::string part = numbers.size() + 1 < count ? CutToken(text, ',') : text;
    std::string_view digits = Trim(part);
    const bool negative = digits.starts_with('-');
    digits.remove_prefix(negative);
    const auto number = ParseWholeNumber(digits);
    // Keeps the casts to int and the negation in range. INT_MIN can't come out either, so std::abs
    // on a result is defined.
    if (!number || *number > 0x7FFFFFFF) return {};
    numbers.push_back(negative ? -int(*number) : int(*number));
  }
  return numbers;
}

int ScreenDotsPerInch() {
  HDC dc = CreateDC(nullptr);
  const int dots = GetDeviceCaps(dc, LOGPIXELSY);
  DeleteDC(dc);
  return dots;
}

// Drops the sign and rounds to the nearest: -16 pixels at 96 dots per inch give 16 * 72 / 96 = 12
// points, and 11 points give 14.67, so 15 pixels.
int Scale(int value, int to, int from) { return int(std::lround(std::abs(double(value)) * to / from)); }

int HeightInPoints(const LOGFONT& font, FontHeight height) {
  return height == FontHeight::kPoints ? std::abs(font.lfHeight) : Scale(font.lfHeight, 72, ScreenDotsPerInch());
}

// Returns a height in points, like UsualFont and ParseFont, so LoadFontSetting can convert them
// all alike.
LOGFONT SystemFont(FontKind kind) {
  const HFONT stock = GetStockObject(kind == FontKind::kFixed ? SYSTEM_FIXED_FONT : SYSTEM_FONT);
  LOGFONT font;
  GetObject(stock, &font);
  HDC dc = CreateDC(nullptr);
  SelectObject(dc, stock);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  DeleteDC(dc);
  // Cell height less internal leading is the character height, which is what a negative lfHeight
  // asks for.
  font.lfHeight = Scale(metrics.tmHeight - metrics.tmInternalLeading, 72, ScreenDotsPerInch());
  if (kind == FontKind::kFixed) return font;
  font.lfWeight = FW_NORMAL;
  font.lfFaceName = "MS Sans Serif";
  return font;
}

LOGFONT UsualFont(FontKind kind) {
  if (kind == FontKind::kFixed || kind == FontKind::kSystem) return SystemFont(kind);
  const bool printed = kind == FontKind::kPrinted;
  return {.lfHeight = printed ? 10 : 11,
          .lfOutPrecision = OUT_STROKE_PRECIS,
          .lfClipPrecision = CLIP_STROKE_PRECIS,
          .lfQuality = DRAFT_QUALITY,
          .lfPitchAndFamily = printed ? FIXED_PITCH | FF_MODERN : VARIABLE_PITCH | FF_SWISS,
          .lfFaceName = printed ? "Courier New" : "Arial"};
}

std::optional<LOGFONT> ParseFont(std::string text) {
  std::string face = CutToken(text, ',');
  CollapseBlanks(face, Blanks::kTrim);
  // The face ends at the first comma; thirteen numbers must follow, in the order WriteFontSetting
  // writes them.
  const auto numbers = ParseNumbers(text, 13);
  if (!numbers || face.empty()) return {};
  const std::vector<int>& n = *numbers;
  if (std::abs(n[0]) > kLargestFont) return {};
  return LOGFONT{.lfHeight = n[0],
                 .lfWidth = n[1],
                 .lfEscapement = n[2],
                 .lfOrientation = n[3],
                 .lfWeight = n[4],
                 .lfItalic = n[5] != 0,
                 .lfUnderline = n[6] != 0,
                 .lfStrikeOut = n[7] != 0,
                 .lfCharSet = n[8],
                 .lfOutPrecision = n[9],
                 .lfClipPrecision = n[10],
                 .lfQuality = n[11],
                 .lfPitchAndFamily = n[12],
                 .lfFaceName = face.substr(0, kLongestFace)};
}

}  // namespace

COLORREF ReadColorSetting(const ProfileStore& store, std::string_view section, std::string_view sub,
                          std::string_view key, COLORREF default_color) {
  const auto numbers = ParseNumbers(store.GetString(section, sub, key), 3);
  if (!numbers) return default_color;
  for (int number : *numbers)
    if (number < 0 || number > 255) return default_color;
  return RGB((*numbers)[0], (*numbers)[1], (*numbers)[2]);
}

void WriteColorSetting(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                       COLORREF color) {
  store.SetString(section, sub, key,
                  FormatStr("%1!d!,%2!d!,%3!d!", GetRValue(color), GetGValue(color), GetBValue(color)));
}

CustomColors LoadCustomColors(const ProfileStore& store) {
  CustomColors colors;
  for (size_t i = 0; i < colors.size(); i++)
    colors[i] = ReadColorSetting(store, kCustomSection, kCustomSub, "Color" + std::to_string(i), kWhite);
  return colors;
}

void SaveCustomColors(ProfileStore& store, const CustomColors& colors) {
  // White colours aren't written, so without clearing first, a colour changed back to white would
  // keep its old line.
  store.ClearSection(kCustomSection, kCustomSub);
  for (size_t i = 0; i < colors.size(); i++)
    if (colors[i] != kWhite)
      WriteColorSetting(store, kCustomSection, kCustomSub, "Color" + std::to_string(i), colors[i]);
}

LOGFONT LoadFontSetting(const ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                        FontKind kind) {
  LOGFONT font = ParseFont(store.GetString(section, sub, key)).value_or(UsualFont(kind));
  // A height of 0 would let Windows choose a default size, so the whole usual font is taken
  // instead.
  if (!font.lfHeight) font = UsualFont(kind);
  // Negative means character height in pixels: at 96 dots per inch, 12 points become -16. Printed
  // fonts keep a positive count of points.
  font.lfHeight = kind == FontKind::kPrinted ? std::abs(font.lfHeight) : -Scale(font.lfHeight, ScreenDotsPerInch(), 72);
  return font;
}

// A font loaded as kPrinted must be written with kPoints; otherwise its points would be taken for
// pixels and shrink, 12 becoming 9 at 96 dots per inch.
void WriteFontSetting(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                      const LOGFONT& font, FontHeight height) {
  std::string text = font.lfFaceName;
  for (int number : {HeightInPoints(font, height), font.lfWidth, font.lfEscapement, font.lfOrientation, font.lfWeight,
                     int(font.lfItalic), int(font.lfUnderline), int(font.lfStrikeOut), font.lfCharSet,
                     font.lfOutPrecision, font.lfClipPrecision, font.lfQuality, font.lfPitchAndFamily})
    text += "," + std::to_string(number);
  store.SetString(section, sub, key, text);
}

bool SameFont(const LOGFONT& a, const LOGFONT& b) {
  // With the face names made equal, == compares just the other fields; the names are then compared
  // without regard to case.
  LOGFONT c = b;
  c.lfFaceName = a.lfFaceName;
  return a == c && EqualsNoCase(a.lfFaceName, b.lfFaceName);
}

std::string DescribeFont(const LOGFONT& font, FontHeight height) {
  // Semi-bold (600) counts as bold; medium (500) doesn't.
  const bool bold = font.lfWeight > 500;
  const unsigned style = bold && font.lfItalic ? text::kFontBoldItalic
                         : bold                ? text::kFontBold
                         : font.lfItalic       ? text::kFontItalic
                                               : 0;
  return FormatRes(text::kFontDescription, font.lfFaceName, HeightInPoints(font, height)) +
         (style ? FormatRes(style) : "");
}

}  // namespace uikit
