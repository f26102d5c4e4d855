/*
 * Sorts, clips and batches the geometry of widgets, panel by panel. In the late phase of each
 * frame, widgets are reattached if the tree changed, anchors are followed, panels are ranked, and
 * then each panel refreshes. A refresh places the widgets that moved, faded or changed and refills
 * the visible ones among them that changed. It then copies vertices into their existing batches
 * or, if `dirty` is set, rebuilds the batches. Setters mostly just raise flags, so their effect
 * shows at the next refresh. The list of panels, the orphans and `unranked` are shared by all
 * panels.
 */
#include "engine/widgets/panel.hpp"

#include "engine/objects/world.hpp"
#include "engine/widgets/interface.hpp"

CLASS(Panel, Component);
PRIVATE_FIELDS(Panel, depth, startAt, alpha, clipping, baseClip, clipOffset, clipSoftness, depthTest);
METHODS(Panel, Depth, SetDepth, StartAt, SetStartAt, GetAlpha, SetAlpha, BaseClip, SetBaseClip, ClipOffset,
        SetClipOffset, ClipSoftness, SetClipSoftness, FinalClip, ViewSize, SetDirty, Refresh);

namespace {

std::vector<Panel*> panels;
// These are Refs because a widget may be gone before Reattach reads the list, which skips null
// entries.
std::vector<Ref<Widget>> orphans;  // widgets without a panel
bool unranked = true;

// Widgets farther outside the clip are not drawn; shadows and outlines extend beyond the widget.
constexpr float kMargin = 16;
// A batch with this many vertices takes no further texture: each one makes all its pixels slower.
constexpr std::size_t kLongRun = 1024;

}  // namespace

const std::vector<Panel*>& Panel::All() { return panels; }

// The search starts at `node` itself and passes over disabled panels, so their widgets go to the
// next enabled panel above.
Maybe<Panel> Panel::Of(const Node* node) {
  for (; node; node = node->Parent())
    for (auto* component : node->Components())
      if (auto* panel = dynamic_cast<Panel*>(component); panel && panel->Enabled()) return panel;
  return nullptr;
}

void Panel::OnEnable() {
  panels.push_back(this);
  unranked = dirty = clipChanged = true;
  ++World::parentChanges;  // widgets below reattach
}

// The widgets must go to `orphans`: Reattach otherwise looks only at the lists of enabled panels
// and would not find them again.
void Panel::OnDisable() {
  std::erase(panels, this);
  unranked = true;
  ++World::parentChanges;
  for (auto* widget : widgets) {
    widget->panel = nullptr;
    widget->spot.batch = -1;
    orphans.push_back(widget);
  }
  widgets.clear();
  batches.clear();
}

// The place at the end is provisional: `unsorted` makes the next Build collect the widgets in tree
// order.
void Panel::Add(Widget* widget) {
  widgets.push_back(widget);
  unsorted = dirty = true;
}

// Needs no sorting, as the remaining widgets keep their order.
void Panel::Remove(Widget* widget) {
  std::erase(widgets, widget);
  dirty = true;
}

void Panel::SetDepth(int value) {
  unranked |= depth != value;
  depth = value;
}
void Panel::SetStartAt(int value) {
  unranked |= startAt != value;
  startAt = value;
}

void Panel::SetAlpha(float value) {
  value = Clamp01(value);
  if (value == alpha) return;
  alpha = value;
  if (!node) return;
  // Marks widgets in the whole subtree, also those that nested panels draw, because their stored
  // alpha includes this panel's.
  node->Visit([](const Node& below) {
    for (auto* component : below.Components())
      if (auto* widget = dynamic_cast<Widget*>(component)) widget->spot.fadeChanged = true;
  });
}

// Clipping

