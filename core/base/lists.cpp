#include "core/base/lists.h"

namespace core {
namespace {
const std::string kEmpty;
}

std::string PopHead(XStringList& list) {
  if (list.empty()) return {};
  std::string text = std::move(list.front());
  list.pop_front();
  return text;
}

std::string PopTail(XStringList& list) {
  if (list.empty()) return {};
  std::string text = std::move(list.back());
  list.pop_back();
  return text;
}

const std::string& TailOrEmpty(const XStringList& list) { return list.empty() ? kEmpty : list.back(); }

void AddTailList(XStringList& list, const XStringList& more) {
  XStringList copy = more;  // may be the same list
  list.insert(list.end(), copy.begin(), copy.end());
}

}  // namespace core
