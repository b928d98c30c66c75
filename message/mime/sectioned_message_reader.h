// Reads several stored messages, chosen by the user, as the one that was sent or posted in sections.
//
// Each section's text follows the one before it; what came twice is shown once. A file that was cut into the sections
// becomes one attachment, where its first piece stands. In place of the other pieces, a note tells what the text around
// them is about. Sections without a file are left out: they are texts that can be read one by one. The sections of a
// MIME message (message/partial) are put together before anything is read.
//
// The lines of attachments are counted through the stored texts of all sections, one behind the other, each with its
// header. They are given only where the sections can be stored again as one message.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

#include "core/base/md5.h"
#include "message/mime/mime_message.h"

namespace message {

class SectionedMessageReader {
 public:
  struct Item {
    std::unique_ptr<ChunkList> text;
    bool is_mail = true;
    bool is_preferred = false;  // among copies of a section
  };
  using Load = std::function<std::optional<Item>(std::uint32_t id)>;

  SectionedMessageReader(Load load, std::vector<std::uint32_t> ids, const MimeTarget& target)
      : load_(std::move(load)), ids_(std::move(ids)), target_(target) {}

  // Returns false if a message could not be read.
  [[nodiscard]] bool Run(Progress* progress = nullptr);
  bool is_cancelled() const { return is_cancelled_; }
  // The ids of the sections that were shown; none if no section had a file. Unrelated messages, and duplicates with a
  // different text, still count as unread.
  const std::vector<std::uint32_t>& read_ids() const { return read_ids_; }

 private:
  struct Section {
    std::uint32_t id = 0;
    Item item;
    std::vector<std::string> header_lines;
    MessageHeader header;
    int number = 0, total = 0;  // 0 for none
    std::size_t first_line = 0, body_lines = 0;
    Md5Digest::Bytes digest{};
    bool has_text = false;  // besides its files
    bool has_file = false;
    bool gave_piece = false;  // to a whole file
    bool is_hidden = false;
  };
  class Body;
  class WholeMessage;
  // Of a file that was cut into the sections.
  struct Piece {
    Section* section = nullptr;
    LineRange lines;
    std::tuple<int, std::string, Md5Digest::Bytes> identity;  // its number, the file's name, and its data
    EncodedFileInfo::DataPlace data_place = EncodedFileInfo::DataPlace::kHere;
    Piece* first = nullptr;  // of the file, if that is complete
    // Only the first piece has these.
    std::shared_ptr<PartData> whole_file;
    std::vector<LineRange> further_lines;
  };

  bool LoadSections(Progress* progress);
  bool Continues(const MessageHeader& header);
  bool ContinuesThread(const MessageHeader& header) const;
  bool LeavesTextsOut() const;
  bool JoinPieces();
  void HideCopies();
  void FindRepeatedPieces();
  bool CanStoreAsOne() const;
  bool ShowSections(Progress* progress);
  bool ShowPartialMessage(Progress* progress);

  const Load load_;
  const std::vector<std::uint32_t> ids_;
  const MimeTarget target_;
  std::vector<Section> sections_;
  std::vector<std::uint32_t> read_ids_;
  bool is_cancelled_ = false;

  std::map<std::size_t, Piece> pieces_;  // by their first lines
};

}  // namespace message