void Panel::SetBaseClip(const Vector4& region) {
  // The flag is only ever added to here, so a change followed by an equal value still reaches the
  // next Refresh.
  clipChanged |= region != baseClip;
  baseClip = region;
}
void Panel::SetClipOffset(Vector2 offset) {
  clipChanged |= offset != clipOffset;
  clipOffset = offset;
}
void Panel::SetClipSoftness(Vector2 value) {
  clipChanged |= value != clipSoftness;
  clipSoftness = value;
}

Vector4 Panel::FinalClip() const {
  if (Clips()) return {baseClip.x + clipOffset.x, baseClip.y + clipOffset.y, baseClip.z, baseClip.w};
  return Vector4(0, 0, InterfaceRoot::Size());
}
Vector2 Panel::ViewSize() const {
  Vector4 clip = FinalClip();
  return {clip.z, clip.w};
}

std::array<Vector3, 4> Panel::WorldCorners() const {
  Vector4 clip = FinalClip();
  // The default region 0, 0, 300, 200 without an offset gives left -150, right 150, low -100 and
  // top 100.
  float left = clip.x - clip.z / 2, right = clip.x + clip.z / 2, low = clip.y - clip.w / 2,
        top = clip.y + clip.w / 2;
  return {node->ToWorld({left, low, 0}), node->ToWorld({left, top, 0}), node->ToWorld({right, top, 0}),
          node->ToWorld({right, low, 0})};
}

// Each clipping panel up the tree tests the point in its own space, and one miss is enough to
// fail. Points on the edge count as inside.
bool Panel::IsInside(const Vector3& world) const {
  if (Clips()) {
    Vector3 point = node->ToLocal(world);
    Vector4 clip = FinalClip();
    if (std::abs(point.x - clip.x) > clip.z / 2 || std::abs(point.y - clip.y) > clip.w / 2) return false;
  }
  const auto above = node->Parent() ? Of(node->Parent()) : nullptr;
  return !above || above->IsInside(world);
}

// Gathers this panel's clip and those of the panels above, nearest first and at most three.
// Regions change from centre and size to lower left corner and size: 0, 0, 300, 200 becomes -150,
// -100, 300, 200. Batches hold copies, so existing ones are updated here, and Build gives the
// clips to new ones.
void Panel::UpdateClips() {
  clips.clear();
  for (auto* panel = this; panel; panel = panel->node->Parent() ? Of(panel->node->Parent()) : nullptr) {
    if (!panel->Clips() || clips.size() == 3) continue;
    Vector4 clip = panel->FinalClip();
    clips.push_back({panel->node,
                     {clip.x - clip.z / 2, clip.y - clip.w / 2, clip.z, clip.w},
                     panel->clipping == Clipping::Soft ? panel->clipSoftness : Vector2(0)});
  }
  for (auto& batch : batches) batch->clips = clips;
}

// Drawing

// Each panel is in front of its parent panel, together with its own child panels. Siblings are ordered by
// depth, then by tree order.
void Panel::RankAll() {
  // Each panel gets a path of numbers from the root, and comparing the paths gives the drawing
  // order. A level consists of its depth key, the sibling indices down to the panel's node, and
  // -1. A parent panel's path is the beginning of its child's, so the parent sorts first and is
  // drawn behind.
  if (!std::exchange(unranked, false)) return;
  struct PanelPath {
    std::ptrdiff_t first, end;  // range in `steps`: the path from the root
    Panel* panel;
  };
  static std::vector<int> steps;  // reused: names of walking avatars re-rank panels each frame
  static std::vector<PanelPath> sorted;
  steps.clear(), sorted.clear();
  for (auto* panel : panels) {
    const auto first = std::ssize(steps);
    // Climbs from the panel to the root, so the steps are added backwards and reversed afterwards.
    for (const Panel* level = panel; level;) {
      steps.push_back(-1);
      const Node* above = level->node;
      const Panel* next = nullptr;
      do {
        steps.push_back(above->SiblingIndex());
        above = above->Parent();
        next = above ? above->Get<Panel>() : nullptr;
      } while (above && !(next && next->IsActive()));
      int start = level->startAt;
      // The shift by 2^30 keeps overrides clear of ordinary depths: 100 becomes -1073741724,
      // behind them, and 3000 becomes 1073744824, in front.
      steps.push_back(start < 0 ? level->depth : start < 3000 ? start - (1 << 30) : start + (1 << 30));
      level = next;
    }
    std::reverse(steps.begin() + first, steps.end());
    sorted.push_back({first, std::ssize(steps), panel});
  }
  std::ranges::sort(sorted, [way = steps.begin()](const PanelPath& a, const PanelPath& b) {
    auto order =
        std::lexicographical_compare_three_way(way + a.first, way + a.end, way + b.first, way + b.end);
    // Equal paths, as of two panels on one node with the same depth, keep the order of `panels`;
    // the sort alone is not stable.
    return order == 0 ? a.first < b.first : order < 0;
  });
  for (std::size_t i = 0; i < sorted.size(); ++i) {
    Panel* panel = sorted[i].panel;
    int next = static_cast<int>(i) + 1;
    // Batch orders contain the rank, so a panel with a new rank has to be rebuilt.
    if (panel->rank != next) panel->dirty = true;
    panel->rank = next;
  }
}

