// What of a window needs painting, and the contexts that paint it.
#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/draw/raster.h"
#include "platform/window/window_tree.h"

namespace {

constexpr std::size_t kMostParts = 24;  // a more ragged area is painted as one rectangle

// Measured from the client area's own corner. To use it on the surface, shift it by
// Tree::ClientOrigin, as VisiblePart does.
RECT ClientArea(const Window& w) { return {0, 0, Width(w.client), Height(w.client)}; }

// Whether something hides all that is drawn in the window.
bool IsSilent(const Window* w) {
  // The walk begins with the window itself and ends at its top-level window, so one hidden,
  // minimised or frozen ancestor silences everything inside it.
  for (; w; w = w->parent)
    if (!w->Is(WS_VISIBLE) || w->no_redraw || w->Is(WS_MINIMIZE)) return true;
  return false;
}

// The part of a window that shows, on its surface: clipped by its ancestors, by the siblings in front, and by its
// children, as the styles say.
Region VisiblePart(const Window* w, bool whole, bool over_children) {
  if (IsSilent(w)) return {};
  // Both points are surface coordinates: the first is the corner of the window with its frame, the
  // second the corner of its client area.
  POINT origin = Tree::Origin(w), client = Tree::ClientOrigin(w);
  Region region(whole ? RECT{origin.x, origin.y, origin.x + Width(w->place), origin.y + Height(w->place)}
                      : OffsetRect(ClientArea(*w), client.x, client.y));
  if (!over_children)
    for (const Window* child : w->children)
      if (child->Is(WS_VISIBLE)) region.Subtract(child->Covered(client));
  // Each round checks one window against its parent and then moves up, so siblings in front of an
  // ancestor cut the region too if that ancestor has WS_CLIPSIBLINGS. The loop ends at the
  // top-level window, whose own shape is not applied here.
  for (; w->parent; w = w->parent) {
    POINT at = Tree::ClientOrigin(w->parent);
    region.Intersect(OffsetRect(ClientArea(*w->parent), at.x, at.y));
    if (w->shape) region.Intersect(w->Covered(at));
    if (!w->Is(WS_CLIPSIBLINGS)) continue;
    for (const Window* sibling : w->parent->children) {
      // Children are listed front to back. Whatever comes after w lies behind it and must not cut
      // it.
      if (sibling == w) break;
      if (sibling->Is(WS_VISIBLE)) region.Subtract(sibling->Covered(at));
    }
  }
  return region;
}

// What the contexts of a window draw on.
class WindowTarget : public DrawTarget {
 public:
  // The surface belongs to the top-level window and is shared, so a context can outlive the window
  // it was made for. For an unknown handle a fresh Surface stands in, so GetSurface doesn't return
  // null.
  WindowTarget(HWND window, bool whole) : window_(window), whole_(whole) {
    Tree tree;
    if (Window* w = tree[window]) {
      top_ = Tree::Top(w)->handle;
      surface_ = Tree::Top(w)->surface;
    }
    if (!surface_) surface_ = std::make_shared<Surface>();
  }
  void Limit(const Region& area) { limit_ = area; }

  std::shared_ptr<Surface> GetSurface() override { return surface_; }
  // Looks the window up by handle on each call, so changed places and styles count. A window that
  // has gone yields an empty region and leaves origin untouched.
  Region Visible(POINT& origin) override {
    Tree tree;
    Window* w = tree[window_];
    if (!w) return {};
    origin = whole_ ? Tree::Origin(w) : Tree::ClientOrigin(w);
    Region region = VisiblePart(w, whole_, !w->Is(WS_CLIPCHILDREN));
    // An empty limit is not the same as none: it lets nothing through. With the client origin at
    // 10,20, a limit of {0,0,50,50} becomes {10,20,60,70} on the surface.
    if (limit_) {
      Region area = *limit_;
      area.Offset(origin.x, origin.y);
      region.Intersect(area);
    }
    return region;
  }
  void Drawn() override {
    // BeginPaint makes the queue hold the surface, so strokes drawn during painting are not
    // presented one by one.
    if (!MessageQueue::Current().Holds(*surface_)) Display().Present(top_);
  }

