// Makes the part views of one message while it is read into a TextModel:
//
//   DisplayPartFactory parts;
//   item.OpenInReader({.text = &text, .parts = &parts, .document = this}, options);
//
// Take a new one for each message, since the pictures that it shows unasked share a limit. A message that is stored as
// its writer showed it is rebuilt by a PartListBuilder; a document that is a PartHost then gets LoadComposeState.
#pragma once

#include <memory>
#include <vector>

#include "message/mime/part_factory.h"

namespace mailapp {

class AttachmentPart;
class PictureImage;
class TextModel;

class DisplayPartFactory : public message::PartFactory {
 public:
  using Text = message::DisplayText;
  // On paper, too, pictures show that somebody reading the message would see.
  enum class Medium { kScreen, kPaper };

  explicit DisplayPartFactory(Medium medium = Medium::kScreen) : medium_(medium) {}

  std::unique_ptr<message::MultipartView> MakeMultipart(Text& text, const message::MultipartInfo& info) override;
  void AddAttachment(Text& text, const message::AttachmentInfo& info) override;
  void AddEncodedFile(Text& text, const message::EncodedFileInfo& info) override;
  void AddForwarded(Text& text, const message::ForwardedInfo& info) override;
  void AddExternalBody(Text& text, const message::ExternalBodyInfo& info) override;
  void AddPgpKey(Text& text, const std::shared_ptr<message::PartData>& data) override;
  void AddBodyMissing(Text& text) override;
  bool ShowStoredDisplay(Text& text, message::ChunkReader& stream, message::MimeDocument* document) override;
  message::TextPartView* AddTextPart(Text& text, const message::TextPartInfo& info) override;
  message::HeaderView* AddHeader(Text& text, const message::HeaderInfo& info) override;
  message::PgpView* AddPgpBlock(Text& text, const std::shared_ptr<message::PgpBlock>& block, int level,
                                bool is_signature) override;

 private:
  struct Opening {
    bool is_wanted = false;  // the message asks for it, and somebody looks at it
    bool may_be_left_out = false;
  };
  void Insert(TextModel& text, std::unique_ptr<AttachmentPart> part, Opening opening);
  std::size_t ShownPixels();

  struct ShownPicture {
    std::weak_ptr<const PictureImage> first_page;
    std::size_t pixels_so_far;  // with those of the pictures before it
  };

  const Medium medium_;
  std::vector<ShownPicture> shown_pictures_;
  std::size_t wasted_pixels_ = 0;  // of damaged pictures, which take as long
};

}  // namespace mailapp
