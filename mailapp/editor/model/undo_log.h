// Records the changes of one text, takes them back and repeats them.
//
// While a log exists, every edit of its text is recorded by itself, unless the text is read-only. Callers only say
// which edits belong together:
//
//   UndoLog::Group group(&log);
//   text.Delete(3);
//   text.InsertText("new");
//
// Deleted text is kept with its attributes and its inline objects.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class DocumentText;
class TextModel;

class UndoLog {
 public:
  explicit UndoLog(TextModel& text);  // The text must outlive the log, and can have only one.
  ~UndoLog();
  UndoLog(const UndoLog&) = delete;
  UndoLog& operator=(const UndoLog&) = delete;
  static UndoLog* Of(const TextModel& text);  // Null when the text has none.

  // Groups nest; the outermost one is one step. An edit outside any group is a step of its own.
  void BeginGroup();
  void EndGroup();
  class Group {
   public:
    explicit Group(UndoLog* log) : log_(log) {
      if (log_) log_->BeginGroup();
    }
    ~Group() {
      if (log_) log_->EndGroup();
    }
    Group(const Group&) = delete;

   private:
    UndoLog* log_;
  };
  // Call this after a deletion that was made backwards (by Backspace, or of a selection with the caret at its end):
  // undoing it puts the caret behind the text that comes back instead of before it.
  void CaretFollowsDeletion();

  // Records a change that the log can't see. The action takes it back, or with `redo` makes it again; edits that it
  // makes are not recorded. The caret goes to `caret`, if that is given.
  using Action = std::function<void(bool redo)>;
  void AddAction(Action action, std::optional<TextOffset> caret = {});
  // Before the ruler format of the text is changed.
  void SaveRuler(DocumentText& text);
  // A command that an object can take back itself: see InlineObject::UndoChange.
  void AddObjectChange(const InlineObject& object, unsigned command);
  // Edits are not recorded while one of these lives. Only for edits that an action or an object takes back itself,
  // since the older steps rely on their offsets.
  class Pause {
   public:
    explicit Pause(UndoLog* log) : log_(log) {
      if (log_) ++log_->pauses_;
    }
    ~Pause() {
      if (log_) --log_->pauses_;
    }
    Pause(const Pause&) = delete;

   private:
    UndoLog* log_;
  };

  bool CanUndo() const;
  bool CanRedo() const;
  // Each returns where the caret goes; none when it stays.
  std::optional<TextOffset> Undo();
  std::optional<TextOffset> Redo();

  // True while nothing was ever recorded, as far as the log remembers: neither trimming nor undoing makes it true
  // again.
  bool IsEmpty() const;
  void Trim(int percent);  // Drops the oldest steps until that share of the memory is free.
  void Clear();            // Forgets everything: the text is as it was loaded.

 private:
  friend class TextModel;
  struct Entry;
  using Step = std::vector<Entry>;
  using Steps = std::vector<Step>;  // The newest is the last.

  // For the text.
  bool IsRecording() const;
  void AddInsertion(TextOffset offset, std::size_t count);
  TextModel& AddDeletion(TextRange range);  // Returns the model that receives the deleted text.
  void AddRestyling(TextRange range);
  void AddRotation(TextRange range, bool all_kinds);

  void Append(Entry entry);
  std::optional<TextOffset> Replay(Steps& from, Steps& to, bool redo);
  TextOffset Apply(Entry& entry, bool redo);
  static bool TrimSteps(Steps& steps, int percent);

  TextModel& text_;
  Steps undo_, redo_;
  int nesting_ = 0, pauses_ = 0;
  bool in_step_ = false;  // The open group has begun its step.
  bool trimmed_ = false;
};

}  // namespace mailapp
