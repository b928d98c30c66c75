// The text of a reader, a writer or a part of a message: characters, codes and inline objects, with their attributes.
// It knows nothing of windows, and nothing of where a window breaks its lines.
//
//   TextModel text;
//   text.InsertLine("Dear Ann,");
//   text.Seek(5);
//   text.Delete(3);
//   for (const TextRecord& record : text.Records()) ...
//
// Insertions and deletions happen at the cursor; an insertion leaves the cursor behind what it inserted. Reading never
// moves the cursor. Offsets and ranges past the end are cut to the text.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/block_store.h"
#include "mailapp/editor/model/inline_object.h"
#include "mailapp/editor/model/text_observer.h"
#include "message/mime/display_text.h"

namespace message {
class PartData;
}

namespace mailapp {

class TextModel;

// Walks the records of a range. The text must not change meanwhile.
class TextPos {
 public:
  TextPos(const TextModel& text, TextRange range);

  bool AtEnd() const { return record_.offset >= end_; }
  void NextRecord();
  const TextRecord& operator*() const { return record_; }
  const TextRecord* operator->() const { return &record_; }

  // For range-based loops.
  TextPos begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  void operator++() { NextRecord(); }
  bool operator==(std::default_sentinel_t) const { return AtEnd(); }

 private:
  const TextModel* text_;
  TextOffset end_;
  TextRecord record_;
};

struct TextSettings {
  bool writer_text = false;  // It is being written, and so has its spelling checked.
  bool read_only = false;    // The editor refuses edits, and nothing is recorded for undo.
  bool link_addresses = false;
  bool page_breaks_as_objects = false;
  bool is_clipboard = false;
  bool is_mime = false;  // It came as MIME, or will be sent so.
};

// A model is also the message::DisplayText that a message is read into; TextModel::Of gives the model back.
class TextModel : public message::DisplayText {
 public:
  // Takes over the kind and the settings of the other model, if there is one.
  explicit TextModel(const TextModel* settings_from = nullptr);
  ~TextModel() override;
  TextModel(const TextModel&) = delete;
  TextModel& operator=(const TextModel&) = delete;
  static TextModel& Of(message::DisplayText& text) { return dynamic_cast<TextModel&>(text); }

  TextSettings& settings() { return settings_; }
  const TextSettings& settings() const { return settings_; }
  void AddObserver(TextObserver& observer);
  void RemoveObserver(TextObserver& observer);

  // Reading.
  std::size_t size() const { return store_.size(); }
  bool empty() const { return size() == 0; }
  bool HasContent(TextRange range = kWholeText) const;  // Anything but blanks and line ends.
  TextPos Records(TextRange range = kWholeText) const { return {*this, range}; }
  // The one character or code at the offset, or before it; none outside the text.
  std::optional<TextRecord> At(TextOffset offset) const;
  std::optional<TextRecord> Before(TextOffset offset) const { return offset ? At(offset - 1) : std::nullopt; }
  // The range with one character for each of its characters, as the spelling check wants it: rotated letters turned
  // back, a space for '*', '_' and a quotation mark record, a carriage return for line ends and objects.
  std::string GetString(TextRange range) const;
  // The range as a user would read it, with '\n' for line ends, and objects as their own text.
  std::string ExportText(TextRange range = kWholeText) const;
  // Where the signature at the end of the text begins; size() without one.
  TextOffset SignatureStart() const;

  // The cursor.
  TextOffset cursor() const { return cursor_; }
  void Seek(TextOffset offset);
  // Reads the record at the cursor and steps over it.
  std::optional<TextRecord> ReadRecord();

  // What is inserted gets this kind. It takes its language from the text before it, or at the start from the text
  // after.
  BlockKind kind() const { return kind_; }
  void set_kind(BlockKind kind) { kind_ = kind; }
  // The attributes that an insertion at the cursor gets.
  TextAttributes InsertionAttributes() const;

