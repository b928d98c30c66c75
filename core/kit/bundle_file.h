// A file of texts that comes with the programs, such as the hints or the access scripts.
//
//    0  128  banner, kind 2, version 2
//  128  u32  where the packed table of entries lies
//  132  u32  its packed length
//  136  u32  its length
//  140  u32  where the packed texts lie, joined to one
//  144  u32  their packed length
//  148  u32  not used
//
// The table has a line for each entry: "identity",time,offset,length,file name - the time in hexadecimal digits.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/time_value.h"
#include "core/file/xfile.h"

namespace core {

struct BundleEntry {
  std::string identity;
  TimeValue time;
  std::uint32_t offset = 0, length = 0;  // within the texts
  std::string file_name;
};

class BundleFile : public XFile {
 public:
  // A name without a folder is looked up beside the program. Returns false if the bundle is missing or damaged; the
  // user has then been told.
  [[nodiscard]] bool Load(std::string_view name);

  const std::vector<BundleEntry>& entries() const { return entries_; }
  [[nodiscard]] std::optional<std::string> ReadText(const BundleEntry& entry);

 private:
  std::vector<BundleEntry> entries_;
  std::uint32_t texts_ = 0, texts_length_ = 0;
  std::optional<std::string> text_;  // all texts, loaded on first use
};

// The build makes the bundles with this. Offset and length are filled in.
struct BundleSource {
  BundleEntry entry;
  std::string text;
};
[[nodiscard]] bool WriteBundle(std::string_view path, std::string_view title, std::vector<BundleSource> sources);

}  // namespace core
