// How attachments and forwarded messages write themselves into an outgoing message.
#pragma once

#include <optional>

#include "mailapp/display/files/attachment.h"
#include "message/body/uu_encoder.h"
#include "message/posting/posting_converter.h"

namespace mailapp {

// As a MIME part, or uuencoded where the message isn't sent as MIME.
class PostedFile : public message::PostedPart {
 public:
  struct Details {
    std::string file_name;  // never empty
    bool is_inline = false;
    std::size_t encoded_size = 0;
  };
  explicit PostedFile(const Attachment& file) : file_(file) {}
  void SetDetails(Details details) { details_ = std::move(details); }

  message::PostedSize Size() const override;
  std::size_t Write(message::PostingConverter& posting, std::vector<message::TextBlocks>& pieces,
                    const message::LineWriter::Limits& limits) override;
  void Finish(std::vector<message::TextBlocks>& pieces, bool stay_apart) override;
  std::string NameInText() const override;
  message::TextBlocks StoredMessage() override;  // with its header

 private:
  message::ContentFields MakeHeader() const;

  const Attachment& file_;
  Details details_;
  std::optional<message::UuEncoder> uu_encoder_;  // from Write until Finish
};

struct ForwardedMessage {
  ForwardedMessage(std::shared_ptr<message::PartData> whole, bool mail);

  bool NeedsMime() const;  // its body means nothing without the MIME fields of its header
  message::PostingConverter::Transfer GetTransfer(bool with_mime) const;

  std::shared_ptr<message::PartData> data;
  bool is_mail;
  std::vector<std::string> header_lines;  // those that others may read
  message::MessageHeader header;
  bool has_eight_bit, has_long_line;
};

// As a MIME part of the type "message", or between two separator lines.
class PostedMessage : public message::PostedPart {
 public:
  explicit PostedMessage(ForwardedMessage message) : message_(std::move(message)) {}
  const ForwardedMessage& message() const { return message_; }

  message::PostedSize Size() const override;
  std::size_t Write(message::PostingConverter& posting, std::vector<message::TextBlocks>& pieces,
                    const message::LineWriter::Limits& limits) override;

 private:
  ForwardedMessage message_;
};

}  // namespace mailapp
