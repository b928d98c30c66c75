// Asks for the name of a file to open or to save.
//
//   XFileDialog dialog(owner, "Export the log", {.types = {kLogFiles, kTextFiles}, .save = true});
//   switch (dialog.Run({.name = DefaultFileStem(FileStem::kStatus), .folder = last_folder, .digits = 3, .ask = true}))
//   {
//     case FileChoice::kCancelled: ...
//     case FileChoice::kAppend: ...
//
// A name without a dot is a stem: the dialog proposes it with the next free number in the folder that the user looks
// at, such as status08.log.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/dialogs/system_dialog.h"

namespace uikit {

enum FileType {
  kSnapshotFiles = 8,
  kLogFiles,
  kAccessFiles,
  kModemFiles,
  kExeFiles,
  kExecutableFiles,
  kSignatureFiles,
  kRatingsFiles,
  kAddressFiles,
  kMailFiles,
  kNewsFiles,
  kTextFiles,
  kPgpFiles,
  kPgpArmouredFiles,
  kPgpSignatureFiles,
  kHtmlFiles,
  kRtfFiles,
  kCallRecordFiles,
  kVCardFiles,
  kDictionaryFiles,
};
std::string_view FileTypeExtension(int type);  // empty for an unknown one

enum class FileStem {
  kPrinter,
  kTelnet,
  kFtp,
  kFinger,
  kTrace,
  kMail,
  kNews,
  kAddresses,
  kAttachment,
  kStatus,
  kMime,
  kPgp,
  kCalls,
  kDictionary
};
std::string DefaultFileStem(FileStem stem);

// The stem with the first number behind the highest one in use, 8 characters at most; "*.txt" when there is none left.
std::string ProposeFileName(std::string_view folder, std::string_view stem, std::string_view extension, int digits);

enum class FileChoice { kCancelled, kChosen, kAppend };

class XFileDialog : public SystemDialog<CFileDialog> {
 public:
  struct Options {
    std::vector<int> types;  // FileType; the first one is chosen at first
    bool all_files = true;
    bool save = false;
    DWORD flags = OFN_HIDEREADONLY;
  };
  XFileDialog(HWND owner, std::string_view title, const Options& options);

  struct Start {
    std::string name;       // a file name or a stem
    std::string extension;  // If it is empty, the first type's extension is used.
    // The folder that the dialog opens in. If it is empty or no longer exists, the home folder is used.
    std::string folder;
    int digits = 0;
    bool ask = false;            // Asks whether to overwrite an existing file, append to it or choose another.
    bool is_whole_name = false;  // The name is not a stem although it has no dot.
  };
  FileChoice Run(const Start& start);

  const std::string& GetPathName() const { return path; }
  std::string GetFolder() const;  // of the chosen file, with its slash
  enum class Error { kNone, kOther, kInvalidName };
  Error GetErrorKind() const;  // why there was no dialog

 protected:
  void OnFolderChange() override;
  void OnTypeChange() override;

 private:
  void Propose();
  int AskOverwrite() const;

  const std::vector<int> file_types_;
  Start start_;
  std::string proposal_;
  bool numbered_ = false;
};

// For the Browse button beside the name of a program, which it replaces when the user chose one.
bool BrowseForProgram(HWND owner, std::string_view title, std::string& path);

}  // namespace uikit