 private:
  HWND window_, top_ = 0;
  bool whole_;
  std::shared_ptr<Surface> surface_;
  std::optional<Region> limit_;  // in the window's client area
};

// Searches depth first: a window comes before its children, and front siblings before those
// behind. A hidden or frozen window ends the search of its whole branch, but one that belongs to
// another queue is merely passed over, as its children may belong to this one.
Window* FirstToPaint(Window* w, const MessageQueue& queue) {
  if (!w->Is(WS_VISIBLE) || w->no_redraw || w->Is(WS_MINIMIZE)) return nullptr;
  if (w->queue.get() == &queue && (w->frame_damaged || !w->update.IsEmpty())) return w;
  for (Window* child : w->children)
    if (Window* found = FirstToPaint(child, queue)) return found;
  return nullptr;
}

// Handlers may destroy windows, so the children are kept as handles and looked up again on their
// turn. The Tree's scope ends before the first message is sent. WM_PAINT reaches the frame through
// BeginPaint; without a waiting client area, PaintFrame is called directly.
void PaintNow(HWND window) {
  bool needed;
  std::vector<HWND> children;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w || IsSilent(w)) return;
    needed = !w->update.IsEmpty();
    for (Window* child : w->children) children.push_back(child->handle);
  }
  if (needed)
    SendMessage(window, WM_PAINT);
  else
    PaintFrame(window);
  for (HWND child : children) PaintNow(child);
}

}  // namespace

std::uint32_t SurfaceFill() { return PixelFromColor(GetSysColor(COLOR_BTNFACE)); }

static void DamageFrame(Window* w) {
  const RECT& c = w->client;
  // A client area that fills the whole window leaves no frame to paint: place {10,10,110,60} with
  // client {0,0,100,50} returns here.
  if (w->frame_damaged || (!c.left && !c.top && c.right == Width(w->place) && c.bottom == Height(w->place))) return;
  w->frame_damaged = true;
  w->queue->WantPaint();
}

// The area is in w's client coordinates. With `children` set it is passed down to the children as
// well; otherwise they get it just when w doesn't clip them, because w's painting will then cover
// them.
void Invalidate(Window* w, const Region& asked, bool erase, bool children) {
  if (!w->Is(WS_VISIBLE)) return;
  Region area = asked;
  area.Intersect(ClientArea(*w));
  if (area.IsEmpty()) return;
  const bool clips = w->Is(WS_CLIPCHILDREN);
  for (Window* child : w->children) {
    if (!child->Is(WS_VISIBLE) || !area.Touches(child->place)) continue;
    if (children || !clips) {
      DamageFrame(child);
      Region part = area;
      // From w's client coordinates to the child's. For a child at 10,20 whose client area starts
      // at 2,2, the point 30,40 becomes 18,18.
      part.Offset(-child->place.left - child->client.left, -child->place.top - child->client.top);
      Invalidate(child, part, erase, children);
    }
    // Taken out inside the loop, so children further back get what those in front leave over. If
    // nothing remains, w itself is not marked.
    if (clips) area.Subtract(child->Covered());
  }
  if (area.IsEmpty()) return;
  w->update.Add(area);
  if (w->update.Parts().size() > kMostParts) w->update = Region(w->update.Bounds());
  // Stays set until BeginPaint takes it, even if later calls don't ask for erasing.
  w->erase |= erase;
  w->queue->WantPaint();
}

void InvalidateAll(Window* w) {
  w->frame_damaged = true;
  w->queue->WantPaint();
  Invalidate(w, Region(ClientArea(*w)), true, true);
}

// The place is in the parent's client coordinates, like Window::place. A top-level window has no
// parent and nothing happens.
void InvalidateBelow(Window* w, const RECT& place) {
  if (w->parent) Invalidate(w->parent, Region(place), true, true);
}

HWND WindowToPaint(const MessageQueue& queue) {
  Tree tree;
  for (Window* top : tree.Tops())
    if (Window* w = FirstToPaint(top, queue)) return w->handle;
  return 0;
}