DrawOrder Panel::OrderOfContent() const {
  RankAll();
  // The rank fills the upper half, and the lower 32 bits are left for batches: the third batch of
  // rank 3 gets (3 << 32) + 4.
  return DrawOrder(rank) << 32;
}
const std::vector<Clip>* Panel::ClipsOfContent() const { return &clips; }

// Brings alpha, transform and visibility up to date, but writes no vertices. `fromWorld` must be
// the inverse of this panel's world matrix.
void Panel::PlaceWidget(Widget* widget, const Matrix& fromWorld) {
  auto& spot = widget->spot;
  if (spot.fadeChanged) {
    spot.fadeChanged = false;
    // Takes the widget's own alpha out of the product: a final alpha of 0.4 with an own alpha of
    // 0.8 leaves 0.5. The lower bound prevents a division by zero.
    spot.alphaAbove = widget->FinalAlpha() / std::max(widget->color.a, 1e-6f);
  }
  Matrix toPanel = fromWorld * widget->node->World();
  if (widget->SnapsToPixels() && toPanel[0].y == 0 && startAt < 0) {
    // Letters are sharp only on whole pixels.
    float pixel = InterfaceRoot::PixelSize();
    // Rounds the place on the screen, not the one in the panel, hence the detour over `origin`.
    // With a pixel of 0.5, an origin of 10.3 and a place of 4.1, 14.4 rounds to 14.5, and the
    // place becomes 4.2.
    for (int axis : {0, 1})
      toPanel[3][axis] = std::round((toPanel[3][axis] + origin[axis]) / pixel) * pixel - origin[axis];
  }
  // A stored matrix that is not finite has to count as moved explicitly, since comparisons with
  // NaN are false.
  bool moved = !std::isfinite(spot.toPanel[3].x + spot.toPanel[3].y);
  for (int i = 0; i < 4; ++i) {
    Vector4 change = glm::abs(toPanel[i] - spot.toPanel[i]);  // ignore rounding errors
    // The axes have a tighter limit because vertex coordinates multiply their error: 1e-5 at 100
    // units is 1e-3. The comparison is with the last accepted matrix, so slow drift counts once it
    // adds up.
    moved |= std::max({change.x, change.y, change.z}) > (i == 3 ? 1e-3f : 1e-5f);
  }
  if (moved) spot.toPanel = toPanel;

  // Pooled cells hide by scale 0.
  bool seen = widget->color.a * spot.alphaAbove > 0.001f && toPanel[0] != Vector4(0);
  if (seen && Clips()) {
    Rect rect = widget->LocalRect();
    Vector4 clip = FinalClip();
    Vector2 center(spot.toPanel * Vector4(rect.Center(), 0, 1));
    // Half the extent of the box around the widget, also when rotated. An unrotated widget 100
    // wide reaches 50 + 16 = 66, so in a clip 300 wide it is drawn while the centres are less than
    // 216 apart.
    Vector2 reach =
        (glm::abs(Vector2(spot.toPanel[0])) * rect.width + glm::abs(Vector2(spot.toPanel[1])) * rect.height) /
            2.0f +
        kMargin;
    seen = std::abs(center.x - clip.x) < reach.x + clip.z / 2 &&
           std::abs(center.y - clip.y) < reach.y + clip.w / 2;
  }
  if (seen != spot.seen) spot.seen = seen, dirty = true;
}

