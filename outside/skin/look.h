// The colours, sizes and type of every Tessaril window.
#pragma once

#include "platform/draw/gdi.h"

namespace skin {

// So many hundredths of the way from one colour to another.
constexpr COLORREF Mix(COLORREF from, COLORREF to, int percent) {
  const auto mix = [=](int a, int b) { return a + (b - a) * percent / 100; };
  return RGB(mix(GetRValue(from), GetRValue(to)), mix(GetGValue(from), GetGValue(to)),
             mix(GetBValue(from), GetBValue(to)));
}

namespace color {
constexpr COLORREF kPanel = RGB(0x44, 0x2C, 0x8C);
constexpr COLORREF kBackdrop = RGB(0xBF, 0xBF, 0xBE);
constexpr COLORREF kField = RGB(0x2A, 0x1A, 0x5C);  // also lists and the title band
constexpr COLORREF kText = RGB(0xE9, 0xE4, 0xF7);
constexpr COLORREF kEdge = RGB(0x8F, 0x7A, 0xD6);    // also what the mouse is over
constexpr COLORREF kAccent = RGB(0xFF, 0xB9, 0x38);  // the default button, focus, selection and lights
constexpr COLORREF kButton = Mix(kPanel, kEdge, 40);
constexpr COLORREF kQuietText = Mix(kText, kEdge, 55);  // headings of columns, hints
// Disabled things fade halfway into the panel.
constexpr COLORREF Faded(COLORREF color) { return Mix(color, kPanel, 50); }
}  // namespace color

// All lies on a grid of 4 pixels.
constexpr int kGrid = 4;
constexpr int kMargin = 12;
constexpr int kGap = 8;
constexpr int kCorner = 4;
constexpr int kRowHeight = 16;  // of lists and of lines of text
constexpr int kFieldHeight = 20;
constexpr int kButtonHeight = 24;
constexpr int kButtonWidth = 72;  // the least
constexpr int kTitleHeight = 24;
constexpr int kScrollBarWidth = 12;

constexpr SIZE kLobbyPanel{620, 356};
constexpr SIZE kToolbarCut{100, 48};  // of a lobby panel's lower right corner
constexpr int kDetailsWidth = 176;    // of a lobby panel's left part
constexpr SIZE kSetupPage{375, 366};
constexpr SIZE kMessageBox{306, 169};
constexpr int kMessagePicture = 36;
constexpr SIZE kLargeButton{60, 60};
constexpr SIZE kToolbar{105, 105};
constexpr SIZE kStatus{340, 60};

enum class Face {
  kText,     // "Tessaril Medium", 8 points; chat is wrapped in it
  kLabel,    // the same in bold
  kHeading,  // between a label and a title
  kTitle,    // "Tessaril", 14 points, bold
};
HFONT Font(Face face);  // kept for the life of the process
int TextWidth(std::string_view text, Face face = Face::kText);

}  // namespace skin
