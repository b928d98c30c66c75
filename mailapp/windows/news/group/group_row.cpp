/*
 * Turns the flags of an article into the glyphs, counts and texts of its row, without drawing
 * anything. PrepareRow takes the status from the article itself, or for a collapsed thread from
 * whichever of its articles ranks best.
 */
#include "mailapp/windows/news/group/group_row.h"

#include <algorithm>

#include "mailapp/windows/trays/tray_row.h"

namespace mailapp {
namespace {

GroupGlyph AreaGlyph(const ItemNode& item) {
  if (item.Is(ItemNode::kInteresting)) return kGlyphInteresting;
  if (item.Is(ItemNode::kUninteresting)) return kGlyphUninteresting;
  return item.Is(ItemNode::kWatched) ? kGlyphWatched : kGlyphUnclassified;
}

// A collapsed thread shows what is most worth seeing in it.
GroupGlyph BestStatus(const ThreadNode& thread) {
  // Best first. Each glyph that StatusGlyph can return has to be in here, or the search below
  // would pass over it.
  constexpr GroupGlyph kRanks[] = {kGlyphUnreadArticle, kGlyphRequested,   kGlyphReadArticle, kGlyphSummary,
                                   kGlyphHeaderOnly,    kGlyphUnavailable, kGlyphBlocked,     kGlyphKept,
                                   kGlyphKilled,        kGlyphPlaceholder};
  const GroupGlyph* best = std::end(kRanks) - 1;
  // The search ends before the best so far, which is also what it returns when it finds nothing. A
  // kept article (7) followed by a read one (2) gives 2, and a killed one after that changes
  // nothing.
  for (const ItemNode* item : thread.items()) best = std::find(kRanks, best, StatusGlyph(*item));
  return *best;
}

}  // namespace

GroupGlyph StatusGlyph(const ItemNode& item) {
  if (item.Is(ItemNode::kBlocked)) return kGlyphBlocked;
  // An unread article that is kept falls through and shows as unread.
  if (item.Is(ItemNode::kKept) && item.IsRead() && !item.Is(ItemNode::kKilled) &&
      (item.HasText() || !item.Is(ItemNode::kRequested)))
    return kGlyphKept;
  if (item.HasText()) return item.IsRead() ? kGlyphReadArticle : kGlyphUnreadArticle;
  if (item.Is(ItemNode::kUnavailable)) return kGlyphUnavailable;
  if (item.Is(ItemNode::kRequested)) return kGlyphRequested;
  // A request is tested before this, so a killed article that was requested shows the request.
  if (item.Is(ItemNode::kKilled)) return kGlyphKilled;
  if (item.Is(ItemNode::kHasSummary)) return kGlyphSummary;
  return item.Is(ItemNode::kPresent) ? kGlyphHeaderOnly : kGlyphPlaceholder;
}

GroupRow PrepareRow(const ItemNode& item) {
  const ThreadNode& thread = *item.thread;
  GroupRow row{.area = AreaGlyph(item)};
  if (item.IsThreadHead()) {
    row.thread = thread.IsCollapsed() ? kGlyphCollapsed : kGlyphExpanded;
    row.articles = unsigned(
        std::ranges::count_if(thread.items(), [](const ItemNode* one) { return one->Is(ItemNode::kPresent); }));
  }
  if (item.IsCollapsedHead()) {
    row.status = BestStatus(thread);
    const bool has_room =
        row.status == kGlyphHeaderOnly || row.status == kGlyphSummary || row.status == kGlyphUnreadArticle;
    // With the other glyphs no number is shown, even if the thread has unread articles.
    row.unread = has_room ? thread.unread() : 0;
  } else {
    row.status = StatusGlyph(item);
    row.unread = row.status == kGlyphUnreadArticle;
    row.sender = NameOrAddress(item.GetSender());
  }
  // A reply with its parent's subject leaves it out, so a subject within a thread marks a change.
  if (!item.parent || item.parent->subject_id != item.subject_id) row.subject = item.GetSubject().value_or("");
  if (!row.sender.empty() && !row.subject.empty()) row.sender += "  --  ";
  return row;
}

}  // namespace mailapp
