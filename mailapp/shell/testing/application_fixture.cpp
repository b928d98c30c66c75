/*
 * Runs the whole application inside a test's process. The constructor points the environment at a
 * temporary folder, takes over the alerts and makes an installation. Start then builds the
 * application and Exit takes it down, so one test can go through several sessions on the same
 * files. The methods that play the user post or inject input and then call Settle, which pumps
 * messages until nothing is left to do. Mail goes in through MailIntake, with or without a notice
 * to the windows.
 */
#include "mailapp/shell/testing/application_fixture.h"

#include "core/file/path_names.h"
#include "mailapp/shell/frame/frame_off.h"
#include "platform/display/display.h"
#include "store/delivery/mail_intake.h"
#include "store/setup/create_installation.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

ApplicationFixture::ApplicationFixture() {
  // These come before the settings path is asked for below, so that the tests work in the
  // temporary folder and not in the home of whoever runs them.
  setenv("HOME", folder.path().c_str(), 1);
  setenv("XDG_CONFIG_HOME", folder.Path("config").c_str(), 1);
  setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
  setenv("LC_ALL", "C.UTF-8", 1);
  SetAnimation(false);
  uikit::SetAlertAnswerer([this](const uikit::AlertRequest& request, const uikit::AlertBoxSettings& settings) {
    // The text is logged before while_asked runs, so the callback can read it and can still queue
    // the answer that is taken below.
    alerts.push_back(settings.title + ": " + request.PlainText());
    if (while_asked) while_asked();
    // With no answer queued, an alert that has just an OK button gets OK, and one that offers a
    // choice gets Cancel.
    const bool only_ok = (settings.style & MB_TYPEMASK) == MB_OK && settings.captions.empty();
    if (answers.empty()) return int{only_ok ? IDOK : IDCANCEL};
    const int answer = answers.front();
    answers.pop_front();
    return answer;
  });

  core::ProfileFile program(store::GetMailSettingsPath(), core::ProfileFile::Access::kOpenForEachUse);
  EXPECT_TRUE(store::CreateInstallation(
      {.folder = folder.Path("larkmoor"), .full_name = "Ann Example", .email_name = "ann", .domain = "example.com"},
      program));
  program.SetBool("PATHS", {}, "PostMortem", false);  // a crash would start the tests again
  paths = store::DataPaths::Read(program);
  core::CreateDirectoryPath(paths.UserFolder(1));
  core::ProfileFile(UserSettingsPath()).SetBool("TIPS", {}, "ShowTips", false);
}

ApplicationFixture::~ApplicationFixture() {
  // The application ends while the answerer is still in place, so an alert on the way out gets its
  // answer. Then the answerer must go, because it captures this fixture.
  End();
  uikit::SetAlertAnswerer(nullptr);
}

bool ApplicationFixture::Start(std::vector<std::string> arguments) {
  app_ = std::make_unique<AppOff>();
  app_->m_arguments = std::move(arguments);
  if (!app_->InitInstance()) {
    End();
    return false;
  }
  SetActiveWindow(app_->main_window());
  Settle();
  return true;
}

bool ApplicationFixture::Exit() {
  RunCommand(ID_APP_EXIT);
  // A main window that is still there means that the program stayed, and the session goes on.
  if (app_->main_window()) return false;
  End();
  return true;
}

void ApplicationFixture::End() {
  app_.reset();
  // What is left in the queue would otherwise reach the application that the next Start makes.
  for (MSG left; PeekMessage(&left, 0, 0, 0, PM_REMOVE);) DispatchMessage(left);  // WM_QUIT among them
}

