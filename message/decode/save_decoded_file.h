// Writes a decoded file into a folder, under a name that the user agrees with.
//
// The file appears when it is complete. One that is already there is replaced only when the user says so, and only
// once the new one is on disk.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "message/body/part_data.h"

namespace message {

enum class SaveResult {
  kSaved,
  kSkipped,    // The user doesn't want this file.
  kCancelled,  // The user wants no more files.
  kFailed,
};

// The file's name in the message goes in, and that on the disk comes out: a path if the user has chosen another folder.
SaveResult SaveDecodedFile(std::span<const std::shared_ptr<PartData>> parts, const std::string& folder,
                           std::string& name, std::string_view base_name);

}  // namespace message
