// Hands everything that a stored message holds to a run of the decode command: the decoded attachments by their names,
// all other text line by line, since files may stand in it.
#pragma once

#include "message/decode/decode_job.h"
#include "message/mime/mime_message.h"

namespace message {

class AttachmentScan : private MimeMessage {
 public:
  AttachmentScan(ChunkReader& lines, DecodeJob& job) : MimeMessage({.lines = lines}), job_(job) {}

  [[nodiscard]] bool Run();

 private:
  bool Walk(PartHeader& part);
  bool WalkMultipart(const PartHeader& part, const std::string& boundary);
  bool IsPlainFile(const PartHeader& part);
  bool FeedText();
  bool FeedEncodedText(PartHeader& part);
  bool FeedAttachment(PartHeader& part);

  DecodeJob& job_;
};

}  // namespace message