// Returns true if no client area was waiting, or if the window has gone. The mark is cleared
// before WM_NCPAINT is sent, so damage done by the handler is kept for the next time.
bool PaintFrame(HWND window) {
  bool damaged, rest;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return true;
    damaged = std::exchange(w->frame_damaged, false);
    rest = !w->update.IsEmpty();
  }
  if (damaged) SendMessage(window, WM_NCPAINT, 1);
  return !rest;
}

// ---- Contexts

HDC GetDC(HWND window) { return window ? CreateDC(std::make_shared<WindowTarget>(window, false)) : CreateDC(nullptr); }
HDC GetWindowDC(HWND window) { return CreateDC(std::make_shared<WindowTarget>(window, true)); }
void ReleaseDC(HWND, HDC dc) { DeleteDC(dc); }

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
  // EndPaint makes the matching ShowCaretIn call, so the two must come in pairs.
  HideCaretIn(window);
  auto target = std::make_shared<WindowTarget>(window, false);
  MessageQueue::Current().HoldSurface(GetTopLevelWindow(window), target->GetSurface());
  Region area;
  bool erase = false;
  {
    Tree tree;
    if (Window* w = tree[window]) {
      // Taken before any message goes out. Whatever a handler invalidates from now on collects in
      // a new update region and is not lost.
      area = std::exchange(w->update, {});
      erase = std::exchange(w->erase, false);
      // The parent paints over them, so they must be repainted after it.
      if (!w->Is(WS_CLIPCHILDREN))
        for (Window* child : w->children)
          if (child->Is(WS_VISIBLE) && area.Touches(child->place)) {
            Region part = area;
            part.Offset(-child->place.left - child->client.left, -child->place.top - child->client.top);
            DamageFrame(child);
            Invalidate(child, part, true, false);
          }
    }
  }
  // Set before WM_ERASEBKGND is sent, so that the background too is drawn just within the update
  // region.
  target->Limit(area);
  PaintFrame(window);
  paint->hdc = CreateDC(target);
  // Stays true if erasing was due and the handler answered zero, which leaves the erasing to the
  // caller.
  paint->fErase = erase && !SendMessage(window, WM_ERASEBKGND, WPARAM(paint->hdc));
  if (!GetClipBox(paint->hdc, &paint->rcPaint)) paint->rcPaint = {};
  return paint->hdc;
}

void EndPaint(HWND window, const PAINTSTRUCT& paint) {
  DeleteDC(paint.hdc);
  ShowCaretIn(window);
  MessageQueue::Current().PaintingEnded();
}

// ---- The update region

void InvalidateRect(HWND window, const RECT* area, bool erase) {
  Tree tree;
  if (Window* w = tree[window]) Invalidate(w, Region(area ? *area : ClientArea(*w)), erase, false);
}

// Gives the bounding rectangle, which can be much larger than what is really waiting. It doesn't
// clear anything.
bool GetUpdateRect(HWND window, RECT* out) {
  Tree tree;
  Window* w = tree[window];
  RECT bounds = w ? w->update.Bounds() : RECT{};
  if (out) *out = bounds;
  return !IsRectEmpty(bounds);
}

void UpdateWindow(HWND window) {
  // A parent that paints over its children goes first.
  std::vector<HWND> before;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return;
    // Stops at the first ancestor that clips its children, since that one can't draw over this
    // branch. Inserting at the front puts the outermost parent first.
    for (Window* parent = w->parent; parent && !parent->Is(WS_CLIPCHILDREN); parent = parent->parent)
      if (!parent->update.IsEmpty() && !IsSilent(parent)) before.insert(before.begin(), parent->handle);
  }
  for (HWND parent : before) SendMessage(parent, WM_PAINT);
  PaintNow(window);
  // Lets go of the surfaces held since BeginPaint, once the parents, the window and its children
  // have had their turn.
  MessageQueue::Current().ReleaseSurfaces();
}

void RedrawWindow(HWND window, const RECT* area, UINT flags) {
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return;
    if (flags & RDW_FRAME) {
      w->frame_damaged = true;
      w->queue->WantPaint();
    }
    // RDW_ERASE and RDW_ALLCHILDREN have an effect just together with RDW_INVALIDATE.
    if (flags & RDW_INVALIDATE)
      Invalidate(w, Region(area ? *area : ClientArea(*w)), flags & RDW_ERASE, flags & RDW_ALLCHILDREN);
  }
  if (flags & RDW_UPDATENOW) UpdateWindow(window);
}

