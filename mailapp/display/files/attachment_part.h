// A file in a message that is read or written. Expanded, it shows the file's text, its picture or what is packed in it.
#pragma once

#include "mailapp/display/files/file_part.h"
#include "mailapp/display/files/posted_parts.h"
#include "mailapp/display/pictures/picture_image.h"

namespace mailapp {

class AttachmentPart : public FilePart {
 public:
  explicit AttachmentPart(Attachment file, int level = 0);  // collapsed

  const Attachment& file() const { return file_; }
  bool IsTnef() const { return sniffer_.kind() == message::KindTnef; }

  // Decodes the picture unless it has more pixels than that. Returns its pages; none when there is no picture.
  const std::vector<std::shared_ptr<PictureImage>>& EnsurePicture(std::size_t most_pixels = kAnyPixels,
                                                                  core::Progress* progress = nullptr) const;
  bool HasWholePicture() const { return std::ssize(picture_.pages) == picture_.page_count && picture_.page_count > 0; }
  std::size_t DecodedPixels() const { return picture_.pixels; }
  void DropPicture() { picture_ = {}; }
  // False when the data holds nothing that can be shown.
  [[nodiscard]] bool UnpackTnef(const TextModel& outer);

  Label GetLabel() const override;
  unsigned GetEndIcon() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  bool FindByReference(std::string_view reference, bool by_content_id, bool activate) override;
  bool GuardsSection() const override { return IsExpanded(); }
  bool ShowsImage() const override { return !picture_.pages.empty(); }
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  Text GetText() const override;

  bool IsPostable() const override { return file_.data->ok(); }
  message::PostingConverter::Transfer GetEncodingLevel(bool with_mime) const override;
  message::PostedPart* GetPostedPart() override;

 private:
  bool IsResent() const { return file_.origin == Attachment::Origin::kResentMessage; }
  bool IsMessage() const;  // Also one that came in Base64, which a reader can't take apart on its way.
  bool IsTextLike() const;
  bool IsPictureShowable() const;
  bool CanShow() const { return IsMessage() || IsTnef() || IsPictureShowable() || IsTextLike(); }
  bool MayBeInline() const { return IsSentAsMime() && (IsPictureShowable() || file_.HasType("text")); }
  bool IsInline() const { return MayBeInline() && file_.disposition == Attachment::Disposition::kInline; }
  std::string Extension() const;
  std::string NameOrDefault() const;
  std::string Caption() const;
  std::string EncodedCaption() const;
  std::size_t EncodedSize() const;
  std::vector<ButtonInfo> WriterButtons() const;

  File GetFile() const override;
  unsigned GetViewTitle() const override;
  bool Fill(TextModel& text) const override;
  bool FillWithPicture(TextModel& text) const;
  void FillWithText(TextModel& text) const;
  std::vector<std::string> GetHeaderLines() const override;

  // attachment_part_commands.cpp
  void Save(const PartContext& context) override;
  bool Show();
  void Change(Attachment changed);
  bool EditProperties(HWND owner);
  bool Merge();

  Attachment file_;
  message::ContentSniffer sniffer_;
  PostedFile posted_{file_};
  std::string location_;  // whole; each link in sight asks for it whenever it is drawn
  // These are set when the picture is first needed.
  mutable PicturePages picture_;
  mutable bool is_damaged_picture_ = false;
};

}  // namespace mailapp
