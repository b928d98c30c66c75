#include "mailapp/display/files/viewed_copies.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/strings.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr std::string_view kPrefix = "QX";

class PrivateFolder {
 public:
  ~PrivateFolder() { Remove(); }

  // With its slash; empty when it can't be made. Somebody may have cleaned it away meanwhile.
  const std::string& Get() {
    if (IsOurs()) return path_;
    path_ = ToHostPath(GetTempPath()).append(kPrefix).append("XXXXXX");
    path_ = mkdtemp(path_.data()) ? path_ + "/" : "";
    return path_;
  }

  void Remove() {
    std::error_code ignored;
    Open(true);
    if (!path_.empty()) std::filesystem::remove_all(std::exchange(path_, {}), ignored);
  }

  // While it is closed, a program that can't save a copy doesn't put its own file here, where it would go with the
  // rest.
  void Open(bool on) const {
    using std::filesystem::perms;
    std::error_code ignored;
    if (IsOurs())
      std::filesystem::permissions(path_, on ? perms::owner_all : perms::owner_read | perms::owner_exec, ignored);
  }

 private:
  // Once it is gone, another user of the computer could make one of its name.
  bool IsOurs() const {
    struct stat found {};
    return !path_.empty() && lstat(path_.substr(0, path_.size() - 1).c_str(), &found) == 0 && S_ISDIR(found.st_mode) &&
           found.st_uid == geteuid();
  }

  std::string path_;
};

PrivateFolder folder;

struct Writing {
  Writing() { folder.Open(true); }
  ~Writing() { folder.Open(false); }
};

}  // namespace

std::optional<std::string> WriteViewedCopy(message::PartData& data, std::string_view name, std::string_view extension) {
  if (folder.Get().empty()) {
    core::GetPrompts().Show({.title = LoadString(text::kViewAttachment),
                             .lines = {core::FormatRes(text::kNoTemporaryFolder, GetTempPath())}});
    return std::nullopt;
  }
  std::string copy = name.empty() ? std::string(kPrefix) : core::SplitPath(name).base + "(temp)";
  if (!extension.empty()) copy.append(".").append(extension);
  const Writing writing;
  const std::string path = core::UnusedFileName(folder.Get() + core::MakeSafeFileName(copy).name);

  core::XFile file;
  if (!file.Open(path, GENERIC_WRITE, 0, CREATE_NEW)) return std::nullopt;
  if (data.Save(file) && file.Close()) {
    // What somebody writes into a copy would be lost with it. A program that can't save it offers another place.
    std::error_code ignored;
    std::filesystem::permissions(ToHostPath(path), std::filesystem::perms::owner_read, ignored);
    return path;
  }
  file.Abort();
  DeleteFile(path);
  return std::nullopt;
}

void DeleteViewedCopies() { folder.Remove(); }

}  // namespace mailapp
