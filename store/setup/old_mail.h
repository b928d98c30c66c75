// What a mail base still says that may be damaged: its mail boxes, tags and rules, and where each message was.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "store/mail/mail_base.h"
#include "store/setup/damaged_file.h"

namespace store {

class OldMail {
 public:
  explicit OldMail(const RecordCipher& cipher, RecordEngine& engine) : base_(cipher, engine) {}

  void Read(const std::string& path, PairedSpool& spool);  // The file may be missing.
  void Close();

  bool is_known() const { return !boxes_.empty(); }
  MailBase& base() { return base_; }

  const std::map<std::uint32_t, MailBox>& boxes() const { return boxes_; }
  bool knows_all_boxes() const { return knows_all_boxes_; }  // What isn't there was deleted.
  const std::map<std::uint32_t, Tag>& tags() const { return tags_; }

  struct Rules {
    std::uint16_t seat = 0;
    std::vector<RuleText> texts;
  };
  const std::map<std::uint32_t, Rules>& rules() const { return rules_; }  // by RuleSink::Owner or mail box

  std::optional<MailBase::LastNumbers> last_numbers() const { return last_numbers_; }
  MailBase::LastNumbers FindHighestNumbers() const;  // among what is left, if the last ones are unknown

  // Returns the item that belongs to the stored copy, as it was last. kNone means that it was deleted.
  Found FindItem(std::string& stored_copy, std::string& item);
  // Whether the out tray's list names the copy, whose own item may be damaged.
  Found FindWaiting(const ItemRecord& copy);
  // Items of the same message that were made after its last copy was stored: when one of several users deletes their
  // mail, they get an item of their own.
  std::vector<std::string> FindLaterItems(const std::string& last_copy);
  // The number of items that the message had, also of those that can't be read. Nothing if it is unknown.
  std::optional<std::size_t> CountItems(std::uint32_t message);
  TextPair ReadAddress(std::uint32_t id);  // Nothing if it is unknown.

 private:
  void ReadBoxesAndTags(DamagedFile& file);
  void ReadRules(DamagedFile& file);

  MailBase base_;
  std::map<std::uint32_t, MailBox> boxes_;
  std::map<std::uint32_t, Tag> tags_;
  std::map<std::uint32_t, Rules> rules_;
  bool knows_all_boxes_ = false;
  std::optional<MailBase::LastNumbers> last_numbers_;
  DamagedFile::Records items_, addresses_;
};

}  // namespace store