// Requires a valid `spot.batch` and as many vertices as Build reserved, as it overwrites the
// widget's range in place.
void Panel::Write(Widget* widget) {
  auto& spot = widget->spot;
  Batch& batch = *batches[static_cast<std::size_t>(spot.batch)];
  const Matrix& m = spot.toPanel;
  auto* to = &batch.vertices[spot.first];
  // Alpha in 256ths, so that a shift replaces the division. At 0.5 it is 128, and a vertex alpha
  // of 255 becomes 255 * 128 >> 8 = 127. At 256 the colour is copied unchanged.
  std::uint32_t alpha = static_cast<std::uint32_t>(Clamp01(spot.alphaAbove) * 256 + 0.5f);
  for (auto& vertex : spot.geometry.vertices) {
    const Vector3& p = vertex.position;
    to->position = Vector3(m[0]) * p.x + Vector3(m[1]) * p.y + Vector3(m[3]);
    to->uv = vertex.uv;
    to->maskUv = vertex.maskUv;
    to->color =
        alpha == 256 ? vertex.color : (vertex.color & 0xffffff) | ((vertex.color >> 24) * alpha >> 8) << 24;
    // Translates the widget's texture index to the batch's slot, four bits each: with `pages`
    // 0x30, texture 1 is in slot 3.
    to->page = spot.pages >> (vertex.page * 4) & 15;
    ++to;
  }
  batch.MarkChanged();
}

// Lists the widgets below a node from back to front: each widget, then those below it. Siblings are ordered
// by depth, then by tree order.
void Panel::CollectWidgets(const Node* above) {
  std::vector<Widget*> level;
  // With `own` false, only the children of `from` are searched. The search ends at the first
  // widgets on each branch; what lies below them is collected by the recursion.
  std::function<void(const Node*, bool)> gather = [&](const Node* from, bool own) {
    if (own) {
      if (!from->IsActive()) return;
      bool found = false;
      for (auto* component : from->Components()) {
        if (auto* widget = dynamic_cast<Widget*>(component); widget && widget->panel.get() == this) {
          level.push_back(widget);
          found = true;
        } else if (from != node && component->Enabled() && dynamic_cast<Panel*>(component)) {
          // Another enabled panel draws this branch itself.
          return;
        }
      }
      if (found) return;
    }
    for (auto* child : from->Children()) gather(child, true);
  };
  // A widget on the panel's own node is listed only in the first call, while `widgets` is empty.
  // Otherwise the recursion into that node would find it again.
  gather(above, above == node && widgets.empty());
  std::stable_sort(level.begin(), level.end(),
                   [](const Widget* a, const Widget* b) { return a->depth < b->depth; });
  for (std::size_t i = 0; i < level.size(); ++i) {
    widgets.push_back(level[i]);
    // Adjacent widgets on one node share their children, so the descent waits for the last of
    // them.
    if (i + 1 == level.size() || level[i + 1]->node != level[i]->node) CollectWidgets(level[i]->node);
  }
}

