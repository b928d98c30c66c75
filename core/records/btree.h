// The key indexes of a file: B-trees of unique keys, without data of their own.
//
// Every call returns 0 (not found, nothing done), 1 (found, done) or an error number. A page that a step needs is
// loaded before the step changes anything, so a failure leaves a sound index behind.
#pragma once

#include <array>

#include "core/records/header_page.h"
#include "core/records/pages.h"

namespace core {

class KeyTree {
 public:
  explicit KeyTree(PagePool& pool) : pool_(pool) {}

  // The key found is copied over the one given.
  DWORD First(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key);
  DWORD Last(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key);
  DWORD Seek(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key);  // not below it
  DWORD Next(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key);
  DWORD Previous(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key);

  // Makes one descent. kMadeRoom means that a full page was split: refill the reserve if necessary and try again.
  static constexpr DWORD kMadeRoom = 2;
  DWORD TryAdd(HeaderPage& header, const IndexDescriptor& index, const std::uint8_t* key);
  DWORD Delete(HeaderPage& header, const IndexDescriptor& index, const std::uint8_t* key);

 private:
  using Page = PagePool::Page;

  struct Step {
    Page* page;
    unsigned count;  // keys in the page
    unsigned at;     // the key found or the first one above; in an inner page also the pointer followed
  };

  // The unpacked descriptor of the current index.
  struct Tree {
    Tree(const HeaderPage& header, const IndexDescriptor& index);
    unsigned Entry(unsigned level) const { return level ? key_length + 3 : key_length; }
    unsigned KeyOffset(unsigned level, unsigned i) const { return (level ? 4 : 1) + Entry(level) * i; }
    unsigned PointerOffset(unsigned i) const { return 1 + (key_length + 3) * i; }

    EngineFileBlock& file;
    std::uint32_t root;
    unsigned height, number, key_length;
  };

  unsigned Level(const Tree& tree) const { return tree.height + 1 - depth_; }  // of the last step
  Step& Last() { return path_[depth_ - 1]; }

  DWORD Push(const Tree& tree, std::uint32_t position, unsigned level);
  DWORD Load(const Tree& tree, std::uint32_t position, unsigned level, Page** page);
  // Down to the key, or to its place in a leaf; 1 when it was found.
  DWORD Descend(const Tree& tree, const std::uint8_t* key);
  DWORD DescendToEdge(const Tree& tree, bool last);
  bool FindInPage(const Tree& tree, Step& step, unsigned level, const std::uint8_t* key) const;
  DWORD Successor(const Tree& tree, std::uint8_t* key);
  DWORD Predecessor(const Tree& tree, std::uint8_t* key);
  DWORD Answer(const Tree& tree, unsigned depth, unsigned i, std::uint8_t* key) const;

  DWORD MakeRoom(HeaderPage& header, const IndexDescriptor& index, Tree& tree);
  DWORD Rebalance(HeaderPage& header, const IndexDescriptor& index, Tree& tree);
  void DropRoot(HeaderPage& header, const IndexDescriptor& index, Tree& tree);
  // Moves entries from the front of a full page into its left neighbour, which has room for at least one.
  void ShiftLeft(const Tree& tree, Step& parent, Page& left, Page& full);
  // Merges the pages under the parent's pointers `left_pointer` and `left_pointer` + 1. Returns true if the right page
  // is gone.
  bool Merge(const Tree& tree, Step& parent, unsigned left_pointer, Page& left, Page& right, unsigned level);

  PagePool& pool_;
  std::array<Step, kMaxPageLevel + 1> path_;
  unsigned depth_ = 0;
};

// Empty key pages for the indexes to grow into; lost ones are counted as waste.
std::uint32_t TakeReservePage(HeaderPage& header);  // the lowest; 0 when there is none
std::uint32_t TakeHighestReservePage(HeaderPage& header);
void PutReservePage(HeaderPage& header, std::uint32_t position);

}  // namespace core
