/*
 * Builds the menu bar, the context menu and the shortcut keys of the call cost window from tables
 * that pair a text with a command number. Nothing is carried out here: menus and keys just send
 * the numbers, so an entry in a menu and its key must name the same command. The key names shown
 * in the menus are plain text, and the table in CallCostKeys is what makes them work, so a change
 * to one needs the same change in the other.
 */
#include "duvariv/costs/windows/cost_commands.h"

#include "duvariv/commands.h"
#include "duvariv/shell/frame/menu_items.h"
#include "platform/frame/standard_commands.h"

namespace duvariv {
namespace {

// These items appear in both the Edit menu and the context menu, and defining them once keeps the
// texts and commands the same in both. A separator is an item with neither text nor command.
constexpr MenuItem kSeparator, kCopy{"&Copy\tCtrl+C", ID_EDIT_COPY},
    kChangeCarrier{"Change ca&rrier...", command::kChangeCarrier},
    kSummarise{"&Summarise up to here...", command::kSummariseCalls},
    kDelete{"&Delete selected...\tDel", command::kDeleteSelectedCalls},
    kDeleteUpTo{"Delete &up to here...", command::kDeleteCallsUpTo};

// The ampersand marks the letter that picks an entry, and a tab sets the key name apart at the
// right. Letters differ within each menu, which is why carrier is marked at different places: the
// Sort menu already uses C for cost. With a letter used twice, Windows would move between the two
// entries instead of running one.
const MenuPopup kMenus[] = {
    {"&File",
     {{"&Save\tCtrl+S", command::kSaveCalls},
      {"&Discard changes", command::kDiscardChanges},
      kSeparator,
      {"&Import...", command::kImportCalls},
      {"&Export...", command::kExportCalls},
      kSeparator,
      {"&Print...\tCtrl+P", ID_FILE_PRINT},
      {"Print pre&view", ID_FILE_PRINT_PREVIEW},
      {"Print &font...", command::kPrintFont},
      kSeparator,
      {"&Close", command::kCloseWindow}}},
    {"&Edit",
     {kCopy,
      {"Select &all\tCtrl+A", command::kSelectAllCalls},
      {"&Invert selection", command::kInvertSelection},
      kSeparator,
      kChangeCarrier,
      kSummarise,
      kSeparator,
      kDelete,
      kDeleteUpTo}},
    {"&Sort",
     {{"By &date and time", command::kSortByDate},
      {"By &time of day", command::kSortByTimeOfDay},
      {"By phone &number", command::kSortByNumber},
      {"By &length", command::kSortByDuration},
      {"By &cost", command::kSortByCost},
      {"By &user", command::kSortByUser},
      {"By c&arrier", command::kSortByCarrier},
      {"By &state", command::kSortByState},
      kSeparator,
      {"&Reverse order", command::kReverseOrder}}},
    {"&Configure",
     {{"&Carriers...", command::kConnectionCarriers},
      {"&Subtotals...", command::kSubtotals},
      {"&Expiry...", command::kCallExpiry},
      {"Dialling &delays...", command::kDiallingDelays},
      kSeparator,
      {"Date and &time format...", command::kCallDateFormat},
      {"&Font...", command::kWindowFont},
      {"C&olours...", command::kWindowColors}}},
};

}  // namespace

HMENU MakeCallCostMenuBar() { return MakeMenuBar(kMenus); }

HMENU MakeCallCostPopup() {
  return MakePopupMenu(std::vector{kCopy, kSeparator, kChangeCarrier, kSummarise, kSeparator, kDelete, kDeleteUpTo});
}

const Accelerators& CallCostKeys() {
  constexpr unsigned kNumber = 1015;
  // Made at the first call and kept for the rest of the program, so the reference stays valid.
  static const Accelerators keys{kNumber,
                                 {{"Ctrl+S", command::kSaveCalls},
                                  {"Ctrl+P", ID_FILE_PRINT},
                                  {"Ctrl+C", ID_EDIT_COPY},
                                  {"Ctrl+A", command::kSelectAllCalls},
                                  {"Del", command::kDeleteSelectedCalls},
                                  {"Alt+N", command::kChooseShown},
                                  {"F1", command::kGuide}}};
  return keys;
}

}  // namespace duvariv