// Puts the geometry of visible widgets into as few batches as their order allows.
void Panel::Build() {
  if (std::exchange(unsorted, false)) {
    std::size_t count = widgets.size();
    widgets.clear();
    CollectWidgets(node);
    if (widgets.size() != count) ++World::parentChanges;  // some widgets have moved to another panel
  }
  used = 0;
  Batch* batch = nullptr;
  // Only the latest batch can take a widget: joining an earlier one would draw it behind widgets
  // that belong below it.
  for (auto* widget : widgets) {
    auto& spot = widget->spot;
    spot.batch = -1;
    auto& textures = spot.geometry.textures;
    if (spot.seen && !spot.geometry.vertices.empty()) {
      auto missing = [&](const Batch& candidate) {
        return std::count_if(textures.begin(), textures.end(), [&](auto& texture) {
          return std::find(candidate.textures.begin(), candidate.textures.end(), texture) ==
                 candidate.textures.end();
        });
      };
      auto room = [](const Batch& candidate) {
        // A long batch has no room for new textures, but still accepts widgets whose textures it
        // already has.
        return candidate.vertices.size() >= kLongRun ? 0 : std::ranges::count(candidate.textures, nullptr);
      };
      if (!batch || batch->material != widget->material || missing(*batch) > room(*batch)) {
        // Batches are pooled across rebuilds. A new one needs the clips here, since UpdateClips
        // reached only those that existed then.
        if (used == batches.size()) {
          batches.push_back(std::make_unique<Batch>(node));
          batches.back()->clips = clips;
        }
        batch = batches[used].get();
        batch->vertices.clear();
        batch->textures = {};
        batch->material = widget->material;
        batch->depthTest = depthTest;
        batch->order = OrderOfContent() + static_cast<DrawOrder>(used) * 2;
        batch->shown = true;
        ++used;
      }
      spot.batch = static_cast<int>(used - 1);
      spot.first = batch->vertices.size();
      spot.pages = 0;
      for (std::size_t i = 0; i < textures.size(); ++i) {
        auto page = std::find(batch->textures.begin(), batch->textures.end(), textures[i]);
        if (page == batch->textures.end())
          *(page = std::find(batch->textures.begin(), batch->textures.end(), nullptr)) = textures[i];
        spot.pages |= static_cast<std::uint32_t>(page - batch->textures.begin()) << (i * 4);
      }
      batch->vertices.resize(spot.first + spot.geometry.vertices.size());
      Write(widget);
    }
    // Widgets without a batch get an order too: that of the latest batch, or the panel's first if
    // there is none yet.
    spot.order = OrderOfContent() + static_cast<DrawOrder>(used ? used - 1 : 0) * 2;
    if (spot.splits) batch = nullptr;  // a mesh or particles go here
  }
  // Leftover batches stay in the pool for later, but are hidden and let go of their textures and
  // material.
  for (std::size_t i = used; i < batches.size(); ++i)
    if (batches[i]->shown)
      batches[i]->shown = false, batches[i]->vertices.clear(), batches[i]->textures = {},
      batches[i]->material = nullptr;
}

// Updates `origin`, in layout units from the screen's lower left; not called while the panel moves, or
// letters would jitter as a list scrolls.
bool Panel::UpdateOrigin() {
  std::uint32_t now = node->MoveCount();
  // Does nothing if the node has not moved since the last calculation. The result is true only if
  // the origin differs, and then all widgets need snapping again.
  if (std::exchange(originOf, now) == now) return false;
  const auto root = InterfaceRoot::Of(node);
  if (!root) return false;
  Vector2 place =
      Vector2(node->Position() - root->node->Position()) / std::max(root->node->WorldScale().y, 1e-9f);
  // Positions are relative to the root's centre, so half the size moves them to the corner: in an
  // interface of 1000 by 600, the centre becomes 500, 300.
  Vector2 next = place + InterfaceRoot::Size() / 2.0f;
  return std::exchange(origin, next) != next;
}

