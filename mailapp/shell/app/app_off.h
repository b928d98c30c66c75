// The offline mail program: it signs a user on, holds that user's files and settings, and opens documents in windows.
//
//   GetApp().settings().GetBool("MAIN", "", "ChildMax", false);
//   for (DocTray* tray : GetApp().Documents<DocTray>()) ...
//
// Everything here is used on the windows' thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "mailapp/shell/frame/doc_off.h"
#include "mailapp/shell/frame/doc_template.h"
#include "platform/base/types.h"
#include "platform/frame/win_app.h"

namespace core {
class ProfileFile;
}
namespace items {
class OfflineMailBase;
class ScoreRules;
}  // namespace items
namespace store {
struct DataPaths;
struct Installation;
class UserFiles;
}  // namespace store

namespace mailapp {

class DocStand;
class FrameOff;
struct CommandLine;

class AppOff : public CWinApp {
 public:
  AppOff();
  ~AppOff() override;

  // ---- The signed-on user. All of this is there before the first document is made, and until the last one is gone.
  const store::Installation& installation() const;  // the open files and tables
  store::UserFiles& files() const;
  items::OfflineMailBase& mail() const;
  const items::ScoreRules& score_rules() const;
  core::ProfileFile& settings() const;  // the user's own LARKMOOR.INI
  std::uint16_t seat() const;
  std::string user_name() const;  // It changes when the user alters their sign-on name.
  const std::string& full_name() const { return full_name_; }
  std::string user_folder() const;  // with a "/" at its end; signatures and dictionaries lie there

  // ---- State
  bool IsStarting() const { return starting_; }
  bool IsClosing() const { return closing_; }
  bool IsRunning() const { return !starting_ && !closing_; }
  void SetClosing() { closing_ = true; }
  DWORD GetIdleTime() const;                         // milliseconds since the user's last input
  bool IsOvertyping() const { return overtyping_; }  // switched by the Insert key
  void BlockInput(bool block) { input_blocked_ = block; }

  // ---- Windows and documents
  FrameOff& frame() const;
  HWND main_window() const { return m_pMainWnd ? m_pMainWnd->m_hWnd : 0; }

  // Takes a document that was made with new and shows it in a window of its own. It then lives until that closes. When
  // the window can't be made, the user is told and the document is deleted.
  [[nodiscard]] bool OpenFrame(DocOff* document, const DocTemplate& how);

  // The open documents of that class, oldest first.
  template <class Document = DocOff>
  std::vector<Document*> Documents() const {
    std::vector<Document*> found;
    for (DocOff* document : documents_)
      if (auto* typed = dynamic_cast<Document*>(document)) found.push_back(typed);
    return found;
  }
  bool IsOpen(const DocOff* document) const;  // for a pointer that was kept while windows could close

  // The user's default mail box, whose settings all other places inherit. Null only during start-up and exit. It is a
  // DocMailBox: see DefaultBoxDoc().
  DocStand* default_box() const { return default_box_; }
  void SetDefaultBox(DocStand* box) { default_box_ = box; }

  std::string NextStandName();     // "Stand1", "Stand2"...
  std::string NextMailListName();  // "MailList 1"...

  // Shows what other programs have changed, unless the user is in the midst of something. Run calls it between
  // messages.
  void ApplyNotices();

  // ---- The framework's calls
  bool InitInstance() override;
  int Run() override;
  int ExitInstance() override;
  bool OnIdle(int count) override;
  bool PreTranslateMessage(const MSG& message) override;
  int DoMessageBox(std::string_view text, UINT type) override;
  const MessageMap& Messages() override;

 private:
  friend class DocOff;
  struct Services;

  // app_start.cpp
  bool ClaimInstance(const CommandLine& line);
  bool CreateMainFrame();
  bool SignOn(const CommandLine& line);
  bool AskForSignOn(core::ProfileFile& program_settings, const store::DataPaths& given, const std::string& name);
  bool CheckSite();
  bool ReadFullName();
  bool OpenUserFiles();
  void FinishStart(const CommandLine& line);

  // app_desk.cpp
  bool OpenDesk();
  void RestoreDesk();
  void RestoreDeskEntry(const std::string& section, const std::string& name);
  bool OpenMissingBoxWindows();

  // app_commands.cpp
  void OnToggleTips();
  void OnUpdateTips(CCmdUI& ui);
  void OnAbout();
  void OnPrintSetup();
  void OnHelp();
  void OnExit();
  void OnNewStand();
  void OnNewMailbox();
  void OnNewMailList();

  std::unique_ptr<Services> services_;
  std::vector<DocOff*> documents_;
  DocStand* default_box_ = nullptr;
  std::string user_name_, full_name_;
  unsigned last_stand_ = 0, last_mail_list_ = 0;
  bool starting_ = true, closing_ = false, overtyping_ = false, input_blocked_ = false;
  DWORD last_input_ = 0;
  int exit_code_ = 0;
};

AppOff& GetApp();

}  // namespace mailapp
