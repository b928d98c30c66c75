// Finds the records of a damaged file.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "store/records/record_file.h"

namespace store {

class DamagedFile {
 public:
  explicit DamagedFile(RecordFile& file) : file_(file) {}

  struct Records {
    std::multimap<std::uint64_t, std::uint32_t> places;  // by the number that the index has for each
    bool is_complete = true;  // False if the index is damaged. Something may be missing then, or be there again.
  };
  // Recognises the records of an index by their bytes, and returns the number that the index has for them.
  using Recognise = std::optional<std::uint64_t> (*)(std::string& bytes);
  // What the index leads to comes first: a record that is only found by its place may be an outdated one.
  Records Find(unsigned index, std::size_t key_length, Recognise recognise);

 private:
  RecordFile& file_;
  std::optional<std::vector<std::uint32_t>> all_;
};

}  // namespace store
