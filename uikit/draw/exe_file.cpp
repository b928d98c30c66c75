#include "uikit/draw/exe_file.h"

#include "core/base/little_endian.h"

namespace uikit {
namespace {

constexpr int kMostEntries = 5000;  // of a type or directory; more are a sign of damage
constexpr int kDirectoryLevels = 3;
constexpr std::uint64_t kLargestResource = 4 << 20;
constexpr unsigned kSignatureSize = 4;
constexpr std::uint32_t kIsDirectory = 0x80000000;  // a bit of an entry's offset

class MzHeader : public RecordView {
 public:
  static constexpr unsigned kSize = 64;
  using RecordView::RecordView;
  auto relocations() { return At<std::uint16_t>(24); }
  auto new_header() { return At<std::uint32_t>(60); }
};
class NeHeader : public RecordView {
 public:
  static constexpr unsigned kSize = 38;
  using RecordView::RecordView;
  auto resources() { return At<std::uint16_t>(36); }
};
class NeType : public RecordView {
 public:
  static constexpr unsigned kSize = 8;
  using RecordView::RecordView;
  auto type() { return At<std::uint16_t>(0); }
  auto count() { return At<std::uint16_t>(2); }
};
class NeEntry : public RecordView {
 public:
  static constexpr unsigned kSize = 12;
  using RecordView::RecordView;
  auto offset() { return At<std::uint16_t>(0); }
  auto length() { return At<std::uint16_t>(2); }
};
class PeHeader : public RecordView {
 public:
  static constexpr unsigned kSize = 20;
  using RecordView::RecordView;
  auto sections() { return At<std::uint16_t>(2); }
  auto optional_header() { return At<std::uint16_t>(16); }  // its size
};
class PeSection : public RecordView {
 public:
  static constexpr unsigned kSize = 40;
  using RecordView::RecordView;
  auto name() { return Text(0, 8); }
  auto address() { return At<std::uint32_t>(12); }  // when the program runs
  auto start() { return At<std::uint32_t>(20); }    // in the file
};
class PeDirectory : public RecordView {
 public:
  static constexpr unsigned kSize = 16;
  using RecordView::RecordView;
  auto names() { return At<std::uint16_t>(12); }
  auto ids() { return At<std::uint16_t>(14); }
};
class PeEntry : public RecordView {
 public:
  static constexpr unsigned kSize = 8;
  using RecordView::RecordView;
  auto id() { return At<std::uint32_t>(0); }
  auto offset() { return At<std::uint32_t>(4); }
};
class PeData : public RecordView {
 public:
  static constexpr unsigned kSize = 8;
  using RecordView::RecordView;
  auto address() { return At<std::uint32_t>(0); }
  auto size() { return At<std::uint32_t>(4); }
};

}  // namespace

ExeFile::~ExeFile() {
  if (file_ != INVALID_HANDLE_VALUE) CloseHandle(file_);
}

bool ExeFile::Open(std::string_view path) {
  if (file_ != INVALID_HANDLE_VALUE) CloseHandle(file_);
  kind_ = Kind::kNoProgram;
  file_ = CreateFile(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (file_ == INVALID_HANDLE_VALUE) return false;
  const std::int64_t size = GetFileSize(file_);
  if (size < 0) return false;
  size_ = std::uint64_t(size);
  const auto kind = FindKind();
  if (kind) kind_ = *kind;
  return kind.has_value();
}

std::optional<std::string> ExeFile::Read(std::uint64_t offset, std::uint64_t size) const {
  if (size > kLargestResource || offset > size_ || size > size_ - offset) return {};
  std::string data(size_t(size), 0);
  DWORD done = 0;
  if (!ReadFileAt(file_, std::int64_t(offset), data.data(), DWORD(size), &done) || done != size) return {};
  return data;
}

std::optional<std::string> ExeFile::Read(const Resource& resource) const {
  return Read(resource.offset, resource.size);
}

// Nothing when the file can't be read.
std::optional<ExeFile::Kind> ExeFile::FindKind() {
  if (size_ < MzHeader::kSize) return Kind::kNoProgram;
  const auto start = Read(0, MzHeader::kSize);
  if (!start) return {};
  if (start->starts_with("\x7F"
                         "ELF") ||
      start->starts_with("#!"))
    return Kind::kOther;
  if (!start->starts_with("MZ")) return Kind::kNoProgram;
  MzHeader header(*start);
  header_ = header.new_header();
  if (header.relocations() < MzHeader::kSize || !header_ || size_ < header_ + kSignatureSize) return Kind::kDos;
  const auto signature = Read(header_, kSignatureSize);
  if (!signature) return {};
  if (signature->starts_with("NE")) return Kind::kNe;
  if (*signature != std::string_view("PE\0\0", kSignatureSize)) return Kind::kOther;
  header_ += kSignatureSize;
  return Kind::kPe;
}

std::vector<ExeFile::Resource> ExeFile::FindResources(unsigned type) const {
  return kind_ == Kind::kNe   ? FindNeResources(type)
         : kind_ == Kind::kPe ? FindPeResources(type)
                              : std::vector<Resource>();
}

std::vector<ExeFile::Resource> ExeFile::FindNeResources(unsigned type) const {
  const auto header = Read(header_, NeHeader::kSize);
  if (!header) return {};
  std::uint64_t at = header_ + NeHeader(*header).resources();
  const auto alignment = Read(at, 2);
  const int shift = alignment ? LoadLittle<std::uint16_t>(alignment->data()) : 16;
  if (shift > 15) return {};
  at += 2;
  std::vector<Resource> found;
  for (int types = 0; types < kMostEntries; types++) {
    const auto id = Read(at, 2);
    if (!id) return {};
    if (!NeType(*id).type()) return found;
    const auto head = Read(at, NeType::kSize);
    const unsigned count = head ? NeType(*head).count() : kMostEntries + 1;
    if (count > kMostEntries) return {};
    const auto entries = Read(at + NeType::kSize, count * NeEntry::kSize);
    if (!entries) return {};
    at += NeType::kSize + count * NeEntry::kSize;
    if (NeType(*head).type() != (type | 0x8000)) continue;
    for (size_t i = 0; i < entries->size(); i += NeEntry::kSize) {
      NeEntry entry(std::string_view(*entries).substr(i, NeEntry::kSize));
      found.push_back({std::uint64_t(entry.offset()) << shift, std::uint32_t(entry.length()) << shift});
    }
  }
  return {};
}

std::vector<ExeFile::Resource> ExeFile::FindPeResources(unsigned type) const {
  const auto header = Read(header_, PeHeader::kSize);
  if (!header) return {};
  const auto sections = Read(header_ + PeHeader::kSize + PeHeader(*header).optional_header(),
                             PeHeader(*header).sections() * PeSection::kSize);
  if (!sections) return {};
  std::optional<std::uint64_t> address, start;
  for (size_t i = 0; i < sections->size() && !start; i += PeSection::kSize) {
    PeSection section(std::string_view(*sections).substr(i, PeSection::kSize));
    if (std::string(section.name()) == ".rsrc") address = section.address(), start = section.start();
  }
  if (!start) return {};

  std::vector<Resource> found;
  int entries_left = kMostEntries;
  // False when the tree is damaged.
  auto visit = [&](auto& self, std::uint64_t directory, int level) -> bool {
    const auto head = Read(*start + directory, PeDirectory::kSize);
    if (!head) return false;
    const int count = PeDirectory(*head).names() + PeDirectory(*head).ids();
    const auto entries = Read(*start + directory + PeDirectory::kSize, unsigned(count) * PeEntry::kSize);
    if (!entries || (entries_left -= count) < 0) return false;
    for (size_t i = 0; i < entries->size(); i += PeEntry::kSize) {
      PeEntry entry(std::string_view(*entries).substr(i, PeEntry::kSize));
      const std::uint32_t offset = entry.offset();
      if (level == 1 && entry.id() != type) continue;
      if (offset & kIsDirectory) {
        if (level == kDirectoryLevels || !self(self, offset & ~kIsDirectory, level + 1)) return false;
        continue;
      }
      const auto data = Read(*start + offset, PeData::kSize);
      if (!data) return false;
      PeData place(*data);
      if (place.address() >= *address) found.push_back({place.address() - *address + *start, place.size()});
    }
    return true;
  };
  return visit(visit, 0, 1) ? found : std::vector<Resource>();
}

}  // namespace uikit
