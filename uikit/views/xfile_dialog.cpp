/*
 * Runs a file dialog that can propose numbered names and can ask whether to overwrite an existing
 * file, append to it or choose another. The constructor turns file types into filters, and Run
 * sets folder, extension and name and shows the dialog until there is an answer. While it is open,
 * a change of folder or type brings a new proposal, but only if the name still matches proposal_,
 * the last one made.
 */
#include "uikit/views/xfile_dialog.h"

#include <algorithm>
#include <array>

#include "core/base/format.h"
#include "core/file/path_names.h"
#include "platform/base/file.h"
#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "platform/base/user_folders.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/views/strings.h"

namespace uikit {

// Indexed by the file type less kSnapshotFiles, so the order here must follow the numbers of the
// types.
constexpr std::string_view kExtensions[] = {"snp", "log", "acc", "mdm", "exe", "exe", "sig", "rat", "txt", "txt",
                                            "txt", "txt", "pgp", "asc", "sig", "htm", "rtf", "txt", "vcf", "dic"};
constexpr const char* kStems[] = {"lkmor", "telnt",  "ftp__",  "fingr", "trace", "mail_", "news_",
                                  "addrs", "attach", "status", "mime_", "pgp_",  "calls", "dict"};

std::string_view FileTypeExtension(int type) {
  // A type below kSnapshotFiles wraps round to a huge number, so the one comparison below catches
  // both ends.
  const unsigned i = unsigned(type) - kSnapshotFiles;
  return i < std::size(kExtensions) ? kExtensions[i] : std::string_view();
}

std::string DefaultFileStem(FileStem stem) { return size_t(stem) < std::size(kStems) ? kStems[size_t(stem)] : ""; }

// Proposes the number after the highest in use; gaps are not filled. With the stem "trace", 5
// digits and "txt", the digits shrink to 3, and beside trace007.txt the answer is trace008.txt.
// Where no number is possible it is the pattern "*.txt".
std::string ProposeFileName(std::string_view folder, std::string_view stem, std::string_view extension, int digits) {
  const bool any = extension.empty() || extension.starts_with('*');
  const std::string end = any ? "" : "." + std::string(extension), none = "*" + end;
  // Stem and number together have at most 8 characters; a stem that long leaves no digits.
  digits = std::min(digits, 8 - int(stem.size()));
  if (digits <= 0) return none;
  int limit = 0, highest = 0;
  for (int i = 0; i < digits; i++) limit = limit * 10 + 9;
  for (const std::string& name : FindFileNames(std::string(folder) + std::string(stem) + "*" + end)) {
    // Takes what stands between the stem and the next dot, or all the rest if there is no dot.
    const std::string_view number =
        std::string_view(name).substr(stem.size(), name.find('.', stem.size()) - stem.size());
    // Names with another number of digits do not count. The check also makes sure that std::stoi
    // gets nothing but digits, 8 at most.
    if (int(number.size()) != digits || !std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; }))
      continue;
    highest = std::max(highest, std::stoi(std::string(number)));
  }
  if (highest >= limit) return none;
  std::string number = std::to_string(highest + 1);
  // The number has no more than `digits` digits, because highest is below limit here, so the count
  // of zeros cannot be negative.
  number.insert(0, size_t(digits) - number.size(), '0');
  return std::string(stem) + number + end;
}

namespace {

// A file type's number added to this is the number of its name.
constexpr unsigned kFileTypeTexts = text::kOverwriteFileButton;

FileDialogState::Type AllFiles() { return {FormatRes(text::kFileTypeLabel, LoadString(text::kAllFiles), "*"), "*"}; }

}  // namespace

