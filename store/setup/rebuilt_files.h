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
// finish_rebuilds.h.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "store/namespace.h"

namespace store {

class RebuiltFiles {
 public:
  RebuiltFiles(std::string folder, std::string_view name);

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
  bool KeepOldFiles();

  const std::string place_, new_, made_, old_;
};

}  // namespace store
