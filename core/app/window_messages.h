// The private window messages of the mail programs, in the order of their numbers.
#pragma once

namespace wm {

constexpr unsigned kLowMemory = 0x80E8;       // lParam is how much memory is lacking, in percent.
constexpr unsigned kModalChange = 0x81B0;     // wParam is 1 when a modal window opened, 0 when it closed.
constexpr unsigned kRunAlert = 0x8216;        // To the alert thread; lParam is the waiting request.
constexpr unsigned kWindowBusy = 0x8278;      // To the main frame, which takes no input from wParam 1 until 0.
constexpr unsigned kHoverQuery = 0x82AA;      // lParam is a uikit::KitQuery.
constexpr unsigned kClickQuery = 0x82AB;      // lParam is a uikit::KitQuery.
constexpr unsigned kCloseDropDowns = 0x82DC;  // To every window of a dialog: an open list of entries closes.
constexpr unsigned kPreviewDraws = 0x8340;    // wParam 0 suspends the print preview's drawing.
constexpr unsigned kDeferredScroll = 0x83A4;  // A list box posts this to itself to scroll later.
constexpr unsigned kRefreshList = 0x83D6;     // A list view posts this to itself to read its rows again.
constexpr unsigned kCloseDialog = 0x84E7;     // Modal dialogs end with Cancel; other windows ignore it.
constexpr unsigned kFocusPending = 0x8519;    // A wizard posts this to itself to set the focus later.

}  // namespace wm
