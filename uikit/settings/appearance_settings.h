// Colours and fonts as settings:
//
//   Background=255,255,224
//   Font=Arial,11,0,0,0,700,0,0,0,0,0,2,0,34
//
// A colour is red, green and blue. A font is its face, its size in points, width, escapement, orientation, weight,
// italic, underlined, struck out, character set, three kinds of precision or quality, pitch and family.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/file/profile_store.h"
#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

COLORREF ReadColorSetting(const ProfileStore& store, std::string_view section, std::string_view sub,
                          std::string_view key, COLORREF default_color);
void WriteColorSetting(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                       COLORREF color);

// The user's own colours in the colour dialog.
using CustomColors = std::array<COLORREF, 16>;
CustomColors LoadCustomColors(const ProfileStore& store);
void SaveCustomColors(ProfileStore& store, const CustomColors& colors);

enum class FontKind {
  kFixed,      // the system's, of one width
  kSystem,     // the system's
  kPrinted,    // for paper: its height counts in points
  kDisplayed,  // for text that is read on the screen
};
// The stored font, or the kind's usual one when there is none or it can't be read.
LOGFONT LoadFontSetting(const ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                        FontKind kind);
enum class FontHeight { kScreen, kPoints };
void WriteFontSetting(ProfileStore& store, std::string_view section, std::string_view sub, std::string_view key,
                      const LOGFONT& font, FontHeight height = FontHeight::kScreen);

bool SameFont(const LOGFONT& a, const LOGFONT& b);
std::string DescribeFont(const LOGFONT& font, FontHeight height = FontHeight::kScreen);  // Arial, 11 point, Bold Italic

}  // namespace uikit