XFileDialog::XFileDialog(HWND parent, std::string_view caption, const Options& options) : file_types_(options.types) {
  owner = parent;
  title = caption;
  save = options.save;
  flags = options.flags;
  for (const int type : options.types) {
    const std::string_view extension = FileTypeExtension(type);
    types.push_back({FormatRes(text::kFileTypeLabel, LoadString(kFileTypeTexts + unsigned(type)), extension),
                     "*." + std::string(extension)});
  }
  // Comes last, so that a filter's index below the size of file_types_ is also the index of its
  // file type. OnTypeChange relies on this.
  if (options.all_files) types.push_back(AllFiles());
}

FileChoice XFileDialog::Run(const Start& start) {
  start_ = start;
  if (start_.extension.empty() && !file_types_.empty()) start_.extension = FileTypeExtension(file_types_[0]);
  default_extension = start_.extension;
  folder = AddTrailingSlash(IsDirectory(start.folder) ? start.folder : GetHomeFolder());
  name = start.name;
  // Only a bare stem is numbered when saving: "trace" is, "trace.txt" stays as given.
  numbered_ = save && !start.is_whole_name && !start.name.empty() && start.name.find('.') == start.name.npos;
  if (numbered_) Propose();
  // Run asks about an existing file itself, so the dialog's own prompt would be a second question.
  if (start.ask) flags &= ~DWORD{OFN_OVERWRITEPROMPT};
  while (DoModal() == IDOK) {
    if (!start.ask || !PathExists(path)) return FileChoice::kChosen;
    switch (AskOverwrite()) {
      case kAlertFirst:
        return FileChoice::kChosen;
      case kAlertSecond:
        return FileChoice::kAppend;
      case kAlertThird:
        // Continues the loop, not the switch, and so shows the dialog again. Other answers reach
        // the break below and count as cancelled.
        continue;
    }
    break;
  }
  return FileChoice::kCancelled;
}

int XFileDialog::AskOverwrite() const {
  AlertRequest request;
  request.AppendFormatId(text::kOverwriteOrAppend, kAlertCentered, {}, path);
  // The third button is the default, so pressing Enter leaves the existing file alone.
  return AlertChoice(owner, MB_ICONQUESTION | MB_DEFBUTTON3, true, title, request, text::kOverwriteFileButton,
                     text::kAppendToFileButton, text::kChooseAnotherButton);
}

std::string XFileDialog::GetFolder() const { return SplitPath(path).folder; }

XFileDialog::Error XFileDialog::GetErrorKind() const {
  return !error ? Error::kNone : error == FNERR_INVALIDFILENAME ? Error::kInvalidName : Error::kOther;
}

void XFileDialog::Propose() {
  // Both get the same text, so a later difference between them shows that the name was changed.
  name = proposal_ = ProposeFileName(AddTrailingSlash(folder), start_.name, default_extension, start_.digits);
}

// What the user typed stays.
void XFileDialog::OnFolderChange() {
  if (numbered_ && CompareNoCase(name, proposal_) == 0) Propose();
}

void XFileDialog::OnTypeChange() {
  if (!save || type < 0 || type >= int(types.size())) return;
  const bool has_type = type < int(file_types_.size());
  default_extension = has_type ? std::string(FileTypeExtension(file_types_[size_t(type)])) : start_.extension;
  // The file window has given the name the new type's extension already.
  const bool is_proposal = CompareNoCase(SplitPath(name).base, SplitPath(proposal_).base) == 0;
  // Choosing all files beside listed types leaves the name as it is. If no types are listed, the
  // starting extension is used for a new proposal.
  if (numbered_ && is_proposal && (has_type || file_types_.empty())) Propose();
}

bool BrowseForProgram(HWND owner, std::string_view title, std::string& path) {
  XFileDialog dialog(owner, title, {.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY});
  const PathParts parts = SplitPath(path);
  // A name without an extension must not gain a dot at its end.
  const std::string dot = parts.extension.empty() ? "" : ".";
  if (dialog.Run({.name = parts.base + dot + parts.extension, .folder = parts.folder}) == FileChoice::kCancelled)
    return false;
  // The caller's path changes only after a choice; cancelling leaves it as it was.
  path = dialog.GetPathName();
  return true;
}

}  // namespace uikit
