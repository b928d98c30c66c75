/*
 * Checks that a window accepts dropped files as a copy although the source proposes to move them.
 * The drop is sent directly to the display's window on the display thread.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

#include "platform/display/display.h"
#include "platform/display/qt_display.h"
#include "platform/display/top_window.h"
#include "testkit/windows.h"

namespace {

// A program that hears "moved" may delete its own copy.
TEST(Drop, FilesAreCopiedAndNeverMoved) {
  RegisterClass({.name = "Plain"});
  const HWND window = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  OnDisplayAndWait([&] {
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile("/letter.txt")});
    QDropEvent drop({1, 1}, Qt::MoveAction | Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
    // Both actions are allowed and the move is proposed, so the copy expected below must be the
    // window's own choice.
    drop.setDropAction(Qt::MoveAction);
    QCoreApplication::sendEvent(QtDisplay::Get()->Find(window), &drop);
    EXPECT_TRUE(drop.isAccepted());
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
  });
  DestroyWindow(window);
}

}  // namespace