  // Inserting. InsertText takes the characters as they are, but for dash escaping, and returns how many went in.
  std::size_t InsertText(std::string_view characters);
  void InsertCode(RecordType type, char literal = 0);
  InlineObject& InsertObject(std::unique_ptr<InlineObject> object, RecordType type = RecordType::kLineObject);
  // With exactly these attributes. For a code, `characters` is empty, or holds the literal.
  void InsertRecord(RecordType type, std::string_view characters, const TextAttributes& attributes);
  // Turns CR LF, tabs, form feeds and other control characters into codes, and addresses into links if the settings ask
  // for it. Returns how many characters can't be shown.
  std::size_t InsertConverted(std::string_view characters, int charset = message::CharsetConverter::kUnlabelled);
  std::size_t InsertLine(std::string_view line);  // Converted, with a line end. Returns how many went in.
  // Converted, in the language "(No proofing)"; the text after it keeps its own.
  void InsertUnchecked(std::string_view characters);
  // Lines at the offset, closed by a list end (in a writer's text by a line end). Returns how many characters went in.
  std::size_t InsertLines(std::span<const std::string> lines, TextOffset offset, bool as_header);
  // As an attachment. Returns false, after telling the user, when it is empty or can't be read.
  bool InsertFileObject(const std::string& path);
  // While any level is pushed, text that begins a line with '-' gets "- " before it for each level.
  void PushDashEscape() { ++dash_levels_; }
  void PopDashEscape();

  // Deleting. Returns how many characters were deleted or stepped over; the cursor ends behind the list ends that stay.
  struct DeleteOptions {
    bool skip_list_ends;         // They stay, as the user's own deletions leave them.
    bool stop_at_foreign_kinds;  // Stops before quoted text and header lines.
  };
  std::size_t Delete(std::size_t count, DeleteOptions options = {});
  void Erase(TextRange range);  // All of it. The cursor keeps its place in the remaining text.
  // Removes the header lines that InsertLines wrote at the offset, and returns how many characters they had.
  std::size_t DeleteFrom(TextOffset offset);

  // Copying. Each inserts at this model's cursor and returns how many characters went in. The source is another model.
  // An object is cloned; one that refuses exports its text.
  std::size_t CopyFrom(const TextModel& source, TextRange range = kWholeText, bool keep_identity = true);
  // The objects themselves move, and stay alive.
  std::size_t MoveFrom(TextModel& source, TextRange range = kWholeText);
  // The kind that text of this model has when it is copied out.
  virtual BlockKind MapKind(BlockKind kind) const { return kind; }

  // Objects, in the order of the text.
  std::span<const std::unique_ptr<InlineObject>> objects() const { return objects_; }
  InlineObject* ObjectAtOffset(TextOffset offset) const;
  // Attaches the objects, and from now on every object that enters the text; those that leave it are detached.
  void AttachObjects(EView& view);
  void DetachObjects();
  EView* view() const { return view_; }
  // Asks the layout to measure and draw the object anew.
  void Invalidate(const InlineObject& object);
  void CheckObjectsInBand(int top, int bottom, int painted_top, int painted_bottom);
  // The first warning that an object has about being posted.
  std::optional<std::string> AskObjects() const { return AskObjects(settings_.is_mime); }
  std::optional<std::string> AskObjects(bool with_mime) const;
  bool OfferUrl(std::string_view reference, bool by_content_id, bool activate);
  // Turn form feed objects into page breaks: the one at the offset (kTextEnd: the first one), or all between two.
  bool PageObjectToRecord(TextOffset offset);
  void PageObjectsToRecords(TextOffset begin, TextOffset end = kTextEnd);
  // Where a reader's text ends for now: behind its first form feed object, which hides the rest, or else at size().
  TextOffset LimitedTotal() const;

