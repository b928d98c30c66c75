/*
 * Shows several stored messages as the one that they were cut from. All are loaded first; then
 * either fragments with a common partial id are joined into a single text and read as one message,
 * or the sections are read one after the other into the same target. In the second case a trial
 * run without views collects the pieces of files, and the real run puts each completed file where
 * its first piece stood. Both runs find a piece by its first line, counted through all sections
 * that were kept.
 */
#include "message/mime/sectioned_message_reader.h"

#include <algorithm>

#include "core/base/text.h"
#include "message/header/merge_headers.h"
#include "message/header/part_counter.h"
#include "message/mime/piece_sequence.h"
#include "message/mime/plain_display_text.h"

namespace message {
namespace {

using DataPlace = EncodedFileInfo::DataPlace;

constexpr LineRange kNoLines{0, 0};

// Starts at the beginning because the data may have been read before.
Md5Digest::Bytes DigestOf(PartData& data) {
  Md5Digest digest;
  data.Seek(0);
  for (std::string_view bytes; !(bytes = data.NextSegment()).empty();) digest.Update(bytes);
  return digest.Final();
}

}  // namespace

// One section: what it shows, and the files in its text.
class SectionedMessageReader::Body : public MimeMessage {
 public:
  using Found = std::function<bool(EncodedFileInfo&)>;

  // Serves both the trial run and the display. `found` decides about each encoded file and may
  // change what is shown of it; `can_remove` says whether parts get line ranges at all.
  Body(const Section& section, ChunkReader& lines, const MimeTarget& target, bool can_remove, Found found)
      : MimeMessage({.lines = lines, .is_mail = section.item.is_mail}, target),
        first_line_(section.first_line),
        can_remove_(can_remove),
        found_(std::move(found)) {}

  // Without its header, behind what is shown already.
  bool ReadOn(Progress* progress) {
    progress_ = progress;
    PartHeader part;
    // An abort counts as success here, so the caller has to ask is_aborted() afterwards.
    return (ReadHeaderBlock(part) && ReadBody(*text_, part)) || is_aborted();
  }

 private:
  bool AcceptsEncodedFile(EncodedFileInfo& info) override { return found_(info); }
  LineRange StoredLines(LineRange lines) const override {
    const bool is_whole_section = lines.begin == 0;  // Its header describes the other sections as well.
    if (!can_remove_ || is_whole_section) return kNoLines;
    return {first_line_ + lines.begin, first_line_ + lines.end};
  }

  const std::size_t first_line_;
  const bool can_remove_;
  const Found found_;
};

// The message that came in fragments.
class SectionedMessageReader::WholeMessage : public MimeMessage {
 public:
  // Where the body of a fragment begins, in this message and in the stored texts.
  struct Body {
    std::size_t line, stored_line;
  };

  WholeMessage(const StoredMessage& message, const MimeTarget& target, std::vector<Body> bodies)
      : MimeMessage(message, target), bodies_(std::move(bodies)) {}

 private:
  LineRange StoredLines(LineRange lines) const override {
    if (bodies_.empty() || lines.begin >= lines.end) return kNoLines;
    // The last line is mapped rather than the exclusive end, which may already belong to the next
    // fragment. With bodies at 12 (stored 20) and 112 (stored 150), the range 100 to 112 becomes
    // 108 to 120; mapping 112 itself would give 150 and take in the next header.
    return {StoredLine(lines.begin), StoredLine(lines.end - 1) + 1};
  }
  std::size_t StoredLine(std::size_t line) const {
    const auto next = std::ranges::upper_bound(bodies_, line, {}, &Body::line);
    if (next == bodies_.begin()) return 0;  // in the header
    return std::prev(next)->stored_line + line - std::prev(next)->line;
  }

