// What the parts of a shown message ask of the document that shows them. The documents of readers and writers derive
// from this; a part finds its host through its view. By default nothing is done and nothing is known.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "items/transfer/rewritten_text.h"
#include "mailapp/display/links/mailto.h"
#include "message/header/message_header.h"
#include "message/mime/part_factory.h"

namespace mailapp {

class PartListBuilder;

// A message within the stored one that the document shows.
struct EnclosedMessage {
  message::LineRange lines;  // as items::StoredItem::ReadOptions takes them
  bool is_mail = true;
};

// Where a link was found, for the page of stored links. Texts that aren't known stay empty.
struct LinkOrigin {
  std::string subject, date, sender, newsgroup;  // as the window's bars show them
  std::string reply_to;                          // likewise; empty when answers go to the sender
  std::vector<std::string> header_lines;
};

class PartHost {
 public:
  enum class Then { kStayOpen, kClose };  // the reader's window, once the action has succeeded

  virtual ~PartHost() = default;

  // A message that was stored as its writer showed it has been rebuilt in the text. False makes the reading fail.
  [[nodiscard]] virtual bool LoadComposeState(const PartListBuilder&) { return true; }

  // The folder in which parts are saved.
  virtual std::string GetExportPath() const { return {}; }
  virtual void SetExportPath(const std::string& /*folder*/) {}

  // ---- Enclosed messages

  virtual void ForwardEnclosed(const EnclosedMessage&, Then) {}
  // `people` are those whom the enclosed message names as its sender and recipients. For an article the user chooses
  // between a reply and a follow-up.
  virtual void ReplyToEnclosed(const EnclosedMessage&, const message::Mailboxes& /*people*/, Then) {}
  virtual void SaveEnclosed(const EnclosedMessage&) {}
  virtual void RepostEnclosed(const std::string& /*message_id*/, const EnclosedMessage&, Then) {}
  virtual void FindOriginal(const std::string& /*message_id*/, Then) {}
  // Of a writer: what stands above a quotation of that message, such as "In message <1@a>, Ann writes". No line ends.
  virtual std::vector<std::string> AttributionLines(const message::MessageHeader&) { return {}; }

  // ---- Attachments that are to be taken out of the stored message. The first line is a removal's key.

  [[nodiscard]] virtual bool AddAttachmentRemoval(const items::RemovedPart&) { return false; }
  virtual void CancelAttachmentRemoval(std::size_t /*first_line*/) {}
  // Removes all of them at once and shows the message anew. It is called while a part runs its command, and the part
  // touches nothing after a success, so the text may be replaced meanwhile. After a failure none is pending any more.
  [[nodiscard]] virtual bool RemoveAttachmentsNow() { return false; }

  // ---- An article of which only the header is here

  struct Requestable {
    bool article = true, thread = true;
  };
  virtual Requestable GetRequestable() const { return {}; }  // What isn't requested yet.

  // ---- Links

  virtual LinkOrigin GetLinkOrigin() const { return {}; }
  // Opens a mail writer that belongs to the same box as this document.
  virtual void OpenNewMail(const NewMail&) {}
  // The same for a request to a mail server: it has no signature.
  virtual void OpenServerMessage(const NewMail&) {}
  enum class GroupResult {
    kOpened,
    kNoStand,  // there is no news stand that could take the group
    kFailed,   // the user was told why
  };
  virtual GroupResult OpenGroup(const std::string& /*name*/) { return GroupResult::kNoStand; }
};

}  // namespace mailapp
