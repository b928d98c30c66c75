#include "mailapp/windows/writers/signature.h"

#include <algorithm>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "message/posting/signature_file.h"

namespace mailapp {
namespace {

// At the cursor, which then stands behind it.
void InsertMark(TextModel& text) {
  text.set_kind(BlockKind::kSignature);
  text.InsertCode(RecordType::kListEnd);
}

}  // namespace

void ReplaceSignature(TextModel& text, std::span<const std::string> lines) {
  const UndoLog::Group group(UndoLog::Of(text));
  // What was written behind an attachment can count as part of a signature, but has no mark at its beginning.
  const std::optional<TextRecord> mark = text.At(text.SignatureStart());
  const bool had_one = mark && mark->type == RecordType::kListEnd;
  const TextOffset start = had_one ? mark->offset : text.size();
  // An attachment that was put into the signature stays, and so does what follows it.
  const auto kept = std::ranges::find_if(text.objects(), [&](const auto& object) { return object->offset() >= start; });
  text.Erase({start, kept == text.objects().end() ? text.size() : (*kept)->offset()});
  text.Seek(start);
  if (!had_one) {
    text.set_kind(BlockKind::kPlain);
    text.InsertCode(RecordType::kLineEnd);
  }
  InsertMark(text);
  for (const std::string& line : lines) text.InsertLine(line);
  text.set_kind(BlockKind::kPlain);
}

void MarkSignature(TextModel& text, TextOffset start) {
  // An attachment behind the signature is no part of it.
  if (start > text.size() || (!text.objects().empty() && text.objects().back()->offset() >= start)) return;
  text.ChangeKind({start, text.size()}, BlockKind::kSignature);
  text.Seek(start);
  InsertMark(text);
  text.set_kind(BlockKind::kPlain);
}

bool WriteSignatureFile(const DocumentText& text, const std::string& path) {
  using Element = message::WrittenText::Element;
  const message::WrittenText written = text.GetWrittenText();
  const auto mark = std::ranges::find(written.elements, Element::kSignature, &Element::kind);
  return message::SaveSignature(path, {mark, written.elements.end()});
}

}  // namespace mailapp
