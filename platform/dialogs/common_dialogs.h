// The dialogs that the desktop provides: files and folders, colours, fonts, printing.
//
//   CFileDialog dialog;
//   dialog.owner = window;
//   dialog.title = "Save the log";
//   dialog.save = true;
//   dialog.types = {{"Log files (*.log)", "*.log"}, {"All files", "*"}};
//   if (dialog.DoModal() == IDOK) Write(dialog.path);
//
// The same members hold the initial values and the user's choice. While a dialog runs, its owner is disabled and the
// thread's messages are dispatched.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/dialogs/dialog.h"
#include "platform/draw/gdi.h"
#include "platform/draw/printing.h"

enum : DWORD {  // FileDialogState::flags
  OFN_OVERWRITEPROMPT = 0x2,
  OFN_HIDEREADONLY = 0x4,  // has no effect: there is no such box
  OFN_NOVALIDATE = 0x100,  // any name will do
  OFN_PATHMUSTEXIST = 0x800,
  OFN_FILEMUSTEXIST = 0x1000,
  OFN_NOREADONLYRETURN = 0x8000,
};
constexpr DWORD FNERR_INVALIDFILENAME = 0x3002;

struct FileDialogState {
  struct Type {
    std::string label, pattern;  // "Text files (*.txt)", "*.txt"; several patterns are divided by ";"
  };
  bool save = false;
  bool choose_folder = false;  // The user chooses a folder.
  DWORD flags = 0;
  std::string folder, name;  // what the name field shows: also a pattern, such as "*.exe"
  std::string default_extension;
  std::vector<Type> types;
  int type = 0;
  std::string path;  // the chosen path
};

struct ColorDialogState {
  struct Entry {
    std::string name;
    COLORREF color = 0;
  };
  COLORREF color = 0;
  std::array<COLORREF, 16> custom_colors;  // the user's own, all white at first
  std::vector<Entry> entries;              // colours that are chosen in one go, each under its name
  int entry = 0;

  ColorDialogState() { custom_colors.fill(RGB(255, 255, 255)); }
};

struct FontDialogState {
  LOGFONT font;
  int dots_per_inch = 0;    // the resolution of the font's height; 0 is the screen's
  int tenths_of_point = 0;  // the chosen size
  bool fixed_pitch_only = false;
};

struct PrintDialogState {
  PrinterSettings settings;
  bool setup_only = false;                 // the printer and the paper, not a job
  int first_page = 1, last_page = 0xFFFF;  // the range that the user may choose from
  bool all_pages = true;
  int from_page = 1, to_page = 1;
  std::vector<std::string> printers;  // filled in when the dialog is shown
};

// ---- What shows them: platform/display on the screen, and in tests a script (testkit/scripted_dialogs.h)

enum class DialogEvent { kFolderChanged, kTypeChanged, kAccepted, kCancelled };
template <class State>
using DialogReport = std::function<void(DialogEvent, const State&)>;  // from any thread

// A dialog on the screen; it is closed with this object.
template <class State>
class ShownDialog {
 public:
  virtual ~ShownDialog() = default;
  virtual void Update(const State&) {}  // Called after the program has handled an event and may have changed the state.
};

class SystemDialogs {
 public:
  template <class State>
  using Shown = std::unique_ptr<ShownDialog<State>>;

  virtual ~SystemDialogs() = default;
  virtual Shown<FileDialogState> Show(HWND owner, const std::string& title, const FileDialogState& state,
                                      DialogReport<FileDialogState> report) = 0;
  virtual Shown<ColorDialogState> Show(HWND owner, const std::string& title, const ColorDialogState& state,
                                       DialogReport<ColorDialogState> report) = 0;
  virtual Shown<FontDialogState> Show(HWND owner, const std::string& title, const FontDialogState& state,
                                      DialogReport<FontDialogState> report) = 0;
  virtual Shown<PrintDialogState> Show(HWND owner, const std::string& title, const PrintDialogState& state,
                                       DialogReport<PrintDialogState> report) = 0;
};
SystemDialogs* SetSystemDialogs(SystemDialogs* dialogs);  // Returns the previous ones.

// ---- What programs use

template <class State>
class CommonDialog : public State {
 public:
  virtual ~CommonDialog() = default;
  virtual std::intptr_t DoModal();                            // IDOK or IDCANCEL
  void EndDialog(std::intptr_t result) { result_ = result; }  // from a message that comes while it runs

  HWND owner = 0;
  std::string title;
  DWORD error = 0;  // why it could not be shown

 protected:
  virtual DWORD Check() const { return 0; }
  // What these change is shown at once.
  virtual void OnFolderChange() {}
  virtual void OnTypeChange() {}

 private:
  std::intptr_t result_ = 0;
};

class CFileDialog : public CommonDialog<FileDialogState> {
 protected:
  DWORD Check() const override;
};
using CColorDialog = CommonDialog<ColorDialogState>;
using CFontDialog = CommonDialog<FontDialogState>;
using CPrintDialog = CommonDialog<PrintDialogState>;
