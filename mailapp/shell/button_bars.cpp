/*
 * Lays out the button rows of six kinds of window as dialog tables, and lists their ids for
 * ButtonRows. Each table is built from the id of its row, the common size kRow and buttons that In
 * puts in one of eight equal places. A button carries the number of the command it stands for, so
 * the same number can appear in several rows, even with another caption: 1446 posts an article in
 * one and a message in another.
 */
#include "mailapp/shell/button_bars.h"

#include "platform/window/dialog_table.h"

namespace mailapp {
namespace {

using layout::Button;

// In one of the eight places of a row.
Button In(int place, unsigned command, std::string_view caption) {
  // The places are 46 apart and a button is 43 wide, which leaves gaps of 3. The last one ends at
  // 323 + 43 = 366, within the row's 369. A place must be from 0 to 7, as it is not checked.
  constexpr int kLeft[] = {1, 47, 93, 139, 185, 231, 277, 323};
  return Button{command, caption}.At(kLeft[place], 3, 43, 22);
}

// Must stand above the tables, which are initialised from it in the order of this file.
const DialogOptions kRow{.width = 369, .height = 28};

const DialogTable kNewsStand{
    kNewsStandButtons,
    "",
    kRow,
    In(0, 1040, "Open\nnewsgroup"),
    In(1, 1122, "Next\nunread"),
    In(2, 1102, "Mark as\ninteresting"),
    In(3, 1103, "Mark not\ninteresting"),
    In(4, 1105, "Mark all\nas read"),
    In(5, 1109, "Request\narticle"),
    In(6, 1143, "Start new\nthread"),
    In(7, 1144, "Start new\nemail"),
};

// Previous and Next share place 1: each is 13 high, one from 1 to 14 and the other from 14 to 27,
// within the row's 28.
const DialogTable kNewsReader{
    kNewsReaderButtons,
    "",
    kRow,
    In(0, 1043, "Redisplay\nnewsgroup"),
    Button{1120, "Previous"}.At(47, 1, 43, 13),
    Button{1121, "Next"}.At(47, 14, 43, 13),
    In(2, 1122, "Next\nunread"),
    In(3, 1102, "Mark as\ninteresting"),
    In(4, 1103, "Mark not\ninteresting"),
    In(5, 1101, "Mark\n'unread'"),
    In(6, 1140, "Reply /\nFollow-up"),
    In(7, 1105, "Mark all\nas read"),
};

const DialogTable kNewsWriter{
    kNewsWriterButtons,
    "",
    kRow,
    In(0, 1446, "Post\narticle"),
    In(1, 1447, "Abandon\narticle"),
    In(2, 1201, "Change\nsignature"),
    In(3, 1189, "Check\nspelling"),
    In(4, 57643, "Undo"),
    In(5, 57635, "Cut"),
    In(6, 57634, "Copy"),
    In(7, 57637, "Paste"),
};

const DialogTable kMailTray{
    kMailTrayButtons,
    "",
    kRow,
    In(0, 1300, "Address\nbook"),
    In(1, 1150, "Move to\nIn Tray"),
    In(2, 1151, "Move to\nPending"),
    In(3, 1152, "Forward\nMessage"),
    In(4, 1153, "File\nMessage"),
    In(5, 1142, "Reply"),
    In(6, 1154, "Delete\nMessage"),
    In(7, 1144, "Start new\nemail"),
};

const DialogTable kMailWriter{
    kMailWriterButtons,
    "",
    kRow,
    In(0, 1446, "Post\nmessage"),
    In(1, 1447, "Abandon\nmessage"),
    In(2, 1300, "Look up\naddress"),
    In(3, 1201, "Change\nsignature"),
    In(4, 1189, "Check\nspelling"),
    In(5, 57635, "Cut"),
    In(6, 57634, "Copy"),
    In(7, 57637, "Paste"),
};

const DialogTable kAddressBook{
    kAddressBookButtons,
    "",
    kRow,
    In(0, 1941, "Start new\nemail"),
    In(1, 1940, "Messages"),
    In(2, 1547, "New\nperson"),
    In(3, 1548, "New\nlist"),
    In(4, 1545, "View /\nalter"),
    In(5, 1546, "Remove\nentry"),
};

// A new table needs its id here as well, or ButtonRows will not report it.
constexpr unsigned kRows[] = {kNewsStandButtons,  kMailTrayButtons,   kNewsReaderButtons,
                              kNewsWriterButtons, kMailWriterButtons, kAddressBookButtons};

}  // namespace

std::span<const unsigned> ButtonRows() { return kRows; }

}  // namespace mailapp
