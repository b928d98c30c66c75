// For tests of the mail program's windows: the whole application, in this process, on an installation of its own.
// Ann Example (ann@example.com) is signed on, and her mail box is the active window. Link `mailapp_testing`.
//
//   class ReaderTest : public ApplicationFixture {};
//   TEST_F(ReaderTest, OpensWithEnter) {
//     Receive("Hello");
//     PressKey(VK_RETURN);
//     EXPECT_EQ(ActiveDocument()->GetTitle(), "Hello");
//   }
//
// No alert shows: each is written to `alerts` and gets the next of `answers`. Other dialogs do show; play their user
// with testkit::WhenIdle before the command that opens them, and that of the desktop's dialogs with `dialogs`.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "store/setup/data_paths.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace mailapp {

class ApplicationFixture : public testing::Test {
 protected:
  ApplicationFixture();  // makes the installation
  ~ApplicationFixture() override;
  void SetUp() override { ASSERT_TRUE(Start()); }  // override it to do something before the start

  // ---- Sessions
  [[nodiscard]] bool Start(std::vector<std::string> arguments = {});
  [[nodiscard]] bool Exit();  // as by File, Exit; false when the program stays
  [[nodiscard]] bool Restart() { return Exit() && Start(); }
  std::string UserSettingsPath() const { return paths.UserFolder(1) + "LARKMOOR.INI"; }

  // ---- The user. Each returns when the program has nothing left to do.
  void Settle();
  void RunCommand(unsigned command);                // as from a menu; nothing happens when it is grey
  void PressKey(int code, unsigned modifiers = 0);  // VK_..., and MK_CONTROL, MK_SHIFT, inject::kAlt
  void TypeText(std::string_view text);
  bool IsEnabled(unsigned command);

  // ---- Mail. It arrives from cleo@example.org, and the windows are told.
  items::MessageItem Receive(const std::string& subject, const std::vector<std::string>& body = {"Hello"});
  items::MessageItem ReceiveMessage(const std::vector<std::string>& header, const std::vector<std::string>& body);
  // Only stores it, as the online program does before it sends its notice. Returns the message's number.
  std::uint32_t StoreMessage(const std::vector<std::string>& header, const std::vector<std::string>& body);
  std::vector<std::string> HeaderOf(const std::string& subject);  // with a new Message-ID

  // ---- The desk
  DocMailBox& box() const { return *DefaultBoxDoc(); }
  DocOff* ActiveDocument() const;
  DocOff* FindDocument(std::string_view title) const;  // null when none has that title
  std::vector<std::string> WindowTitles() const;       // front first; an icon's in brackets

  TestFolder folder;  // also the home folder
  store::DataPaths paths;
  std::vector<std::string> alerts;    // "Title: text"
  std::deque<int> answers;            // IDYES, uikit::kAlertFirst...; after the last, OK or else Cancel
  std::function<void()> while_asked;  // Runs before each answer.
  testkit::ScriptedDialogs dialogs;

 private:
  void End();

  std::unique_ptr<AppOff> app_;
  unsigned messages_ = 0;
};

}  // namespace mailapp
