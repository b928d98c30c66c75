// Makes the part views that stand within a shown message: attachments, enclosed messages, boxes around a text.
//
// Each operation makes one and puts it into the text at its cursor. By default nothing is shown, and what is inside of
// a part goes straight into the text: so a message can be read without a window.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"
#include "message/body/pgp_armour.h"
#include "message/decode/attachment_decoder.h"
#include "message/header/message_header.h"
#include "message/mime/display_text.h"

namespace message {

class MimeDocument;

// A range of lines in the stored message, counted from 0. `end` is exclusive.
struct LineRange {
  std::size_t begin = 0, end = std::size_t(-1);
};

// How a part's data was encoded, as its view shows it.
enum class Encoding { kBase64, kQuotedPrintable, k7Bit, k8Bit, kBinary, kOther };

struct AttachmentInfo {
  std::string type, subtype;
  std::string content_base, content_location, content_id;
  std::string caption;
  std::string file_name;  // safe, but perhaps empty
  bool is_closed = false;
  std::shared_ptr<PartData> data;
  Encoding encoding = Encoding::k7Bit;
  int level = 0;  // how many messages it is enclosed in
  bool for_reading = false;
  LineRange lines;
  std::string summary;  // what stands for it in a text without views
  // Set for a container format that couldn't be unpacked: the view is left out unless the message has nothing else.
  bool may_be_left_out = false;
  std::string charset;  // of a text
};

struct EncodedFileInfo {
  // Where the data of a piece is shown: in its place, with the whole file, or with an earlier copy of it.
  enum class DataPlace { kHere, kInWholeFile, kInCopy };

  AttachmentDecoder::File file;
  DataPlace data_place = DataPlace::kHere;
  std::string summary;
  int level = 0;
  bool for_reading = false;
  LineRange lines;
  std::vector<LineRange> further_lines;  // of a file that was cut into several sections
};

struct TextPartInfo {
  std::string type, subtype, description, file_name;
  bool is_closed = false;
  int level = 0;
};

// What is known once the text was read.
struct TextPartResult {
  std::shared_ptr<PartData> html;
  std::shared_ptr<PartData> bytes;  // Of any other text, as the sender wrote them; this is what is saved.
  int charset = 0;
  std::string charset_name;
  std::size_t shown = 0, read = 0;  // characters
  LineRange lines;
  std::string summary;
  bool is_unsupported = false;  // its character set is unknown, or not the one that it names
};

class TextPartView {
 public:
  virtual ~TextPartView() = default;
  virtual DisplayText& text() = 0;
  virtual void Finish(const TextPartResult& result) = 0;  // also puts the end mark behind it
  virtual void Remove() = 0;                              // Removes the view from the text and destroys it.
};

struct MultipartInfo {
  std::string subtype, protocol, description, content_id;
};

// Decides which text each child part goes into. The view itself stays in the text only if the user can choose between
// parts.
class MultipartView {
 public:
  explicit MultipartView(DisplayText& text) : text_(text) {}
  virtual ~MultipartView() = default;

  // Returns null for a part that isn't shown.
  virtual DisplayText* AddChild(const std::string& /*type*/, const std::string& /*subtype*/,
                                const std::string& /*description*/, const std::string& /*content_id*/) {
    return &text_;
  }
  // HTML that uses more than a text can show loses against a plain alternative.
  virtual void EndChild(bool /*loses_html*/, std::optional<std::size_t> /*signature*/) {}
  // Where the signature begins in the alternative that is shown.
  virtual std::optional<std::size_t> Finish() { return {}; }

 protected:
  DisplayText& text_;
};

struct HeaderInfo {
  enum Kind { kEnclosed, kSentOn, kHeadersOnly };  // kSentOn: by somebody who added his own header
  Kind kind = kEnclosed;
  bool is_mail = true;
  bool in_digest = false;
  std::string caption, date, sender, subject;
  int level = 0;
  std::string report_type;
  bool is_disposition_report = false;
  bool about_own_message = false;  // a delivery report on a message written here
  std::vector<std::string> lines;
  const MessageHeader* header = nullptr;  // valid only during the call
};

class HeaderView {
 public:
  virtual ~HeaderView() = default;
  virtual void Finish(LineRange lines) = 0;  // of the enclosed message; also puts the end mark behind it
};

struct ForwardedInfo {
  std::shared_ptr<PartData> data;
  bool is_mail = true;
  bool has_eight_bit = false;
  const MessageHeader* header = nullptr;  // valid only during the call; null for a part
};

struct ExternalBodyInfo {
  enum Access { kOther, kFtp, kTftp, kAnonymousFtp, kLocalFile, kMailServer, kUrl };
  Access access = kOther;
  std::string description, content_id;
  Parameters parameters;
  std::vector<std::string> header_lines, body_lines;
  int level = 0;
  bool is_disabled = false;
};

class PgpView {
 public:
  virtual ~PgpView() = default;
  virtual void AddSignature() = 0;  // a view of the signature that its block ended with
  virtual void Finish() = 0;        // puts the end mark behind it
};

class PartFactory {
 public:
  virtual ~PartFactory() = default;

  virtual std::unique_ptr<MultipartView> MakeMultipart(DisplayText& text, const MultipartInfo&) {
    return std::make_unique<MultipartView>(text);
  }
  virtual void AddAttachment(DisplayText&, const AttachmentInfo&) {}
  virtual void AddEncodedFile(DisplayText&, const EncodedFileInfo&) {}
  virtual void AddForwarded(DisplayText&, const ForwardedInfo&) {}
  virtual void AddExternalBody(DisplayText&, const ExternalBodyInfo&) {}
  virtual void AddPgpKey(DisplayText&, const std::shared_ptr<PartData>&) {}
  virtual void AddBodyMissing(DisplayText&) {}
  // A message that was stored as it was shown, in records of this program's own.
  [[nodiscard]] virtual bool ShowStoredDisplay(DisplayText&, ChunkReader&, MimeDocument*) { return false; }

  // The views belong to the text and live until they are taken out of it. Returns null when none is shown.
  virtual TextPartView* AddTextPart(DisplayText&, const TextPartInfo&) { return nullptr; }
  virtual HeaderView* AddHeader(DisplayText&, const HeaderInfo&) { return nullptr; }
  virtual PgpView* AddPgpBlock(DisplayText&, const std::shared_ptr<PgpBlock>&, int /*level*/, bool /*is_signature*/) {
    return nullptr;
  }
};

}  // namespace message