  // Attributes.
  LanguageId LanguageAt(TextOffset offset) const;  // That of an insertion there.
  void ApplyLanguageRange(TextRange range, LanguageId language);
  bool language_written() const { return language_written_; }  // The user has given some text a language.
  void ChangeKind(TextRange range, BlockKind kind);
  void RemoveFormats(TextRange range = kWholeText);  // A writer's text is plain once it is laid out.
  bool has_formats() const { return has_formats_; }
  // Rotates the letters by 13; those of header lines only if asked.
  void Rot13(TextRange range, bool all_kinds = false);
  // Spelling marks are never recorded for undo. Returns whether any mark changed.
  bool SetSpellMark(TextRange range, SpellMark mark);
  // The word with that mark which the offset is in, or touches.
  std::optional<TextRange> FindMarkedRange(TextOffset offset, SpellMark mark) const;

  // message::DisplayText.
  std::size_t Position() const override { return cursor_; }
  void DropFrom(std::size_t position) override;
  void SetKind(Kind kind) override { kind_ = BlockKind(kind); }
  std::size_t AddText(std::string_view characters, int charset, message::CharsetConverter& converter) override;
  void AddRun(const message::HtmlRun& run) override;
  void AddHeaderLines(std::span<const std::string> lines, bool with_end_mark) override;
  bool TakesViews() const override { return kind_ != BlockKind::kQuotedInReply; }
  void BeginFilling(const Filling& filling) override;
  void SetMime(bool is_mime) override { settings_.is_mime = is_mime; }

 private:
  friend class TextPos;
  friend class UndoLog;

  struct Style {
    RecordType type;
    TextAttributes attributes;
  };
  using StyleKey = std::pair<std::uint64_t, std::uint64_t>;
  using Objects = std::vector<std::unique_ptr<InlineObject>>;

  TextRange Clamp(TextRange range) const;
  TextRecord RecordAt(TextOffset offset, std::size_t most) const;
  BlockStore::Style StyleNumber(RecordType type, const TextAttributes& attributes);
  std::size_t FirstObjectFrom(TextOffset offset) const;

  // Insertions, deletions and changes of attributes go through these.
  void Put(RecordType type, std::string_view characters, const TextAttributes& attributes,
           std::unique_ptr<InlineObject> object = nullptr);
  void Take(TextRange range, TextModel* receiver);
  // Sets the objects behind the cursor aside, so that a long insertion moves them once and not for each of its records.
  class Insertion {
   public:
    explicit Insertion(TextModel& text);
    ~Insertion();

   private:
    TextModel& text_;
    TextOffset start_;
    Objects behind_;
  };
  bool Restyle(TextRange range, TextChange::What what, const std::function<void(TextAttributes&)>& change);
  void Notify(const TextChange& change);

  void InsertLink(const message::HtmlRun& run, const TextAttributes& attributes);
  void InsertLinked(std::string_view characters, const TextAttributes& attributes);
  std::size_t InsertEscaped(std::string_view characters, const TextAttributes& attributes);
  std::size_t InsertConverted(std::string_view characters, int charset, message::CharsetConverter& converter,
                              const TextAttributes& attributes);
  void InsertControl(char character, const TextAttributes& attributes);

  BlockStore store_;
  std::vector<Style> styles_;
  std::map<StyleKey, BlockStore::Style> style_numbers_;
  Objects objects_;
  std::vector<TextObserver*> observers_;
  UndoLog* undo_log_ = nullptr;
  EView* view_ = nullptr;
  TextSettings settings_;
  TextOffset cursor_ = 0;
  BlockKind kind_ = BlockKind::kPlain;
  std::optional<LanguageId> resumed_language_;  // For the next insertion, unless the cursor moves first.
  int dash_levels_ = 0;
  bool language_written_ = false;
  bool has_formats_ = false;
};

// A model whose text takes one kind wherever it is copied or moved to.
class FixedKindModel : public TextModel {
 public:
  explicit FixedKindModel(BlockKind kind) : fixed_kind_(kind) {}
  BlockKind MapKind(BlockKind) const override { return fixed_kind_; }

 private:
  BlockKind fixed_kind_;
};

char Rot13(char character);
std::string Rot13(std::string_view characters);

}  // namespace mailapp