  const std::vector<Body> bodies_;  // empty if the fragments can't be stored as one message
};

// Returns false only for a failure; a cancelled run returns true with is_cancelled_ set. The order
// of the steps matters: HideCopies() needs to know which sections gave a piece,
// FindRepeatedPieces() skips hidden sections, and ShowSections() copies the further lines that
// both joining and the search for repeats have gathered.
bool SectionedMessageReader::Run(Progress* progress) {
  if (!LoadSections(progress)) return false;
  if (is_cancelled_ || sections_.empty()) return true;
  if (!sections_[0].header.partial_id.empty()) return ShowPartialMessage(progress);
  if (ids_.size() > 1 && !JoinPieces()) return false;
  // A set of plain texts without files ends here, with nothing shown.
  if (LeavesTextsOut() && std::ranges::none_of(sections_, &Section::has_file)) return true;
  HideCopies();
  FindRepeatedPieces();
  return ShowSections(progress);
}

bool SectionedMessageReader::LoadSections(Progress* progress) {
  std::size_t first_line = 0;
  for (const std::uint32_t id : ids_) {
    if (progress && progress->IsCancelled()) {
      is_cancelled_ = true;
      return true;
    }
    std::optional<Item> item = load_(id);
    if (!item) return false;
    Section section;
    section.id = id;
    section.item = std::move(*item);
    ChunkReader reader(*section.item.text);
    if (!reader.ReadHeaderLines(section.header_lines)) return false;
    section.header = MessageHeader(!section.item.is_mail);
    section.header.ParseHeaders(section.header_lines);
    if (progress) progress->SetText(section.header.subject);
    // The first section sets the measure for the others. One that doesn't belong to it is dropped
    // before first_line moves on, so the line numbers run through the kept sections only.
    if (!sections_.empty() && !Continues(section.header)) continue;

    const auto counter = ParsePartCounter(section.header.subject);
    // The fields of a fragment go before a counter in the subject. 0 means that the number is
    // unknown.
    section.number = section.header.partial_number ? section.header.partial_number : counter ? counter->number : 0;
    section.total = section.header.partial_total ? section.header.partial_total : counter ? counter->total : 0;
    Md5Digest digest;
    ChunkReader::Result result;
    for (std::string_view line; (result = reader.Next(line)) == ChunkReader::kLine;) {
      digest.Update(line);
      // The line break is part of the digest, so that the same characters divided differently into
      // lines don't pass for a copy.
      digest.Update("\n");
      ++section.body_lines;
    }
    if (result == ChunkReader::kCorrupt) return false;
    section.digest = digest.Final();
    section.first_line = first_line;
    // The 1 is the empty line behind the header: after 10 header and 50 body lines the next
    // section begins at 61.
    first_line += section.header_lines.size() + 1 + section.body_lines;
    sections_.push_back(std::move(section));
  }
  return true;
}

// Needs at least one section in sections_. A common partial id is proof enough; without one, both
// must be texts by the same author that agree in whether they are replies.
bool SectionedMessageReader::Continues(const MessageHeader& header) {
  const MessageHeader& first = sections_[0].header;
  if (header.partial_id != first.partial_id) return false;
  if (!header.partial_id.empty()) return true;
  const auto is_text = [](const MessageHeader& h) {
    // A message that gives no type counts as text.
    return h.content.type.empty() || EqualsNoCase(h.content.type, "text");
  };
  if (!is_text(first) || !is_text(header)) return false;
  if (header.Author() != first.Author() || header.has_reply_prefix != first.has_reply_prefix) return false;
  const ReadPurpose purpose = target_.document ? target_.document->Purpose() : ReadPurpose::kContents;
  // When the text is to be edited or posted again, a wrong section would end up in it, so a
  // reference to an earlier section is required as well.
  return (purpose != ReadPurpose::kEditing && purpose != ReadPurpose::kReposting) || ContinuesThread(header);
}

// The sections that this program posts refer to those before them, so that those of two postings aren't mixed.
bool SectionedMessageReader::ContinuesThread(const MessageHeader& header) const {
  return std::ranges::any_of(sections_, [&](const Section& section) {
    return std::ranges::find(header.references, section.header.PrimaryId()) != header.references.end();
  });
}

// A message that is edited again needs all of its text.
bool SectionedMessageReader::LeavesTextsOut() const {
  const ReadPurpose purpose = target_.document ? target_.document->Purpose() : ReadPurpose::kContents;
  return ids_.size() > 1 && purpose != ReadPurpose::kEditing && purpose != ReadPurpose::kReposting;
}

// Reads each section into a plain text that is thrown away, only to learn which files and how much
// text it holds. The callback returns false for each file and just takes notes. Afterwards the
// pieces of each complete file are copied together.
bool SectionedMessageReader::JoinPieces() {
  std::vector<AttachmentDecoder::File> files;
  std::vector<Piece*> pieces;
  for (Section& section : sections_) {
    ChunkReader reader(*section.item.text);
    PlainDisplayText text;
    Body body(section, reader, {.text = &text}, true, [&](const EncodedFileInfo& info) {
      const AttachmentDecoder::File& file = info.file;
      section.has_file = true;
      if (file.status != AttachmentDecoder::kPiece && file.status != AttachmentDecoder::kLastPiece) return false;
      const LineRange lines{section.first_line + info.lines.begin, section.first_line + info.lines.end};
      // The key is the line where the piece begins, and ShowSections() looks it up by the same
      // sum. Pointers to the entries are kept, so they must not move while pieces_ grows.
      const auto [place, is_new] = pieces_.try_emplace(
          lines.begin,
          Piece{.section = &section, .lines = lines, .identity{file.piece, file.name, DigestOf(*file.data)}});
      if (!is_new) return false;
      // `files` and `pieces` grow together: an index from FindPieceSequences() is valid in both.
      files.push_back(file);
      pieces.push_back(&place->second);
      return false;
    });
    if (!body.ReadOn(nullptr)) return false;
    // Spaces and control characters alone are no text. The unsigned type lets codes above 127
    // count.
    section.has_text = std::ranges::any_of(text.text(), [](unsigned char c) { return c > ' '; });
  }
  for (const std::vector<std::size_t>& sequence : FindPieceSequences(files)) {
    Piece& first = *pieces[sequence[0]];
    first.whole_file = std::make_shared<PartData>();
    for (const std::size_t i : sequence) {
      if (!first.whole_file->CopyFrom(*files[i].data)) return false;
      pieces[i]->section->gave_piece = true;
      // The first piece points to itself too, which lets a later copy of it find the file.
      pieces[i]->first = &first;
      if (i == sequence[0]) continue;
      pieces[i]->data_place = DataPlace::kInWholeFile;
      first.further_lines.push_back(pieces[i]->lines);
    }
  }
  return true;
}

// Of the copies of a section one is shown: one that gave a piece of a file, else the preferred, else the first.
void SectionedMessageReader::HideCopies() {
  const auto rank = [](const Section& section) { return 2 * section.gave_piece + section.item.is_preferred; };
  // Only neighbours with the same number form a group. A section numbered 0 stands alone, since
  // nothing shows that it is a copy.
  for (std::size_t begin = 0, end; begin < sections_.size(); begin = end) {
    std::size_t kept = begin;
    for (end = begin + 1; end < sections_.size(); ++end) {
      if (sections_[begin].number == 0 || sections_[end].number != sections_[begin].number) break;
      if (rank(sections_[end]) > rank(sections_[kept])) kept = end;
    }
    // The preferred section is the one that the user has opened.
    const bool is_left_out = LeavesTextsOut() && sections_[kept].number > 0 && !sections_[kept].has_file &&
                             !sections_[kept].item.is_preferred;
    for (std::size_t i = begin; i < end; ++i) {
      sections_[i].is_hidden = is_left_out || i != kept;
      // A copy counts as read only if its body equals the one shown. In a group that is left out
      // none does, as the user saw nothing of it.
      if (!is_left_out && sections_[i].digest == sections_[kept].digest) read_ids_.push_back(sections_[i].id);
    }
  }
}

// Those that came twice, in sections that are all shown.
void SectionedMessageReader::FindRepeatedPieces() {
  std::map<decltype(Piece::identity), const Piece*> shown;
  for (auto& [line, piece] : pieces_) {
    if (piece.section->is_hidden) continue;
    const auto [copy, is_new] = shown.emplace(piece.identity, &piece);
    // A piece that holds the whole file keeps its place even as a repeat, because the file is
    // shown there.
    if (is_new || piece.whole_file) continue;
    piece.data_place = DataPlace::kInCopy;
    // Null if the earlier copy belongs to no completed file; then there is no file to add the
    // lines to.
    piece.first = copy->second->first;
    if (piece.first) piece.first->further_lines.push_back(piece.lines);
  }
}

// Whether all sections have come, once each and in order, so that one message can take their place without a loss.
bool SectionedMessageReader::CanStoreAsOne() const {
  const MessageHeader& first = sections_[0].header;
  for (std::size_t i = 0; i < sections_.size(); ++i) {
    // Sections numbered 1, 2, 4 fail at the third, and so do 1, 2, 2.
    if (sections_[i].number != int(i) + 1 || sections_[i].is_hidden) return false;
    const ContentFields& content = sections_[i].header.content;
    const bool has_same_form = EqualsNoCase(content.transfer_encoding, first.content.transfer_encoding) &&
                               EqualsNoCase(content.subtype, first.content.subtype) &&
                               content.type_parameters == first.content.type_parameters;
    // Fragments with a partial id are exempt: their type parameters include their own number and
    // so can't be equal.
    if (first.partial_id.empty() && !has_same_form) return false;
  }
  // An article keeps its header, which would go on calling it a fragment.
  return sections_.back().total == int(sections_.size()) && (first.partial_id.empty() || sections_[0].item.is_mail);
}

bool SectionedMessageReader::ShowSections(Progress* progress) {
  const bool can_remove = CanStoreAsOne();
  const bool quotes = target_.document && target_.document->Purpose() == ReadPurpose::kQuoting;
  bool is_first = true;
  for (const Section& section : sections_) {
    if (section.is_hidden) continue;
    ChunkReader reader(*section.item.text);
    // Gives each file its final form. The first piece of a complete file becomes the whole file, a
    // piece of an incomplete one stays as it is, and one whose data is shown elsewhere loses its
    // data.
    Body body(section, reader, target_, can_remove, [&](EncodedFileInfo& info) {
      AttachmentDecoder::File& file = info.file;
      const auto piece = pieces_.find(section.first_line + info.lines.begin);
      if (piece != pieces_.end() && piece->second.whole_file) {
        file.data = piece->second.whole_file;
        file.status = AttachmentDecoder::kWhole;
        info.further_lines = piece->second.further_lines;
        return true;
      }
      // A quotation takes only files and pieces numbered 1 from among those that stand in their
      // own place.
      if (piece == pieces_.end() || piece->second.data_place == DataPlace::kHere) return file.piece == 1 || !quotes;
      file.data = std::make_shared<PartData>();
      // A later piece may come without a name, so it borrows that of the file's first piece.
      if (const Piece* first = piece->second.first; first && file.name.empty())
        file.name = std::get<1>(first->identity);
      info.data_place = piece->second.data_place;
      // Such a reference is worth showing only between lines of text; a section that is nothing
      // but data would leave an empty box.
      return info.for_reading && section.has_text;
    });
    // Only the first section shown brings its header along; it need not be the first in sections_.
    if (!(is_first ? body.Read(progress) : body.ReadOn(progress))) return false;
    is_first = false;
    if (body.is_fragment()) read_ids_.clear();
    if (!body.is_aborted()) continue;
    is_cancelled_ = true;
    return true;
  }
  return true;
}

// Joins the fragments by number under one merged header and reads the result as a single message.
// A gap in the numbers doesn't stop it: what has come is shown.
bool SectionedMessageReader::ShowPartialMessage(Progress* progress) {
  // The stable order keeps copies as they came, so the first of them is used and the others are
  // hidden below.
  std::stable_sort(sections_.begin(), sections_.end(),
                   [](const Section& a, const Section& b) { return a.number < b.number; });
  TextBlocks whole;
  std::vector<std::string> enclosed;
  std::vector<FragmentHeader> fragments;
  // Not 0, which a fragment without a number has and which would hide it as a copy.
  int last = -1;
  for (Section& section : sections_) {
    if (section.number == last) {
      section.is_hidden = true;
      continue;
    }
    last = section.number;
    fragments.push_back({section.header_lines, section.number});
  }
  ChunkReader first(*sections_[0].item.text);
  std::vector<std::string> outer;
  if (!first.ReadHeaderLines(outer)) return false;
  // The header of the enclosed message begins the body of fragment 1. If that one is missing, the
  // body of the first at hand is plain content and nothing may be taken from it.
  if (sections_[0].number <= 1)
    for (std::string_view line; first.Next(line) == ChunkReader::kLine && !line.empty();) enclosed.emplace_back(line);
  const std::array ends{fragments.front(), fragments.back()};
  const std::vector<std::string> merged = MergeFragmentHeaders(outer, enclosed, ends);
  for (const std::string& line : merged) whole.Append(line);
  whole.Append("");
  std::size_t line_number = merged.size() + 1, stored_line = 0;
  std::vector<WholeMessage::Body> bodies;
  for (const Section& section : sections_) {
    const bool is_first = &section == &sections_[0];
    if (!section.is_hidden) {
      ChunkReader reader(*section.item.text);
      std::vector<std::string> header;
      if (!is_first && !reader.ReadHeaderLines(header)) return false;
      // For the first fragment the enclosed header counts too: 10 outer and 5 enclosed lines, each
      // with an empty line behind, put its body at 17.
      const std::size_t in_header = section.header_lines.size() + 1 + (is_first ? enclosed.size() + 1 : 0);
      bodies.push_back({line_number, stored_line + in_header});
      // `first` already stands behind both headers and goes on from there; the others start with a
      // reader of their own.
      for (std::string_view line; (is_first ? first : reader).Next(line) == ChunkReader::kLine; ++line_number)
        whole.Append(line);
    }
    stored_line += section.header_lines.size() + 1 + section.body_lines;
    read_ids_.push_back(section.id);
  }
  // Without bodies, StoredLines() gives no part a range, as the fragments can't be replaced by one
  // message.
  if (!CanStoreAsOne()) bodies.clear();
  ChunkReader reader(whole);
  WholeMessage message({.lines = reader, .is_mail = sections_[0].item.is_mail}, target_, std::move(bodies));
  const bool is_read = message.Read(progress);
  is_cancelled_ = message.is_aborted();
  if (message.is_fragment()) read_ids_.clear();
  return is_read;
}

}  // namespace message
