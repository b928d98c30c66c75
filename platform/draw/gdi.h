// Drawing: device contexts with their pens, brushes, fonts and bitmaps.
//
// One unit is one pixel. A context may be used at any time, from the thread that got it. Rectangles exclude their
// right and bottom edge, and lines their last pixel. Text is Windows-1252; each character has a whole-pixel width,
// and the width of a text is their sum.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/types.h"
#include "platform/draw/region.h"

class DrawTarget;

using COLORREF = std::uint32_t;  // 0x00BBGGRR
constexpr COLORREF RGB(int red, int green, int blue) { return COLORREF(red | green << 8 | blue << 16); }
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;  // GetPixel outside the target
constexpr int GetRValue(COLORREF c) { return c & 0xFF; }
constexpr int GetGValue(COLORREF c) { return c >> 8 & 0xFF; }
constexpr int GetBValue(COLORREF c) { return c >> 16 & 0xFF; }

class DeviceContext;
using HDC = DeviceContext*;

// Pens, brushes, fonts and bitmaps. A deleted one that is still selected lives until it is replaced.
struct PenObject;
using HPEN = PenObject*;
struct BrushObject;
using HBRUSH = BrushObject*;
struct FontObject;
using HFONT = FontObject*;
struct BitmapObject;
using HBITMAP = BitmapObject*;
struct IconObject;
using HICON = IconObject*;  // a picture with transparent parts

enum { PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_NULL = 5 };
struct LOGPEN {
  int style = PS_SOLID, width = 1;
  COLORREF color = 0;
};
struct LOGBRUSH {
  bool hollow = false;
  COLORREF color = 0;
  HBITMAP pattern = nullptr;
};
enum { FW_NORMAL = 400, FW_BOLD = 700 };
enum { DEFAULT_PITCH = 0, FIXED_PITCH = 1, VARIABLE_PITCH = 2, FF_SWISS = 0x20, FF_MODERN = 0x30 };  // lfPitchAndFamily
enum { ANSI_CHARSET = 0, DEFAULT_CHARSET = 1 };                                                      // lfCharSet
enum { OUT_STROKE_PRECIS = 3, CLIP_STROKE_PRECIS = 2, DRAFT_QUALITY = 1 };
struct LOGFONT {
  int lfHeight = 0;  // negative: of the characters; positive: of the line; 0: the default
  int lfWidth = 0;
  int lfEscapement = 0, lfOrientation = 0;  // kept, not used
  int lfWeight = FW_NORMAL;
  bool lfItalic = false, lfUnderline = false, lfStrikeOut = false;
  int lfCharSet = ANSI_CHARSET, lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0;  // kept, not used
  int lfPitchAndFamily = 0;  // chooses the substitute of an unknown face
  std::string lfFaceName;
  bool operator==(const LOGFONT&) const = default;
};
struct BITMAP {
  int width = 0, height = 0, bits = 0;
};
enum { TMPF_FIXED_PITCH = 1 };  // set for proportional fonts
struct TEXTMETRIC {
  int tmHeight = 0, tmAscent = 0, tmDescent = 0, tmInternalLeading = 0, tmExternalLeading = 0;
  int tmAveCharWidth = 0, tmMaxCharWidth = 0, tmWeight = FW_NORMAL, tmOverhang = 0;
  int tmFirstChar = 32, tmLastChar = 255, tmDefaultChar = 32, tmBreakChar = 32, tmPitchAndFamily = 0;
  bool tmItalic = false;
};

HPEN CreatePen(int style, int width, COLORREF color);
HBRUSH CreateSolidBrush(COLORREF color);
HFONT CreateFontIndirect(const LOGFONT& font);
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);
HBITMAP CreateMonochromeBitmap(int width, int height);
HBITMAP LoadBitmap(unsigned number);  // from the program's pictures
HBITMAP CreateBitmapFromPixels(int width, int height, std::span<const std::uint32_t> argb);
void DeleteObject(HPEN pen);
void DeleteObject(HBRUSH brush);
void DeleteObject(HFONT font);
void DeleteObject(HBITMAP bitmap);
enum StockPen { BLACK_PEN, WHITE_PEN, NULL_PEN };
enum StockBrush { BLACK_BRUSH, WHITE_BRUSH, GRAY_BRUSH, NULL_BRUSH };
enum StockFont { SYSTEM_FONT, SYSTEM_FIXED_FONT, DEFAULT_GUI_FONT };
HPEN GetStockObject(StockPen which);
HBRUSH GetStockObject(StockBrush which);
HFONT GetStockObject(StockFont which);
bool GetObject(HPEN pen, LOGPEN* out);
bool GetObject(HBRUSH brush, LOGBRUSH* out);
bool GetObject(HFONT font, LOGFONT* out);
bool GetObject(HBITMAP bitmap, BITMAP* out);

HICON LoadIcon(unsigned number);  // from the program's pictures; numbers from 32512 are the system's icons
HICON CreateIconFromPixels(int width, int height, std::span<const std::uint32_t> argb);
void DestroyIcon(HICON icon);
void DrawIcon(HDC dc, int x, int y, HICON icon, int width = 32, int height = 32);

// Contexts. GetDC and BeginPaint, for windows, stand in platform/window/window.h.
HDC CreateDC(std::shared_ptr<DrawTarget> target);
HDC CreateCompatibleDC(HDC dc);  // draws on the bitmap that is selected into it
void DeleteDC(HDC dc);
int SaveDC(HDC dc);
bool RestoreDC(HDC dc, int saved);  // -1: the last one

