// Makes the inline objects that the editor itself puts into a text, and finds the links and attachments in one.
//
// The editor doesn't know the classes of these objects: the program sets its factory at start-up. This base class makes
// nothing, so that addresses stay text and form feeds stay page breaks.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "mailapp/editor/model/inline_object.h"
#include "message/html/html_reader.h"

namespace mailapp {

// Stored messages that were dragged or copied from a list, as text with CR LF.
struct CopiedItems {
  std::string text;
  std::size_t mailing_list_count = 0, other_count = 0;
};

class ObjectFactory {
 public:
  virtual ~ObjectFactory() = default;

  // The first address in the characters: the link that stands for `length` characters from `start`.
  struct FoundLink {
    std::size_t start = 0, length = 0;
    std::unique_ptr<InlineObject> link;
  };
  virtual std::optional<FoundLink> FindLink(TextModel&, std::string_view /*characters*/) { return {}; }
  virtual std::unique_ptr<InlineObject> MakeLink(TextModel&, std::string_view /*text*/,
                                                 const message::SharedLink& /*target*/) {
    return nullptr;
  }
  virtual std::unique_ptr<InlineObject> MakePageBreak(TextModel&) { return nullptr; }

  struct File {
    std::unique_ptr<InlineObject> object;  // Null when the file is empty, or after telling why it can't be read.
    bool is_empty = false;
  };
  virtual File MakeFile(TextModel&, const std::string& /*path*/) { return {}; }
  // One message for a text that isn't sent as MIME becomes an enclosed message; anything else an attachment.
  virtual std::unique_ptr<InlineObject> MakeItems(TextModel&, const CopiedItems&, bool /*sends_mime*/) {
    return nullptr;
  }

  // Offers the addresses in the range for the list of requests.
  virtual void RequestUrls(EView&, TextModel&, TextRange) {}
  // Brings the first attachment after the offset into view; false when there is none.
  virtual bool GoToNextAttachment(EView&, TextModel&, TextOffset) { return false; }
};

ObjectFactory& GetObjectFactory();
// Returns the former one; null puts the base class back.
ObjectFactory* SetObjectFactory(ObjectFactory* factory);

}  // namespace mailapp
