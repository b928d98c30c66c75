// Saving the data of a part in a file that the user chooses.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "message/body/part_data.h"

namespace mailapp {

struct PartContext;

struct SaveProposal {
  std::string name;  // without one, the stem with the next free number of so many digits
  std::string stem;
  int digits = 0;
  std::string extension, type_name;  // offered first, as "jpeg files (*.jpg)"
  std::vector<int> types;            // or these, of uikit::FileType
};

// Begins in the document's export folder, and makes the chosen folder the new one. None when the user cancels.
std::optional<std::string> ChooseSaveFile(const PartContext& context, const SaveProposal& proposal);

// After a failure, the user is told why and the result is false.
enum class LineEnds { kUnchanged, kCrLf };
bool SavePartData(message::PartData& data, const std::string& path, LineEnds line_ends = LineEnds::kUnchanged);

}  // namespace mailapp
