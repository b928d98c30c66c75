/*
 * Finds the pieces that make up whole files by a depth-first search over the piece numbers, from 1
 * up to a last piece whose total size and sum fit. Search groups the candidates by number; each
 * success takes its pieces out, so the next search finds another file, until one comes back empty.
 */
#include "message/mime/piece_sequence.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "message/decode/part_sum.h"

namespace message {
namespace {

using File = AttachmentDecoder::File;

constexpr int kMostTries = 10'000;

class Search {
 public:
  explicit Search(const std::vector<File>& files) : files_(files) {
    std::set<std::tuple<int, std::size_t, std::uint16_t>> seen;
    for (std::size_t i = 0; i < files.size(); ++i) {
      const File& file = files[i];
      if (file.status != AttachmentDecoder::kPiece && file.status != AttachmentDecoder::kLastPiece) continue;
      // Pieces alike in number, size and sum are taken as the same one, and the first is kept.
      if (seen.emplace(file.piece, file.data->size(), PartSum(*file.data)).second) pieces_[file.piece].push_back(i);
    }
  }

  std::vector<std::size_t> Find() {
    chosen_.clear();
    failed_.clear();
    tries_ = 0;
    if (!GoOn(1, 0, 0, {})) return {};
    for (const std::size_t piece : chosen_) std::erase(pieces_[files_[piece].piece], piece);
    return chosen_;
  }

 private:
  // What comes before counts only by its size, sum and name: each such state is tried once.
  bool GoOn(int number, std::size_t size, std::uint16_t sum, const std::string& name) {
    // The limit bounds one call of Find(), which then gives up as if no file were complete.
    if (!failed_.emplace(number, size, sum, name).second || ++tries_ > kMostTries) return false;
    const auto candidates = pieces_.find(number);
    if (candidates == pieces_.end()) return false;
    for (const std::size_t i : candidates->second) {
      const File& file = files_[i];
      // A piece without a name fits any file; the first name met binds those that follow.
      if (!name.empty() && !file.name.empty() && file.name != name) continue;
      const std::size_t next_size = size + file.data->size();
      const std::uint16_t next_sum = PartSum(*file.data, sum);
      chosen_.push_back(i);
      if (file.status == AttachmentDecoder::kLastPiece) {
        // A missing size or sum counts as a match. With two first pieces of 40 and 60 bytes, a
        // last one of 40 and an expected size of 100, the first try gives 80 and is undone, the
        // second gives 100.
        if (file.expected_size.value_or(next_size) == next_size && file.expected_sum.value_or(next_sum) == next_sum)
          return true;
      } else if (GoOn(number + 1, next_size, next_sum, name.empty() ? file.name : name)) {
        return true;
      }
      chosen_.pop_back();
    }
    return false;
  }

  const std::vector<File>& files_;
  std::map<int, std::vector<std::size_t>> pieces_;  // by their numbers
  std::vector<std::size_t> chosen_;
  std::set<std::tuple<int, std::size_t, std::uint16_t, std::string>> failed_;
  int tries_ = 0;
};

}  // namespace

std::vector<std::vector<std::size_t>> FindPieceSequences(const std::vector<File>& files) {
  std::vector<std::vector<std::size_t>> sequences;
  Search search(files);
  for (std::vector<std::size_t> found; !(found = search.Find()).empty();) sequences.push_back(std::move(found));
  return sequences;
}

}  // namespace message
