// A file that a message carries, and how it is to be sent.
#pragma once

#include <memory>
#include <string>

#include "message/body/content_sniffer.h"
#include "message/mime/part_factory.h"

namespace mailapp {

struct Attachment {
  enum class Origin {
    kMimePart,  // or attached by the user
    kUuencoded,
    kBinHex,
    kTnefComponent,
    kResentMessage,  // a whole message that is sent on as it is
  };
  enum class Disposition { kNotSet, kInline, kAttachment };
  enum class Holds { kAnything, kOneArticle, kOneMessage };

  static Attachment OfMimePart(const message::AttachmentInfo& info);
  static Attachment OfEncodedFile(const message::EncodedFileInfo& info);
  static Attachment OfMessages(const std::shared_ptr<message::PartData>& data, std::size_t articles,
                               std::size_t messages);

  // Fills in the type, the encoding and the description where they were left open.
  void Complete(const message::ContentSniffer& sniffer);
  bool IsEncodedInText() const { return origin == Origin::kUuencoded || origin == Origin::kBinHex; }
  bool IsPiece() const;  // of a file that came in several messages
  bool IsShownElsewhere() const { return data_place != message::EncodedFileInfo::DataPlace::kHere; }
  bool HasType(std::string_view wanted) const;

  std::shared_ptr<message::PartData> data;
  std::string type, subtype, charset, description;
  std::string file_name;  // safe; may be empty; in UTF-8 if the screen lacks a character of it
  message::Encoding encoding = message::Encoding::kOther;  // kOther: whichever suits the data
  Disposition disposition = Disposition::kAttachment;
  Origin origin = Origin::kMimePart;
  Holds holds = Holds::kAnything;
  std::string content_base, content_location, content_id;

  // Of a file that stood in the text.
  message::AttachmentDecoder::Status status = message::AttachmentDecoder::kWhole;
  int piece = 1;
  message::EncodedFileInfo::DataPlace data_place = message::EncodedFileInfo::DataPlace::kHere;
  std::string summary;  // what stands for it in a quotation, and once it is removed
};

}  // namespace mailapp
