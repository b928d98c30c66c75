#include "platform/display/keys.h"

#include <gtest/gtest.h>

#include <QInputDevice>

namespace {

// When the machine is busy, Qt reports a held key as released and pressed anew, at the same moment.
TEST(Keys, KnowARepeatThatLooksLikeAPress) {
  constexpr quint32 kEnter = 36, kSpace = 65;
  const QInputDevice keyboard;  // Without an application, Qt makes one of its own and never frees it.
  const auto is_repeated = [&](QEvent::Type type, quint32 scan_code, quint64 time) {
    QKeyEvent event(type, Qt::Key_Return, Qt::NoModifier, scan_code, 0, 0, "\r", false, 1, &keyboard);
    event.setTimestamp(time);
    return TranslateKey(event).repeated;
  };
  EXPECT_FALSE(is_repeated(QEvent::KeyPress, kEnter, 1000));
  is_repeated(QEvent::KeyRelease, kEnter, 1500);
  EXPECT_TRUE(is_repeated(QEvent::KeyPress, kEnter, 1500));
  is_repeated(QEvent::KeyRelease, kEnter, 1540);
  EXPECT_FALSE(is_repeated(QEvent::KeyPress, kSpace, 1540));
  EXPECT_FALSE(is_repeated(QEvent::KeyPress, kEnter, 1600));
}

TEST(Keys, ControlWithASignTypesNothing) {
  const QInputDevice keyboard;
  const auto typed = [&](Qt::KeyboardModifiers held, const char* text) {
    return TranslateKey({QEvent::KeyPress, Qt::Key_Minus, held, 0, 0, 0, text, false, 1, &keyboard}).text;
  };
  EXPECT_EQ(typed(Qt::NoModifier, "-"), "-");
  EXPECT_EQ(typed(Qt::ControlModifier, "-"), "");
  EXPECT_EQ(typed(Qt::ControlModifier, "\x1F"), "\x1F");
  EXPECT_EQ(typed(Qt::ControlModifier | Qt::AltModifier, "@"), "@");
}

}  // namespace
