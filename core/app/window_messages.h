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
constexpr unsigned kDeferredScroll = 0x83A4;  // A list box posts this to itself to scroll later.
constexpr unsigned kRefreshList = 0x83D6;     // A list view posts this to itself to read its rows again.
constexpr unsigned kRefreshText = 0x84D1;     // A text view to itself: its text has changed.
constexpr unsigned kRulerChanged = 0x84D2;    // The ruler to its view.
constexpr unsigned kSavePlacement = 0x84D3;   // To all windows when the program ends.
constexpr unsigned kArticleChanged = 0x84D6;  // lParam is its key.
constexpr unsigned kItemsChanged = 0x84D8;    // Mail has changed; see tray_notices.h for this one and the next two.
constexpr unsigned kItemChanged = 0x84D9;     // One message has changed.
constexpr unsigned kTagChanged = 0x84DA;      // lParam is the tag's id.
constexpr unsigned kEntriesChanged = 0x84DB;  // lParam is a const std::vector<std::uint32_t>* of address book entries.
constexpr unsigned kTrayContentsChanged = 0x84DC;  // lParam is the tray whose order or direction has changed.
constexpr unsigned kPostOrAbandon = 0x84DD;        // A writer posts this to itself when it is closed; wParam 1 posts.
constexpr unsigned kMaximizedCleared = 0x84DF;     // The user has left the maximized state of the document windows.
constexpr unsigned kWorkgroupsChanged = 0x84E0;    // Lists of users and workgroups are to be filled again.
constexpr unsigned kCloseDialog = 0x84E7;          // Modal dialogs end with Cancel; other windows ignore it.
constexpr unsigned kAnimationTick = 0x84EE;        // To the document windows, twice a second.
constexpr unsigned kStarted = 0x84F8;              // To all windows when start-up has finished.
constexpr unsigned kQueryClose = 0x8502;       // To the view of a desk window that is closed; it returns 0 to refuse.
constexpr unsigned kFrameRestored = 0x8503;    // To all windows within a frame that is an icon no longer.
constexpr unsigned kIdentityChanged = 0x850C;  // To all windows: fonts, colours or names may have changed.
constexpr unsigned kFocusPending = 0x8519;     // A wizard posts this to itself to set the focus later.
constexpr unsigned kSearchAgain = 0x8520;      // A list view posts this to itself when the reader of a match closes.

}  // namespace wm