enum {
  LOGPIXELSX = 88,
  LOGPIXELSY = 90,
  HORZRES = 8,
  VERTRES = 10,
  BITSPIXEL = 12,
  PLANES = 14,
  RASTERCAPS = 38,
  TECHNOLOGY = 2,
  NUMCOLORS = 24,
  PHYSICALWIDTH = 110,
  PHYSICALHEIGHT = 111,
};
enum { RC_BITBLT = 1, RC_STRETCHBLT = 0x800 };  // RASTERCAPS
int GetDeviceCaps(HDC dc, int which);

// Each returns the object that was selected before.
HPEN SelectObject(HDC dc, HPEN pen);
HBRUSH SelectObject(HDC dc, HBRUSH brush);
HFONT SelectObject(HDC dc, HFONT font);
HBITMAP SelectObject(HDC dc, HBITMAP bitmap);
HFONT GetCurrentFont(HDC dc);

COLORREF SetTextColor(HDC dc, COLORREF color);
COLORREF GetTextColor(HDC dc);
COLORREF SetBkColor(HDC dc, COLORREF color);
enum { TRANSPARENT = 1, OPAQUE = 2 };
int SetBkMode(HDC dc, int mode);
enum { TA_LEFT = 0, TA_RIGHT = 2, TA_CENTER = 6, TA_TOP = 0, TA_BOTTOM = 8, TA_BASELINE = 24, TA_UPDATECP = 1 };
int SetTextAlign(HDC dc, int align);
POINT SetBrushOrg(HDC dc, int x, int y);
POINT SetViewportOrg(HDC dc, int x, int y);

// Lines and fills.
POINT MoveTo(HDC dc, int x, int y);
void LineTo(HDC dc, int x, int y);
void FillPolygon(HDC dc, std::span<const POINT> points, HBRUSH brush);  // without an outline
void FillRect(HDC dc, const RECT& r, HBRUSH brush);
void FillSolidRect(HDC dc, const RECT& r, COLORREF color);
void FrameRect(HDC dc, const RECT& r, HBRUSH brush);
void InvertRect(HDC dc, const RECT& r);
void DrawFocusRect(HDC dc, const RECT& r);  // drawn twice it vanishes
COLORREF GetPixel(HDC dc, int x, int y);
void SetPixel(HDC dc, int x, int y, COLORREF color);

// Copies. The third byte of the code is a truth table over pattern, source and target.
enum : DWORD {
  SRCCOPY = 0x00CC0020,
  SRCPAINT = 0x00EE0086,
  SRCAND = 0x008800C6,
  SRCINVERT = 0x00660046,
  NOTSRCCOPY = 0x00330008,
  MERGECOPY = 0x00C000CA,
  MERGEPAINT = 0x00BB0226,
  PATCOPY = 0x00F00021,
  DSTINVERT = 0x00550009,
};
void PatBlt(HDC dc, int x, int y, int width, int height, DWORD code);
void BitBlt(HDC dc, int x, int y, int width, int height, HDC from, int from_x, int from_y, DWORD code);
void StretchBlt(HDC dc, int x, int y, int width, int height, HDC from, int from_x, int from_y, int from_width,
                int from_height, DWORD code);

// Clipping, in the context's units.
void IntersectClipRect(HDC dc, const RECT& r);
void ExcludeClipRect(HDC dc, const RECT& r);
void SelectClipRgn(HDC dc, const Region* region);  // null: the whole target
bool GetClipBox(HDC dc, RECT* out);                // false when nothing can be drawn
bool RectVisible(HDC dc, const RECT& r);

// Text.
void TextOut(HDC dc, int x, int y, std::string_view text);
enum { ETO_OPAQUE = 2, ETO_CLIPPED = 4 };
SIZE GetTextExtent(HDC dc, std::string_view text);
bool GetCharWidth(HDC dc, int first, int last, int* widths);
bool GetTextMetrics(HDC dc, TEXTMETRIC* out);
enum : unsigned {
  DT_LEFT = 0,
  DT_CENTER = 1,
  DT_RIGHT = 2,
  DT_VCENTER = 4,
  DT_BOTTOM = 8,
  DT_WORDBREAK = 0x10,
  DT_SINGLELINE = 0x20,
  DT_EXPANDTABS = 0x40,
  DT_NOCLIP = 0x100,
  DT_CALCRECT = 0x400,
  DT_NOPREFIX = 0x800,
  DT_END_ELLIPSIS = 0x8000,
};
int DrawText(HDC dc, std::string_view text, RECT* area, unsigned format);  // the height of the text
SIZE TabbedTextOut(HDC dc, int x, int y, std::string_view text, std::span<const int> stops, int origin);
void GrayString(HDC dc, std::string_view text, int x, int y);

// The colours of the desktop.
enum {
  COLOR_ACTIVECAPTION = 2,
  COLOR_INACTIVECAPTION = 3,
  COLOR_MENU = 4,
  COLOR_WINDOW = 5,
  COLOR_WINDOWFRAME = 6,
  COLOR_MENUTEXT = 7,
  COLOR_WINDOWTEXT = 8,
  COLOR_CAPTIONTEXT = 9,
  COLOR_APPWORKSPACE = 12,
  COLOR_HIGHLIGHT = 13,
  COLOR_HIGHLIGHTTEXT = 14,
  COLOR_BTNFACE = 15,
  COLOR_BTNSHADOW = 16,
  COLOR_GRAYTEXT = 17,
  COLOR_BTNTEXT = 18,
  COLOR_INACTIVECAPTIONTEXT = 19,
  COLOR_BTNHIGHLIGHT = 20,
  COLOR_3DDKSHADOW = 21,
  COLOR_3DLIGHT = 22,
  COLOR_INFOTEXT = 23,
  COLOR_INFOBK = 24,
};
COLORREF GetSysColor(int which);
HBRUSH GetSysColorBrush(int which);  // owned by the system
void SetSysColor(int which, COLORREF color);
