// The dialog of Dialkit and Dialsmith: it checks the system, imports the shipped entries and asks for a modem, unless
// there is only one. A program supplies the table kChooserDialog, its own checks, and OnOK.
#pragma once

#include <string>
#include <string_view>

#include "platform/frame/control_objects.h"
#include "platform/frame/dialog.h"

namespace games::dialup {

constexpr unsigned kChooserDialog = 102;
enum : unsigned { kModemList = 1002, kExplanation = 1006, kModemGroup = 1007 };

class ModemChooser : public CDialog {
 public:
  ModemChooser() : CDialog(kChooserDialog) {}
  const MessageMap& Messages() override;

 protected:
  enum class Start { kReady, kStayOpen, kClose };
  static constexpr std::string_view kDialersFile = "dialers.reg";

  // The checks and the import. The user has been told why, unless it is kReady.
  virtual Start Prepare() = 0;

  [[nodiscard]] bool FillModems();                // false when there is none
  [[nodiscard]] static bool FindDialersFile();    // in the current folder; says so when it is missing
  [[nodiscard]] static bool ImportDialersFile();  // says so when it fails
  std::string ChosenModem() const;                // "" for none
  // Tells the user of an error of the phone book. An entry that is missing is no error.
  static void ReportEntryError(std::string_view entry, DWORD error);

 private:
  bool OnInitDialog() override;
  void OnSysCommand(UINT command, LPARAM place);

  CComboBox modems_;
};

}  // namespace games::dialup
