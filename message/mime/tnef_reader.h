// Reads the transport format (TNEF) in which some office mail systems send attachments, receipts and reports:
//
//   u32  signature 0x223E9F78
//   u16  key
//   then attributes:
//     u8   level: 1 of the message, 2 of an attachment
//     u32  tag in the low half, type in the high one
//     u32  length of the data
//     the data
//     u16  sum of its bytes
//
// If the data is cut off or damaged, the attributes before that point are still used.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "message/body/part_data.h"

namespace message {

struct TnefAttachment {
  std::string title;
  std::shared_ptr<PartData> data;
  bool is_file = false;  // Otherwise it is an embedded object that only its own program can open.
};

// Labels and values, under a heading.
struct TnefDetails {
  std::string heading;
  std::vector<std::pair<std::string, std::string>> values;
};

class TnefReader {
 public:
  explicit TnefReader(PartData& data);

  bool has_attachments() const { return has_attachments_; }
  bool is_read_receipt() const { return is_read_receipt_; }
  bool is_unread_notice() const { return is_unread_notice_; }

  // Items are in the order of the message. The details of a receipt form one item.
  struct Item {
    std::optional<TnefAttachment> attachment;
    std::vector<TnefDetails> details;
  };
  std::vector<Item> Items() const;

 private:
  struct Attribute {
    std::uint8_t level = 0;
    std::uint32_t id = 0;
    std::string bytes;
    std::shared_ptr<PartData> data;  // of an attachment
  };

  bool ReadAttribute(PartData& data);
  void RecogniseClass(std::string_view message_class);

  std::vector<Attribute> attributes_;
  bool has_attachments_ = false;
  bool is_read_receipt_ = false;
  bool is_unread_notice_ = false;
};

}  // namespace message
