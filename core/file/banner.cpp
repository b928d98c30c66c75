/*
 * Builds and reads the banner through a view that lays typed fields over its raw bytes, and checks
 * it by a one-byte sum over the first 127.
 */
#include "core/file/banner.h"

#include <numeric>

#include "core/base/little_endian.h"

namespace core {
namespace {

class Fields : public RecordView {
 public:
  using RecordView::RecordView;
  auto title() { return Text(0, 90); }
  auto end_of_text() { return At<std::uint8_t>(90); }
  auto kind() { return At<std::uint16_t>(91); }
  auto version() { return At<std::uint16_t>(93); }
  auto checksum() { return At<std::uint8_t>(127); }
};

}  // namespace

FileBanner::FileBanner(std::string_view title, std::uint16_t kind, std::uint16_t version) {
  Fields fields(bytes_);
  fields.title() = title;
  fields.end_of_text() = 0x1A;
  fields.kind() = kind;
  fields.version() = version;
  // Comes last, since the sum covers the fields set above.
  fields.checksum() = BannerChecksum();
}

std::string FileBanner::title() const { return Fields(bytes_).title(); }
std::uint16_t FileBanner::kind() const { return Fields(bytes_).kind(); }
std::uint16_t FileBanner::version() const { return Fields(bytes_).version(); }
bool FileBanner::IsSound() const { return Fields(bytes_).checksum() == BannerChecksum(); }

std::uint8_t FileBanner::BannerChecksum() const {
  // The cut to eight bits leaves the sum modulo 256, so a byte of 0xFF adds the same as -1 or 255.
  return std::uint8_t(std::accumulate(bytes_.begin(), bytes_.end() - 1, 0));
}

}  // namespace core