void ApplicationFixture::Settle() {
  // A pass that finds no messages does idle work, and if that has posted something, another pass
  // follows. The main window is looked up again at each step because a message may have closed it.
  for (bool busy = true; busy && app_->main_window();) {
    OnDisplayAndWait([] {});
    busy = false;
    for (MSG next; app_->main_window(); busy = true) {
      app_->ApplyNotices();
      // This just looks, since PumpMessage takes the message out of the queue itself.
      if (!PeekMessage(&next, 0, 0, 0, PM_NOREMOVE)) break;
      app_->PumpMessage();
    }
    // The qualified name calls the base class's idle work and passes by an override in AppOff.
    if (!busy) app_->CWinApp::OnIdle(0);
    MSG next;
    busy = busy || PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);
  }
}

void ApplicationFixture::RunCommand(unsigned command) {
  PostMessage(app_->main_window(), WM_COMMAND, command);
  Settle();
}

void ApplicationFixture::PressKey(int code, unsigned modifiers) {
  inject::PressKey(code, modifiers);
  Settle();
}

void ApplicationFixture::TypeText(std::string_view text) {
  inject::TypeText(text);
  Settle();
}

bool ApplicationFixture::IsEnabled(unsigned command) {
  // The state is read from a throwaway menu with this one command, after the frame's update has
  // had its say.
  const HMENU menu = CreatePopupMenu();
  AppendMenu(menu, MF_STRING, command, "Command");
  UpdateMenu(menu, app_->frame(), true);
  const bool enabled = !(GetMenuState(menu, command, MF_BYCOMMAND) & (MF_GRAYED | MF_DISABLED));
  DestroyMenu(menu);
  return enabled;
}

std::vector<std::string> ApplicationFixture::HeaderOf(const std::string& subject) {
  // The counter belongs to the fixture and not to the session, so the numbers also stay distinct
  // after a restart.
  return {"From: Cleo Sample <cleo@example.org>", "To: ann@example.com", "Subject: " + subject,
          "Date: Tue, 15 Dec 1998 10:00:00 +0100", "Message-ID: <" + std::to_string(++messages_) + "@example.org>"};
}

std::uint32_t ApplicationFixture::StoreMessage(const std::vector<std::string>& header,
                                               const std::vector<std::string>& body) {
  message::MessageHeader parsed;
  parsed.ParseHeaders(header);
  message::TextBlocks lines;
  for (const std::string& line : body) lines.Append(line);
  const auto stored = store::MailIntake(app_->installation())
                          .Receive(parsed, {.header = header, .has_empty_line = true, .body = &lines},
                                   {.sender = "<cleo@example.org>", .recipients = {"<ann@example.com>"}});
  // A failed delivery fails the test here but lets it run on, with 0 for the message's number.
  EXPECT_TRUE(stored);
  return stored ? stored->message : 0;
}

items::MessageItem ApplicationFixture::ReceiveMessage(const std::vector<std::string>& header,
                                                      const std::vector<std::string>& body) {
  items::MessageItem item(app_->mail());
  // The 1 is the recipient's number, as StoreMessage delivers to a single one.
  EXPECT_EQ(app_->mail().ReadItem(StoreMessage(header, body), 1, item), store::Found::kFound);
  NotifyAllTrays();
  Settle();
  return item;
}

items::MessageItem ApplicationFixture::Receive(const std::string& subject, const std::vector<std::string>& body) {
  return ReceiveMessage(HeaderOf(subject), body);
}

DocOff* ApplicationFixture::ActiveDocument() const {
  // The cast gives null both when no child window is active and when the active one is of another
  // kind.
  const auto* frame = dynamic_cast<FrameKid*>(app_->frame().MDIGetActive());
  return frame ? frame->document() : nullptr;
}

DocOff* ApplicationFixture::FindDocument(std::string_view title) const {
  for (DocOff* document : app_->Documents())
    if (document->GetTitle() == title) return document;
  return nullptr;
}

std::vector<std::string> ApplicationFixture::WindowTitles() const {
  std::vector<std::string> titles;
  for (auto* child = app_->frame().GetClient().FirstKitChild(); child; child = child->NextKitChild())
    titles.push_back(child->IsMinimized() ? "[" + child->GetWindowText() + "]" : child->GetWindowText());
  return titles;
}

}  // namespace mailapp