void Panel::Refresh() {
  if (clipChanged) UpdateClips();
  // After a move, widgets may enter or leave the view.
  bool all = std::exchange(clipChanged, false) || node->MoveCount() != moves;
  // An unchanged move count since the last refresh means that the panel has come to rest. The very
  // first origin is not delayed.
  if (node->MoveCount() == moves || !originOf) all |= UpdateOrigin();
  moves = node->MoveCount();
  std::optional<Matrix> fromWorld;
  for (std::size_t i = 0; i < widgets.size(); ++i) {
    Widget* widget = widgets[i];
    auto& spot = widget->spot;
    std::uint32_t now = widget->node->MoveCount();
    // A hidden widget keeps `changed` set, so its geometry is made once it is seen.
    if (!all && !(widget->changed && spot.seen) && !spot.fadeChanged && now == spot.moves) continue;
    // The inverse is computed only when a first widget needs it, so a panel at rest does not pay
    // for it.
    if (!fromWorld) fromWorld = glm::inverse(node->World());
    Matrix before = spot.toPanel;
    float alphaBefore = spot.alphaAbove;
    spot.moves = now;
    PlaceWidget(widget, *fromWorld);
    if (!spot.seen) continue;  // glyphs are rasterised when first seen
    if (widget->changed) {
      // Reset before OnFill, so a change made during the call is kept for the next refresh.
      widget->changed = false;
      std::size_t count = spot.geometry.vertices.size();
      auto textures = std::move(spot.geometry.textures);
      spot.geometry.Clear();
      RunGuarded(widget->StepName("OnFill"), [&] { widget->OnFill(spot.geometry); });
      // Geometry with more than four textures is dropped, and the widget is not drawn.
      if (spot.geometry.textures.size() > 4) spot.geometry.Clear();
      // With the same vertex count and textures, the widget still fits its range in the batch, and
      // Write is enough. Anything else shifts the ranges, so it needs a Build.
      dirty |= count != spot.geometry.vertices.size() || textures != spot.geometry.textures;
    } else if (before == spot.toPanel && alphaBefore == spot.alphaAbove) {
      continue;
    }
    // If `dirty` is set, Build writes the visible widgets anyway.
    if (!dirty && spot.batch >= 0) Write(widget);
  }
  if (std::exchange(dirty, false)) Build();
}

// Per-frame update

class WidgetUpdate {
 public:
  // The order matters: widgets need their panel first, and anchors must settle before Refresh
  // reads the transforms. Changes to the tree counted after the check are handled in the next
  // frame.
  static void Run() {
    static std::uint32_t known = 0;
    if (std::exchange(known, World::parentChanges) != World::parentChanges) Reattach();
    auto& anchored = Widget::AnchoredWidgets();
    for (std::size_t i = 0; i < anchored.size(); ++i) Follow(anchored[i]);
    Panel::RankAll();
    for (std::size_t i = 0; i < panels.size(); ++i) panels[i]->Refresh();
  }

  static void Reattach() {
    // Works on a copy of all lists, because attaching can change the panels' own lists.
    auto all = std::exchange(orphans, {});
    for (auto* panel : panels) {
      all.insert(all.end(), panel->widgets.begin(), panel->widgets.end());
      panel->clipChanged = panel->unsorted = panel->dirty = unranked = true;
    }
    for (auto& widget : all)
      if (widget) {
        widget->AttachToPanel();
        widget->spot.fadeChanged = true;
      }
  }

  // Anchors again only if the rectangle of a target differs from the one last used. A side's own
  // target takes precedence over the common one, and sides without an anchor are ignored.
  static void Follow(Widget* widget) {
    auto now = [&](const Anchor& anchor, const Ref<Node>& own, const Rect& before) {
      return !anchor.set || widget->AnchorRect(own ? own.get() : widget->anchorTarget.get()) == before;
    };
    if (!now(widget->left, widget->leftTarget, widget->anchoredTo[0]) ||
        !now(widget->right, widget->rightTarget, widget->anchoredTo[1]) ||
        !now(widget->bottom, widget->bottomTarget, widget->anchoredTo[2]) ||
        !now(widget->top, widget->topTarget, widget->anchoredTo[3]))
      widget->AnchorNow();
  }
};

// The variable exists for its initialiser, which registers the update when the program starts.
static const bool joined = [] {
  World::On(World::Phase::Late, "widgets", WidgetUpdate::Run, 10);
  return true;
}();
