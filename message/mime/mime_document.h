// The interface through which MimeMessage talks to the window's document.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/header/message_header.h"
#include "message/mime/display_text.h"

namespace message {

enum class ReadPurpose {
  kContents = 0,  // without a window: searching, parsing
  kReading = 1,
  kNew = 2,
  kQuoting = 3,     // text alone, up to the signature
  kForwarding = 4,  // the whole message as one view
  kFromFile = 5,
  kEditing = 6,     // like kReading, but enclosed messages stay whole
  kCancelling = 7,  // the header alone
  kReposting = 8,
  kForwardingUnchanged = 9,
};

class MimeDocument {
 public:
  enum class Answer {
    kAccepted,
    kIncomplete,  // part of a longer message; shown all the same
    kRefused,
  };

  virtual ~MimeDocument() = default;

  virtual ReadPurpose Purpose() const = 0;
  virtual bool IsMimeProcessing() const { return true; }  // false when the user wants to see the raw message
  virtual bool IsNewsReader() const { return false; }
  virtual bool OffersBodyRequest() const { return false; }
  virtual bool HasBody() const { return true; }  // false when only the header is stored
  virtual int GetLineWidth() const { return 72; }

  virtual void SetHeaderLines(const std::vector<std::string>&) {}
  virtual Answer FillHeaderSummary(const MessageHeader&) { return Answer::kAccepted; }
  virtual DisplayText::Kind StyleForLine(std::string_view /*line*/, bool /*in_signature*/) {
    return DisplayText::kPlain;
  }
  virtual void SetBusy(bool) {}

  // These are called after the message has been read.
  virtual void TakeBuildLists(const Mailboxes& /*people of enclosed messages*/) {}
  virtual void UseWideLines() {}
  virtual void SetSignature(std::optional<std::size_t> /*position*/) {}
};

}  // namespace message
