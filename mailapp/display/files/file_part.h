// A section that stands for a file: it can be saved, handed to a viewer, and removed from the stored message.
#pragma once

#include <optional>

#include "mailapp/display/files/viewer.h"
#include "mailapp/display/parts/section_part.h"
#include "message/mime/part_factory.h"

namespace mailapp {

// "977k", "1.0M", "19M"
std::string FormatFileSize(std::size_t bytes);

class FilePart : public SectionPart {
 public:
  // The part can be taken out of the stored message, where it has these lines. The summary then stands in its place.
  struct Removal {
    message::LineRange lines;
    std::string summary;
    bool is_mime_part = true;
    std::vector<message::LineRange> further_lines;  // of a file that was cut into several sections
  };
  void SetRemoval(Removal removal) { removal_ = std::move(removal); }

  bool RunCommand(unsigned command, const PartContext& context) override;
  SIZE Measure(uikit::DrawContext& context) override;
  void OnViewResized(int width, int height) override;

 protected:
  struct File {
    std::shared_ptr<message::PartData> data;
    message::ContentKind kind = message::KindUnknown;
    std::string name;       // as the message has it, made safe; may be empty
    std::string extension;  // that suits the data; may be empty
    std::string description;
  };

  using SectionPart::SectionPart;
  virtual File GetFile() const = 0;
  virtual void Save(const PartContext& context) = 0;
  virtual unsigned GetViewTitle() const = 0;  // of the question about its name

  // With the sizes behind the caption, or below it in a narrow window. While a removal is pending, its notice.
  Label MakeLabel(unsigned first_icon, const std::string& caption, std::size_t size, std::size_t encoded_size) const;
  std::vector<ButtonInfo> PendingRemovalButtons() const;  // empty unless it is
  void AddViewerButtons(std::vector<ButtonInfo>& buttons) const;
  void AddRemoveButton(std::vector<ButtonInfo>& buttons) const;
  ButtonInfo ShowOrHideButton(bool can_show = true) const;

  // The name under which the file is saved and viewed. The user is asked where it doesn't suit the data.
  static std::string ChooseViewName(const File& file, unsigned title);
  void NoteSaved(const std::string& path);

 private:
  std::string SavedPath() const;  // empty once something else was saved there
  void View(const PartContext& context, Viewer viewer);
  void MarkForRemoval(PartHost& host);
  bool RemoveNow(PartHost& host);
  void SetPending(bool pending);

  std::optional<Removal> removal_;
  bool is_pending_ = false, has_sizes_below_ = false;
  std::string saved_path_, viewed_copy_;
  int save_ = 0;
};

}  // namespace mailapp