// ---- Scrolling

namespace {

// Moves the visible pixels of `from` by (dx, dy) and returns their new area.
Region MovePixels(Surface& surface, const Region& from, const RECT& limit, int dx, int dy) {
  // A pixel can move if it shows both where it was and where it goes. {0,0,400,300} moved down by
  // 30 gives {0,30,400,300}.
  Region to = from;
  to.Offset(dx, dy);
  to.Intersect(from);
  to.Intersect(limit);
  const RECT all = IntersectRect(to.Bounds(), {0, 0, surface.width, surface.height});
  if (IsRectEmpty(all)) return {};
  // The surface stores `fine` pixels per unit in both directions: at a fineness of 2, a move of 30
  // is 60 stored rows.
  const int fine = surface.fineness, across = dx * fine, down = dy * fine;
  const RECT stored = ScaleRect(all, fine);
  const auto row = [&](int x, int y) { return surface.FineRow(y) + x; };
  if (to.Parts().size() == 1) {
    for (int i = 0; i < Height(stored); i++) {
      // When moving down, the last row goes first; otherwise rows would be overwritten before they
      // are read. Overlap within a row is left to memmove.
      int y = dy > 0 ? stored.bottom - 1 - i : stored.top + i;
      std::memmove(row(stored.left, y), row(stored.left - across, y - down), std::size_t(Width(stored)) * 4);
    }
  } else {
    // With several parts, writing one could destroy the source of another, so the whole source
    // rectangle is copied first. The copy is indexed by destination coordinates.
    std::vector<std::uint32_t> before(std::size_t(Width(stored)) * std::size_t(Height(stored)));
    const auto kept = [&](int x, int y) { return before.begin() + (y - stored.top) * Width(stored) + x - stored.left; };
    for (int y = stored.top; y < stored.bottom; y++)
      std::copy_n(row(stored.left - across, y - down), Width(stored), kept(stored.left, y));
    for (const RECT& part : to.Parts()) {
      const RECT r = ScaleRect(part, fine);
      for (int y = r.top; y < r.bottom; y++) std::copy_n(kept(r.left, y), Width(r), row(r.left, y));
    }
  }
  surface.dirty = UnionRect(surface.dirty, all);
  return to;
}

}  // namespace

void ScrollWindow(HWND window, int dx, int dy, const RECT* clip) {
  // A visible caret would be moved along with the pixels and leave a stray copy.
  HideCaretIn(window);
  std::vector<HWND> moved;
  {
    Layout layout(window);
    Window* w = layout.window;
    if (w && !IsSilent(w)) {
      const POINT origin = Tree::ClientOrigin(w);
      const RECT area = clip ? IntersectRect(*clip, ClientArea(*w)) : ClientArea(*w);
      const RECT on_surface = OffsetRect(area, origin.x, origin.y);
      Region shown = VisiblePart(w, false, true);
      shown.Intersect(on_surface);
      Region uncovered = shown;
      // What showed before and got no moved pixels has to be painted anew.
      uncovered.Subtract(MovePixels(*layout.surface, shown, on_surface, dx, dy));
      uncovered.Offset(-origin.x, -origin.y);

      Region waiting = w->update;  // moves with the pixels
      // Waiting damage inside the area is lifted out, shifted and cut to the area again, while
      // damage outside it stays. {100,200,120,210} scrolled down by 30 waits at {100,230,120,240}.
      waiting.Intersect(area);
      w->update.Subtract(area);
      waiting.Offset(dx, dy);
      waiting.Intersect(area);
      for (Window* child : w->children) {
        child->place = OffsetRect(child->place, dx, dy);
        moved.push_back(child->handle);
      }
      uncovered.Add(waiting);
      // Comes after the children got their new places, because Invalidate shares out the area by
      // child->place.
      Invalidate(w, uncovered, true, true);
    }
  }
  for (HWND child : moved) SendPlace(child, true, false);
  ShowCaretIn(window);
  WindowTarget(window, false).Drawn();
}
