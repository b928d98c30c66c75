#include "uikit/draw/file_icon.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "core/base/little_endian.h"
#include "platform/base/resources.h"
#include "platform/window/window.h"
#include "uikit/dialogs/alert_request.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/draw/pictures.h"
#include "uikit/draw/strings.h"

namespace uikit {
namespace {

constexpr int kLargestIcon = 256;
class BitmapHeader : public RecordView {
 public:
  static constexpr size_t kSize = 40;
  using RecordView::RecordView;
  auto header_size() { return At<std::uint32_t>(0); }
  auto width() { return At<std::uint32_t>(4); }
  auto height() { return At<std::uint32_t>(8); }  // of the picture and its mask
  auto bits() { return At<std::uint16_t>(14); }
  auto packing() { return At<std::uint32_t>(16); }
  auto colors() { return At<std::uint32_t>(32); }  // 0: as many as the bits can tell
};
constexpr int kDisplayBits = 4;  // icons in the 16 usual colours come first

size_t RowBytes(int width, int bits) { return size_t(width * bits + 31) / 32 * 4; }

size_t ColorCount(const StoredIcon& icon) {
  if (icon.bits > 8) return 0;
  const std::uint32_t used = BitmapHeader(icon.data).colors();
  return used && used < 1u << icon.bits ? used : 1u << icon.bits;
}

// Whether the next icon of a file suits better than the one chosen so far.
bool SuitsBetter(const StoredIcon& next, const StoredIcon& chosen, int display_bits, SIZE wanted) {
  const bool color = next.bits > 1, chosen_color = chosen.bits > 1;
  if (color != chosen_color) return color == (display_bits > 1);
  const bool fits = next.width == wanted.cx && next.height == wanted.cy;
  if (chosen.height != wanted.cy) return next.height == wanted.cy;
  return fits && (chosen.width != wanted.cx || next.bits == display_bits);
}

Picture Scale(const Picture& from, SIZE size) {
  if (from.width == size.cx && from.height == size.cy) return from;
  Picture result{size.cx, size.cy, {}};
  for (int y = 0; y < size.cy; y++)
    for (int x = 0; x < size.cx; x++)
      result.argb.push_back(from.argb[size_t(y * from.height / size.cy * from.width + x * from.width / size.cx)]);
  return result;
}

void ReportFailure(std::string_view path, bool opened) {
  AlertRequest request;
  if (!opened) request.Append(LoadString(text::kFailedToOpenExe));
  request.Append(path, kAlertPath);
  if (opened) request.Append(LoadString(text::kNotExecutable));
  AlertWarn(0, LoadString(text::kExaminingExeTitle), request);
}

}  // namespace

std::optional<StoredIcon> StoredIcon::Read(std::string data) {
  BitmapHeader header(std::as_const(data));
  if (header.header_size() != BitmapHeader::kSize || header.packing()) return {};  // PNG, or packed
  const std::uint32_t width = header.width(), height = header.height() / 2, bits = header.bits();
  if (!width || width > kLargestIcon || !height || height > kLargestIcon) return {};
  if (bits != 1 && bits != 4 && bits != 8 && bits != 24 && bits != 32) return {};
  StoredIcon icon{int(width), int(height), int(bits), std::move(data)};
  const size_t needed =
      BitmapHeader::kSize + ColorCount(icon) * 4 + height * (RowBytes(icon.width, icon.bits) + RowBytes(icon.width, 1));
  if (icon.data.size() < needed) return {};
  return icon;
}

Picture StoredIcon::Draw() const {
  const size_t colors = ColorCount(*this), pixels = BitmapHeader::kSize + colors * 4, row = RowBytes(width, bits);
  const auto byte = [&](size_t at) { return std::uint32_t(BYTE(data[at])); };
  const auto color_at = [&](size_t at) { return byte(at) | byte(at + 1) << 8 | byte(at + 2) << 16; };
  const size_t mask = pixels + row * size_t(height), mask_row = RowBytes(width, 1);
  Picture picture{width, height, {}};
  bool has_alpha = false;
  for (int y = height - 1; y >= 0; y--) {  // stored from the bottom up
    for (int x = 0; x < width; x++) {
      const size_t at = pixels + row * size_t(y) + size_t(x * bits / 8);
      if (bits <= 8) {
        const size_t index = byte(at) >> (8 - bits - x * bits % 8) & ((1u << bits) - 1);
        picture.argb.push_back(index < colors ? color_at(BitmapHeader::kSize + index * 4) : 0);
      } else {
        const std::uint32_t alpha = bits == 32 ? byte(at + 3) : 0;
        has_alpha = has_alpha || alpha;
        picture.argb.push_back(color_at(at) | alpha << 24);
      }
    }
  }
  if (has_alpha) return picture;  // else the mask says what is clear
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      const bool clear = byte(mask + mask_row * size_t(height - 1 - y) + size_t(x / 8)) >> (7 - x % 8) & 1;
      std::uint32_t& pixel = picture.argb[size_t(y * width + x)];
      pixel = clear ? 0 : pixel | 0xFF000000;
    }
  return picture;
}

std::optional<StoredIcon> FindFileIcon(const ExeFile& file, int display_bits, SIZE wanted) {
  std::optional<StoredIcon> chosen;
  std::set<std::tuple<int, int, int>> seen;
  for (const ExeFile::Resource& resource : file.FindResources(ExeFile::kIcon)) {
    auto data = file.Read(resource);
    auto icon = data ? StoredIcon::Read(std::move(*data)) : std::nullopt;
    if (!icon) continue;
    if (!seen.emplace(icon->width, icon->height, icon->bits).second) break;  // those of the next icon
    if (!chosen || SuitsBetter(*icon, *chosen, display_bits, wanted)) chosen = std::move(icon);
  }
  return chosen;
}

DrawImage LoadFileIcon(std::string_view path) {
  static auto& images = *new std::map<std::string, DrawImage, std::less<>>;
  static auto& reported = *new std::set<std::string, std::less<>>;
  if (const auto found = images.find(path); found != images.end()) return found->second;

  ExeFile file;
  const bool opened = file.Open(path);
  if (!opened || file.kind() == ExeFile::Kind::kNoProgram) {
    if (reported.emplace(path).second) ReportFailure(path, opened);
    return {};
  }
  const SIZE size{GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
  Picture picture;
  if (const auto icon = FindFileIcon(file, kDisplayBits, size))
    picture = Scale(icon->Draw(), size);
  else
    picture = RenderFinePicture(
        LoadPicture(file.kind() == ExeFile::Kind::kDos ? picture::kTextProgramFile : picture::kProgramFile), size);
  return images[std::string(path)] = DrawImage(std::move(picture));
}

}  // namespace uikit
