// What the row of an article shows, and where.
#pragma once

#include <string>

#include "mailapp/windows/news/articles/thread_node.h"

namespace mailapp {

// A click left of the first changes the thread's class; one left of the second expands or collapses it.
constexpr int kClassColumnEnd = 36, kThreadColumnEnd = 85;

// The numbers of glyphs of the window kit.
enum GroupGlyph : unsigned {
  kNoGroupGlyph = 0,
  kGlyphPlaceholder = 1640,
  kGlyphHeaderOnly = 1643,
  kGlyphBlocked = 1644,
  kGlyphKilled = 1645,
  kGlyphKept = 1646,
  kGlyphReadArticle = 1647,
  kGlyphSummary = 1648,
  kGlyphUnavailable = 1649,
  kGlyphUnreadArticle = 1650,
  kGlyphRequested = 1652,
  kGlyphThreadRequested = 1653,
  kGlyphWatched = 1660,
  kGlyphInteresting = 1661,
  kGlyphUnclassified = 1662,
  kGlyphUninteresting = 1663,
  kGlyphMarked = 1682,
  kGlyphExpanded = 1700,
  kGlyphCollapsed = 1701,
  kGlyphBroken = 1702,
};

struct GroupRow {
  GroupGlyph area = kNoGroupGlyph, thread = kNoGroupGlyph, status = kNoGroupGlyph;
  unsigned articles = 0, unread = 0;  // They stand on the last two.
  std::string sender, subject;
};

GroupGlyph StatusGlyph(const ItemNode& item);
GroupRow PrepareRow(const ItemNode& item);

}  // namespace mailapp
