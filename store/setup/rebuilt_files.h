// Puts the files that a rebuild has made into the places of the old ones: all of them, whenever a program may end.
//
//   RebuiltFiles rebuilt(paths.mail, "MAILBASE");
//   if (!rebuilt.Begin() || !MakeFiles(rebuilt.folder()) || !rebuilt.Complete()) return false;
//   return rebuilt.PutInPlace(attach);
//
//   MAILBASE.new/    what is being made
//   MAILBASE.made/   complete: whatever lies here belongs in the folder above
//   MAILBASE.old/    the files that were replaced
//
// A program that ended before all files were in their places leaves the rest to the next one that signs on: see
// finish_rebuilds.h. If not even the base can be moved, the old files stay and the new ones go.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/file.h"
#include "store/namespace.h"

namespace store {

class RebuiltFiles {
 public:
  RebuiltFiles(std::string folder, std::string_view name);  // of the base, or of the only file

  std::string folder() const { return new_ + "/"; }  // for the new files

  [[nodiscard]] bool Begin();  // What an earlier attempt left is removed.
  void Discard();
  // Makes the old file of that name go without a new one, if there is none.
  [[nodiscard]] bool Withdraw(const std::string& name);
  // The new files are closed. From now on they count.
  [[nodiscard]] bool Complete();
  // `attach` makes the files that stay fit the new ones. It may be called again after a crash. Does nothing, with
  // success, if no complete files wait for their places.
  [[nodiscard]] bool PutInPlace(const std::function<bool()>& attach = {});

 private:
  bool MoveFiles();
  bool MoveOne(const FoundFile& file);
  void GiveUp();
  bool IsGivenUp() const;
  void RemoveMadeFiles();
  bool KeepOldFiles();

  const std::string place_, name_, new_, made_, replaced_, old_;
};

}  // namespace store
