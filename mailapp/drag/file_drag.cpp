/*
 * Plays a file drop as a whole drag: it begins and is dropped at once at the same point of the
 * screen. A target that asks for the file uses the drag up; otherwise OnDropped sends it to the
 * window itself.
 */
#include "mailapp/drag/file_drag.h"

#include <utility>

#include "mailapp/drag/drag_data.h"
#include "mailapp/drag/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

class FileDrag : public DragData {
 public:
  FileDrag(std::vector<std::string> files, HWND window)
      : DragData(DragKind::kFiles), files_(std::move(files)), window_(window) {}

  std::optional<std::string> GetSingleFile() override {
    // The first call uses the drag up whatever it returns, so a second one gets nothing and can't
    // warn again.
    if (std::exchange(consumed_, true)) return std::nullopt;
    if (files_.size() > 1) uikit::AlertWarnId(window_, text::kImportFromFile, uikit::AlertRequest(text::kOnlyOneFile));
    if (files_.size() != 1 || files_.front().empty()) return std::nullopt;
    return files_.front();
  }

 private:
  void OnDropped() override {
    if (!consumed_) Send(window_, DragOperation::kCopy);
  }

  const std::vector<std::string> files_;
  const HWND window_;
  bool consumed_ = false;
};

}  // namespace

void DropFilesAtPoint(const DroppedFiles& files, HWND window) {
  const auto drag = std::make_shared<FileDrag>(files.files, window);
  DragData::Begin(drag, {});
  drag->Drop(ClientToScreen(window, files.point), 0);
}

}  // namespace mailapp
