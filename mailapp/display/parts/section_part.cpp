/*
 * Moves a section's text between the message body and the part that opens it. Expand takes the
 * text from hidden_, or from Fill when there is none yet, and puts it behind the part; Collapse
 * moves it back. Where the section ends isn't stored: it is searched for among the objects behind
 * the part by their id, so an expanded part and its end must keep the same one. The undo log gets
 * the command alone and is paused while text moves, since UndoChange repeats the move itself.
 */
#include "mailapp/display/parts/section_part.h"

#include <algorithm>
#include <ranges>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/strings.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/view/eview.h"

namespace mailapp {
namespace {

constexpr int kRightMargin = 25;
constexpr std::size_t kRows = 2;  // of text; a third and a fourth line stand at their right ends

}  // namespace

SectionPart::SectionPart(ObjectType type, int level) : FramedPart(type), level_(level) {}
SectionPart::~SectionPart() = default;

std::string SectionPart::GetEndCaption() const {
  const Label label = GetLabel();
  return core::FormatRes(text::kEndOfSection, label.caption.empty() ? label.lines.front() : label.caption);
}

void SectionPart::InsertEnd() const { InsertPart(*model(), std::make_unique<SectionEnd>(id())); }

const InlineObject* SectionPart::NextOfSameId() const {
  // The text of a collapsed section isn't in the body, so the next object of this id there ends no
  // text of this part. It may be the next entry of a digest.
  if (!is_expanded_) return nullptr;
  for (const auto& object : ObjectsAfter())
    if (object->id() == id()) return object.get();
  return nullptr;
}

const InlineObject* SectionPart::FindEnd() const {
  const InlineObject* const next = NextOfSameId();
  return next && next->type() == ObjectType::kSectionEnd ? next : nullptr;
}

// The part itself takes one position. Expanded at 10 with its end at 25, the section is {11, 25}
// and WholeRange is {10, 26}; collapsed, they are {11, 11} and {10, 11}. Without another object of
// the id, the section reaches to the end of the body.
TextRange SectionPart::SectionRange() const {
  const TextOffset start = offset() + 1;
  if (!is_expanded_) return {start, start};
  const InlineObject* const next = NextOfSameId();
  return {start, next ? next->offset() : model()->size()};
}

TextRange SectionPart::WholeRange() const { return {offset(), SectionRange().end + (FindEnd() ? 1 : 0)}; }

TextModel& SectionPart::MakeHiddenText(const TextModel& outer) { return *(hidden_ = MakeInnerModel(outer)); }

bool SectionPart::Expand() {
  if (is_expanded_) return true;
  const core::BusyCursor busy;
  TextModel& body = *model();
  if (!hidden_ && !Fill(MakeHiddenText(body))) {
    // The model goes away again, or the next Expand would take it for the section's text and not
    // call Fill.
    hidden_.reset();
    return false;
  }
  RecordUndo(part_command::kShow);
  const UndoLog::Pause pause(UndoLog::Of(body));
  is_expanded_ = true;
  body.Seek(offset() + 1);
  body.MoveFrom(*hidden_);
  hidden_.reset();
  if (needs_end_) InsertEnd();
  RequestRelayout();
  return true;
}

void SectionPart::Collapse() {
  if (!is_expanded_) return;
  const core::BusyCursor busy;
  TextModel& body = *model();
  RecordUndo(part_command::kHide);
  const UndoLog::Pause pause(UndoLog::Of(body));
  const TextRange range = SectionRange();
  // Looked up while is_expanded_ is still true, since FindEnd gives null afterwards. The next
  // Expand goes by the answer.
  needs_end_ = FindEnd() != nullptr;
  // The end lies behind the range, so the range stays right when it is erased.
  if (needs_end_) body.Erase({range.end, range.end + 1});
  MakeHiddenText(body).MoveFrom(body, range);
  is_expanded_ = false;
  RequestRelayout();
}

bool SectionPart::RunCommand(unsigned command, const PartContext&) {
  if (command == part_command::kShow) return Expand();
  if (command == part_command::kHide) Collapse();
  return command == part_command::kHide;
}

void SectionPart::RecordUndo(unsigned command) const {
  if (UndoLog* log = UndoLog::Of(*model())) log->AddObjectChange(*this, command);
}

// Redoing Show and undoing Hide both expand; the other two cases collapse. Expand and Collapse
// record a step before they pause the log themselves, so the pause here must cover the whole call.
void SectionPart::UndoChange(unsigned command, bool redo) {
  const UndoLog::Pause pause(UndoLog::Of(*model()));
  if ((command == part_command::kShow) == redo)
    Expand();
  else
    Collapse();
}

void SectionPart::RequestRelayout() const {
  PartView::RequestRelayout();
  if (const InlineObject* end = FindEnd()) model()->Invalidate(*end);
}

void SectionPart::OnViewResized(int, int) {
  // The third and fourth lines are placed by the window's right edge; without them, its width
  // doesn't matter.
  if (metrics().line_widths.size() > kRows) PartView::RequestRelayout();
}

bool SectionPart::ShowsHeaderLines() const {
  const TextRange range = SectionRange();
  return !range.empty() && model()->At(range.begin)->kind() == BlockKind::kHeaderLines;
}

void SectionPart::ToggleHeaderLines() {
  if (!is_expanded_) return;
  if (ShowsHeaderLines())
    model()->DeleteFrom(offset() + 1);
  else
    model()->InsertLines(GetHeaderLines(), offset() + 1, true);
}

// The header goes in front unless the text already begins with it, or it would come twice. For an
// expanded section, hidden is null and the records in the body decide.
void SectionPart::ExportMessage(TextModel& target, const TextModel* hidden) const {
  const bool has_header =
      hidden ? !hidden->empty() && hidden->At(0)->kind() == BlockKind::kHeaderLines : ShowsHeaderLines();
  if (!has_header) {
    for (const std::string& line : GetHeaderLines()) target.InsertLine(line);
    target.InsertLine({});
  }
  if (hidden) target.CopyFrom(*hidden, kWholeText, false);
}

bool SectionPart::IsInsideOtherSection() const {
  return model() && InsideObjectRange(*model(), WholeRange(), this).has_value();
}

void SectionPart::CopySection(const SectionPart& source, const TextModel& target, bool keep_identity) {
  // The end of an expanded section is copied with its id.
  TakeIdentity(source, target, keep_identity || source.is_expanded_);
  is_expanded_ = source.is_expanded_;
  needs_end_ = source.needs_end_;
}

void SectionPart::CopyHiddenText(const SectionPart& source) {
  if (source.hidden_) MakeHiddenText(*source.hidden_).CopyFrom(*source.hidden_);
}

// Leaves the part as it is: text that Fill makes goes into the copy and not into hidden_.
std::unique_ptr<TextModel> SectionPart::CopyOfText() const {
  std::unique_ptr<TextModel> copy = MakeInnerModel(*model());
  if (is_expanded_)
    copy->CopyFrom(*model(), SectionRange());
  else if (hidden_)
    copy->CopyFrom(*hidden_);
  else if (!Fill(*copy))
    return nullptr;
  // Header lines would be taken for those of the window.
  if (!copy->empty() && copy->At(0)->kind() == BlockKind::kHeaderLines) {
    TextOffset end = 0;
    for (auto record = copy->Records(); !record.AtEnd() && record->kind() == BlockKind::kHeaderLines; ++record)
      end = record->end();
    copy->ChangeKind({0, end}, BlockKind::kQuoted);
  }
  return copy;
}

void SectionPart::ReplaceBy(std::unique_ptr<InlineObject> other) {
  TextModel text(model());
  InsertPart(text, std::move(other));
  ReplaceBy(text);
}

void SectionPart::ReplaceBy(TextModel& text) {
  // The body and the range are kept in locals, since no member may be used once the erasure has
  // deleted this part.
  TextModel& body = *model();
  const UndoLog::Group group(UndoLog::Of(body));
  const TextRange range = WholeRange();
  body.Erase(range);  // which may delete this part
  body.Seek(range.begin);
  body.MoveFrom(text);
}

int SectionPart::RightEdge() const {
  return view() ? view()->GetClientSize().cx - view()->GetLeftMargin() - kRightMargin : 0;
}

// The buttons on top, and the lines below them.
LinePart::Places SectionPart::Layout(const Metrics& metrics) const {
  const std::vector<int>& widths = metrics.line_widths;
  const auto has_line = [&](std::size_t index) { return index < widths.size() && widths[index] > 0; };
  const int rows = has_line(1) || has_line(3) ? 2 : 1;
  const int contents = metrics.buttons.cy + rows * metrics.text_height + 2;
  const int height = std::max(metrics.icon.cy, contents);
  const int left = metrics.margin + metrics.icon.cx + metrics.gap, top = (height - contents) / 2;
  const int right = RightEdge();

  Places places{.icon = {metrics.margin, (height - metrics.icon.cy) / 2},
                .buttons = {left, top},
                .size = {left + metrics.buttons.cx, height + BandHeight()}};
  for (std::size_t i = 0; i < std::min(widths.size(), 2 * kRows); ++i) {
    const int first_free = i < kRows ? left : left + widths[i - kRows] + 2 * metrics.char_width;
    const int x = i < kRows ? left : std::max(first_free, right - widths[i]);
    places.lines.push_back({x, top + metrics.buttons.cy + 2 + int(i % kRows) * metrics.text_height});
    places.size.cx = std::max(places.size.cx, first_free + widths[i]);
  }
  return places;
}

SectionEnd::SectionEnd(std::uint32_t id) : FramedPart(ObjectType::kSectionEnd) { set_id(id); }

const SectionPart* SectionEnd::FindOpening() const {
  const auto before = ObjectsBefore();
  // Searched backwards, so that the nearest opening wins where several entries of a digest share
  // the id. Other objects of that id, such as another end, are passed over.
  for (auto object = before.rbegin(); object != before.rend(); ++object) {
    if ((*object)->id() != id()) continue;
    if (const auto* opening = dynamic_cast<const SectionPart*>(object->get())) return opening;
  }
  return nullptr;
}

LinePart::Label SectionEnd::GetLabel() const {
  const SectionPart* const opening = FindOpening();
  return opening ? Label{opening->GetEndIcon(), {opening->GetEndCaption()}} : Label{};
}

int SectionEnd::GetLevel() const {
  const SectionPart* const opening = FindOpening();
  return opening ? opening->GetLevel() : 0;
}

LinePart::Places SectionEnd::Layout(const Metrics& metrics) const {
  Places places = LinePart::Layout(metrics);
  places.size.cy += BandHeight();
  return places;
}

// Only behind a copy of its opening.
std::unique_ptr<InlineObject> SectionEnd::Clone(TextModel& target, bool) const {
  // CopySection lets the copy of an expanded opening keep its id, which is looked for here. When a
  // selection begins inside the section, the opening isn't copied, and the end is left out if
  // nothing else before the cursor has the id.
  const auto is_opening = [&](const auto& object) {
    return object->id() == id() && object->offset() < target.cursor();
  };
  return std::ranges::any_of(target.objects() | std::views::reverse, is_opening) ? std::make_unique<SectionEnd>(id())
                                                                                 : nullptr;
}

}  // namespace mailapp
