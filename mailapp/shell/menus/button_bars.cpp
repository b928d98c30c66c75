/*
 * Defines the button rows as dialog tables and maps each kind of window to its row. The ids in
 * ButtonRow are the only link: a table is built with its id, ButtonRows() lists the ids, and
 * ButtonRowOf() picks one. A new row therefore needs an id, a table, an entry in kRows and a case
 * in the switch. All tables share the size in kRow.
 */
#include "mailapp/shell/menus/button_bars.h"

#include "mailapp/commands.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using layout::Button;

// In one of the eight places of a row.
Button In(int place, unsigned command, std::string_view caption) {
  // The places are 46 units apart: 43 for the button and 3 for the gap. The last ends at 323 + 43
  // = 366, within the row's width of 369. `place` isn't checked, so it must be 0 to 7.
  constexpr int kLeft[] = {1, 47, 93, 139, 185, 231, 277, 323};
  return Button{command, caption}.At(kLeft[place], 3, 43, 22);
}

// A height of 28 leaves 3 units above and below a button of 22. It is defined ahead of the tables
// because they use it while they are being built.
const DialogOptions kRow{.width = 369, .height = 28};

const DialogTable kNewsStand{
    kNewsStandButtons,
    "",
    kRow,
    In(0, command::kToggleNewsgroup, "Open\nnewsgroup"),
    In(1, command::kNextUnread, "Next\nunread"),
    In(2, command::kClassInteresting, "Mark as\ninteresting"),
    In(3, command::kClassUninteresting, "Mark not\ninteresting"),
    In(4, command::kMarkAllRead, "Mark all\nas read"),
    In(5, command::kRequestArticle, "Request\narticle"),
    In(6, command::kStartNewsThread, "Start new\nthread"),
    In(7, command::kStartNewEmail, "Start new\nemail"),
};

// Nine buttons fit here because Previous and Next share place 1, whose left edge is 47. Each is 13
// high, one from 1 to 14 and the other from 14 to 27.
const DialogTable kNewsReader{
    kNewsReaderButtons,
    "",
    kRow,
    In(0, command::kRedisplayNewsgroup, "Redisplay\nnewsgroup"),
    Button{command::kPreviousItem, "Previous"}.At(47, 1, 43, 13),
    Button{command::kNextItem, "Next"}.At(47, 14, 43, 13),
    In(2, command::kNextUnread, "Next\nunread"),
    In(3, command::kClassInteresting, "Mark as\ninteresting"),
    In(4, command::kClassUninteresting, "Mark not\ninteresting"),
    In(5, command::kMarkUnread, "Mark\n'unread'"),
    In(6, command::kReplyOrFollowUp, "Reply /\nFollow-up"),
    In(7, command::kMarkAllRead, "Mark all\nas read"),
};

// Places 6 and 7 stay empty, as in the other rows with six buttons.
const DialogTable kNewsWriter{
    kNewsWriterButtons,
    "",
    kRow,
    In(0, command::kAddressBook, "Address\nbook"),
    In(1, command::kPost, "Post"),
    In(2, command::kAbandon, "Abandon"),
    In(3, command::kInsertFile, "Insert\nfile"),
    In(4, command::kChangeSignature, "Change\nsignature"),
    In(5, command::kStartNewEmail, "Start new\nemail"),
};

const DialogTable kMailTray{
    kMailTrayButtons,
    "",
    kRow,
    In(0, command::kAddressBook, "Address\nbook"),
    In(1, command::kMoveToInTray, "Move to\nIn Tray"),
    In(2, command::kMoveToPending, "Move to\nPending"),
    In(3, command::kForwardMessage, "Forward\nMessage"),
    In(4, command::kFileMessage, "File\nMessage"),
    In(5, command::kReplyByEmail, "Reply"),
    In(6, command::kDeleteMessage, "Delete\nMessage"),
    In(7, command::kStartNewEmail, "Start new\nemail"),
};

const DialogTable kMailWriter{
    kMailWriterButtons,
    "",
    kRow,
    In(0, command::kAddressBook, "Look up\naddress"),
    In(1, command::kPost, "Post"),
    In(2, command::kAbandon, "Abandon"),
    In(3, command::kInsertFile, "Insert\nfile"),
    In(4, command::kChangeSignature, "Change\nsignature"),
    In(5, command::kStartNewEmail, "Start new\nemail"),
};

// The first button sends kStartNewEmailTo, where the other rows send kStartNewEmail under the same
// caption.
const DialogTable kAddressBook{
    kAddressBookButtons,
    "",
    kRow,
    In(0, command::kStartNewEmailTo, "Start new\nemail"),
    In(1, command::kMessagesOfPerson, "Messages"),
    In(2, command::kNewPerson, "New\nperson"),
    In(3, command::kNewList, "New\nlist"),
    In(4, command::kAlterEntry, "View /\nalter"),
    In(5, command::kRemoveEntry, "Remove\nentry"),
};

// The first entry sets the height of the whole bar. As all rows are built with kRow, the order
// makes no difference until one gets a height of its own.
constexpr unsigned kRows[] = {kNewsStandButtons,  kMailTrayButtons,   kNewsReaderButtons,
                              kNewsWriterButtons, kMailWriterButtons, kAddressBookButtons};

}  // namespace

std::span<const unsigned> ButtonRows() { return kRows; }

ButtonRow ButtonRowOf(WindowKind kind) {
  switch (kind) {
    case kNewsStandWindow:
      return kNewsStandButtons;
    case kNewsReaderWindow:
      return kNewsReaderButtons;
    case kNewsWriterWindow:
      return kNewsWriterButtons;
    case kMailWriterWindow:
      return kMailWriterButtons;
    case kAddressBookWindow:
      return kAddressBookButtons;
    // Mail windows other than the writer come here, the reader among them. So does any kind
    // without a case, which means that a new kind of window gets the mail row until it is given
    // its own.
    default:
      return kMailTrayButtons;
  }
}

}  // namespace mailapp
