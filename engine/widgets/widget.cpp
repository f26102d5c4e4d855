/*
 * Gives a node a rectangle with pivot, colour and depth, and keeps its touch box, anchors and
 * panel in step with it. Setters compare, store and mark the widget or its panel as changed; the
 * drawing itself is not done here. AnchorNow turns the anchors into a position and size and ends
 * in SetSize, which also adjusts the box. Enabling attaches the widget to a panel, and disabling
 * takes it out again.
 */
#include "engine/widgets/widget.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"

CLASS(Widget, Component);
FIELDS(Anchor, set, share, offset);
PRIVATE_FIELDS(Widget, width, height, depth, pivot, color, material, left, right, bottom, top, anchorTarget,
               leftTarget, rightTarget, bottomTarget, topTarget);
MAY_BE_NONE(Widget, material);
MAY_BE_NONE(Widget, anchorTarget);
MAY_BE_NONE(Widget, leftTarget);
MAY_BE_NONE(Widget, rightTarget);
MAY_BE_NONE(Widget, bottomTarget);
MAY_BE_NONE(Widget, topTarget);
METHODS(Widget, Width, Height, SetWidth, SetHeight, LocalSize, SetSize, MakePixelPerfect, GetColor, SetColor,
        GetAlpha, SetAlpha, Depth, SetDepth, GetPivot, SetPivot, SetAnchor, AnchorNow, WorldCenter, IsVisible,
        GetPanel, Invalidate, MarkChanged, ResizeBox);

// A box of exactly this size counts as not set up and is fitted to the widget. Once fitted it has
// another size as a rule, and later changes reach it as differences.
static constexpr Vector3 kNotGiven{1};  // default touch box size

// Reads "offset" or "share offset": "12" gives share -1 and offset 12, "0.5 -8" gives 0.5 and -8.
// A negative share stands for the side's own edge, see AnchorNow. On other input it returns false
// and leaves `value` alone.
bool ReadText(std::string_view text, Anchor& value) {
  auto parts = Words(text);
  auto last = parts.empty() || parts.size() > 2 ? std::nullopt : ToNumber<float>(parts.back());
  auto share = parts.size() == 2 ? ToNumber<float>(parts[0]) : std::optional(-1.0f);
  if (!last || !share) return false;
  value = {true, *share, *last};
  return true;
}

// The page is the texture's index in `textures`. New ones go to the end, so pages already written
// into vertices stay right.
std::uint32_t Geometry::Page(const std::shared_ptr<Texture>& texture) {
  auto known = std::find(textures.begin(), textures.end(), texture);
  if (known == textures.end()) known = textures.insert(textures.end(), texture);
  return static_cast<std::uint32_t>(known - textures.begin());
}

void Geometry::AddQuad(const Rect& place, const Rect& uv, const Color& color, std::uint32_t page) {
  std::uint32_t packed = PackColor(color);
  float right = place.x + place.width, top = place.y + place.height, uvRight = uv.x + uv.width,
        uvLow = uv.y + uv.height;
  // The corners go round from bottom left over top left. Texture rows count downwards, so the
  // lower corners take the larger v.
  vertices.push_back({{place.x, place.y, 0}, {uv.x, uvLow}, packed, page});
  vertices.push_back({{place.x, top, 0}, {uv.x, uv.y}, packed, page});
  vertices.push_back({{right, top, 0}, {uvRight, uv.y}, packed, page});
  vertices.push_back({{right, place.y, 0}, {uvRight, uvLow}, packed, page});
}

const std::shared_ptr<Texture>& Geometry::White() {
  // Never deleted, so it can still be used while static objects are destroyed at exit.
  static const auto* white = new std::shared_ptr<Texture>([] {
    Picture pixel(1, 1);
    std::fill(pixel.pixels.begin(), pixel.pixels.end(), std::uint8_t{255});
    return std::make_shared<Texture>(std::move(pixel));
  }());
  return *white;
}

std::uint32_t Geometry::PackColor(const Color& color) {
  // Adding 0.5 rounds to the nearest: 0.5 becomes 128. Red is in the lowest byte, so opaque red
  // packs to 0xFF0000FF.
  auto byte = [](float share) { return static_cast<std::uint32_t>(Clamp01(share) * 255 + 0.5f); };
  return byte(color.r) | byte(color.g) << 8 | byte(color.b) << 16 | byte(color.a) << 24;
}

// A touch box with its own size keeps its margins around the widget; others fit the widget.
static void KeepBoxMargins(Widget& widget, const Rect& before) {
  const auto box = widget.node ? widget.Box() : nullptr;
  if (!box) return;
  if (box->size == kNotGiven) return widget.ResizeBox();
  const Rect now = widget.LocalRect();
  // Applies only the change: a box 110 wide around a widget of 100 becomes 130 when the widget
  // grows to 120, with 5 still left on either side.
  box->center += Vector3(now.Center() - before.Center(), 0);
  box->size += Vector3(now.width - before.width, now.height - before.height, 0);
}

// Size, colour, depth

void Widget::SetSize(int newWidth, int newHeight) {
  newWidth = std::max(newWidth, 0), newHeight = std::max(newHeight, 0);
  if (newWidth == width && newHeight == height) return;
  // Must be taken before the new size is stored, as the box is adjusted by the difference.
  const Rect before = LocalRect();
  width = newWidth;
  height = newHeight;
  changed = true;
  spot.moves = 0;
  KeepBoxMargins(*this, before);
  // Runs last, so that handlers find the size and the touch box already matching.
  onSizeChanged.Run("size change");
}

void Widget::SetColor(Color value) {
  if (value == color) return;
  bool fades = value.a != color.a;
  color = value;
  changed = true;
  if (fades) MarkAlphaChanged();
}

void Widget::SetAlpha(float alpha) { SetColor({color.r, color.g, color.b, alpha}); }

// Alpha also fades the widgets further down the tree, see FinalAlpha, so each of them is marked,
// inactive ones included if Visit reaches them.
void Widget::MarkAlphaChanged() {
  if (!node) return;
  node->Visit([](const Node& below) {
    for (auto* component : below.Components())
      if (auto* widget = dynamic_cast<Widget*>(component)) widget->spot.fadeChanged = true;
  });
}

float Widget::FinalAlpha() const {
  float alpha = color.a;
  for (auto* above = node; above; above = above->Parent())
    for (auto* component : above->Components()) {
      // The walk starts at the widget's own node, where its own alpha has been counted already.
      // Disabled widgets and panels do not fade what is below them.
      if (component == this || !component->Enabled()) continue;
      if (auto* widget = dynamic_cast<Widget*>(component))
        alpha *= widget->color.a;
      else if (auto* panelAbove = dynamic_cast<Panel*>(component))
        alpha *= panelAbove->GetAlpha();
    }
  return alpha;
}

void Widget::SetDepth(int value) {
  if (depth == value) return;
  depth = value;
  if (panel) panel->unsorted = panel->dirty = true;
}

void Widget::SetMaterial(std::shared_ptr<Material> value) {
  material = std::move(value);
  changed = true;
  if (panel) panel->dirty = true;
}

// Pivots count row by row from the top left: 0 gives (0, 1), 4 gives (0.5, 0.5) and 8 gives (1,
// 0).
Vector2 Widget::PivotOffset() const {
  int place = static_cast<int>(pivot);
  return {static_cast<float>(place % 3) / 2, 1 - static_cast<float>(place / 3) / 2};
}

Rect Widget::LocalRect() const {
  // The node's origin is the pivot, so a centred widget of 100 by 40 starts at (-50, -20).
  Vector2 offset = PivotOffset() * LocalSize();
  return {-offset.x, -offset.y, static_cast<float>(width), static_cast<float>(height)};
}

// The node stays where it is and the rectangle moves around it, taking the touch box along.
void Widget::SetPivot(Pivot value) {
  if (pivot == value) return;
  const Rect before = LocalRect();
  pivot = value;
  changed = true;
  KeepBoxMargins(*this, before);
}

// Anchors

void Widget::SetAnchor(Node* target, int fromLeft, int fromBottom, int fromRight, int fromTop) {
  anchorTarget = target;
  // A side's own target would take precedence over the common one in AnchorNow. Without a target,
  // all four sides are switched off.
  leftTarget = rightTarget = bottomTarget = topTarget = nullptr;
  bool on = target != nullptr;
  left = {on, -1, static_cast<float>(fromLeft)};
  bottom = {on, -1, static_cast<float>(fromBottom)};
  right = {on, -1, static_cast<float>(fromRight)};
  top = {on, -1, static_cast<float>(fromTop)};
  AnchorNow();
}

// A side is anchored just when it gets a target; shares and offsets stay as they were.
void Widget::SetAnchorTargets(Node* newLeft, Node* newBottom, Node* newRight, Node* newTop) {
  leftTarget = newLeft, bottomTarget = newBottom, rightTarget = newRight, topTarget = newTop;
  left.set = newLeft, bottom.set = newBottom, right.set = newRight, top.set = newTop;
  AnchorNow();
}

// The result is in the parent's space, where the node's local position is measured. No target
// means the parent, and without a parent the whole interface.
Rect Widget::AnchorRect(const Node* target) const {
  const Node* parent = node->Parent();
  if (!target) target = parent;
  if (!target) return InterfaceRoot::FullRect();
  Rect rect;
  if (const auto widget = target->Get<Widget>()) {
    rect = widget->LocalRect();
  } else if (const auto clipping = target->Get<Panel>(); clipping && clipping->Clips()) {
    // The clip holds a centre and a size: (0, 0, 200, 100) becomes a rectangle from (-100, -50).
    Vector4 clip = clipping->FinalClip();
    rect = {clip.x - clip.z / 2, clip.y - clip.w / 2, clip.z, clip.w};
  } else {
    rect = InterfaceRoot::FullRect();  // a plain object means the whole interface
    if (const auto root = InterfaceRoot::Of(target)) target = root->node;
  }
  // The parent's own rectangle is already in the right space.
  if (target == parent || !parent) return rect;
  Vector3 low = parent->ToLocal(target->ToWorld({rect.x, rect.y, 0}));
  Vector3 high = parent->ToLocal(target->ToWorld({rect.x + rect.width, rect.y + rect.height, 0}));
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

std::vector<Widget*>& Widget::AnchoredWidgets() {
  static std::vector<Widget*> widgets;
  return widgets;
}

void Widget::AnchorNow() {
  if (!IsAnchored() || !node) return;
  // OnEnable lists only widgets that are anchored by then; one that gets its anchors later joins
  // here, and the search avoids a second entry.
  if (IsActive() &&
      std::find(AnchoredWidgets().begin(), AnchoredWidgets().end(), this) == AnchoredWidgets().end())
    AnchoredWidgets().push_back(this);
  auto follow = [&](const Anchor& anchor, const Ref<Node>& own, Rect& seen) {
    // Remembers the rectangle in anchoredTo. A side that is not set returns the old one, whose
    // result `axis` does not use.
    if (anchor.set) seen = AnchorRect(own ? own.get() : anchorTarget.get());
    return seen;
  };
  Vector3 at = node->LocalPosition();
  Vector2 offset = PivotOffset();
  // Solves one direction. With a target from 0 to 200 and offsets of 10 and -10, the sides are at
  // 10 and 190, the size is 180, and a centred pivot lands at 100. With only one side set, the
  // size stays and the widget is moved to that side. Sides that cross give size 0.
  auto axis = [&](const Anchor& low, const Anchor& high, float lowStart, float lowSize, float highStart,
                  float highSize, int size, float pivotShare, float& position) {
    float lowSide = lowStart + lowSize * (low.share < 0 ? 0 : low.share) + low.offset;
    float highSide = highStart + highSize * (high.share < 0 ? 1 : high.share) + high.offset;
    int next = low.set && high.set ? std::max(static_cast<int>(std::lround(highSide - lowSide)), 0) : size;
    if (low.set)
      position = lowSide + static_cast<float>(next) * pivotShare;
    else if (high.set)
      position = highSide - static_cast<float>(next) * (1 - pivotShare);
    return next;
  };
  Rect l = follow(left, leftTarget, anchoredTo[0]), r = follow(right, rightTarget, anchoredTo[1]);
  Rect b = follow(bottom, bottomTarget, anchoredTo[2]), t = follow(top, topTarget, anchoredTo[3]);
  // One infinite or undefined part spoils the whole sum, so a single test covers all four. Neither
  // position nor size has been touched yet.
  if (!std::isfinite(l.x + r.x + b.y + t.y)) return;  // a row hidden by scale 0 will be anchored later
  int newWidth = axis(left, right, l.x, l.width, r.x, r.width, width, offset.x, at.x);
  int newHeight = axis(bottom, top, b.y, b.height, t.y, t.height, height, offset.y, at.y);
  node->SetLocalPosition(at);
  // Comes after the position, so that onSizeChanged handlers find the widget in its new place.
  SetSize(newWidth, newHeight);
}

// Positions and bounds

std::array<Vector3, 4> Widget::WorldCorners() const {
  Rect rect = LocalRect();
  float right = rect.x + rect.width, top = rect.y + rect.height;
  return {node->ToWorld({rect.x, rect.y, 0}), node->ToWorld({rect.x, top, 0}), node->ToWorld({right, top, 0}),
          node->ToWorld({right, rect.y, 0})};
}

Vector3 Widget::WorldCenter() const { return node->ToWorld(Vector3(LocalRect().Center(), 0)); }

// Transforms from the node's space into `space`, even if that is hidden by scale 0, as some tabs' boards.
static Matrix MatrixInto(const Node* space, const Node* node) {
  if (!space) return node->World();
  // A scale of 0 makes the determinant 0, and such a matrix has no inverse.
  if (glm::determinant(space->World()) != 0 || !node->IsBelow(space))
    return glm::inverse(space->World()) * node->World();
  Matrix way(1);
  // Multiplies the local transforms from the node up to just below `space`, each parent's on the
  // left, so the zero scale of `space` or of nodes above it never enters.
  for (; node != space; node = node->Parent())
    way = glm::translate(Matrix(1), node->LocalPosition()) * glm::mat4_cast(node->LocalRotation()) *
          glm::scale(Matrix(1), node->LocalScale()) * way;
  return way;
}

Rect Widget::BoundsIn(const Node* space) const {
  // Reversed limits, so that the first corner replaces both. All four corners are needed, as the
  // node may be rotated within `space`.
  Vector2 low(1e30f), high(-1e30f);
  Matrix toSpace = MatrixInto(space, node);
  Rect rect = LocalRect();
  for (float x : {rect.x, rect.x + rect.width})
    for (float y : {rect.y, rect.y + rect.height}) {
      Vector2 corner(toSpace * Vector4(x, y, 0, 1));
      low = glm::min(low, corner), high = glm::max(high, corner);
    }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

std::optional<Rect> Widget::BoundsOf(const Node* content, const Node* space, bool hiddenToo) {
  std::optional<Rect> bounds;
  std::function<void(const Node*)> measure = [&](const Node* below) {
    // Returning here leaves out everything below as well. `hiddenToo` admits inactive nodes, but a
    // widget that is itself disabled is still not counted.
    if (!hiddenToo && !below->Active()) return;
    if (below->LocalScale() == Vector3(0)) return;  // pooled cells hide this way
    for (auto* component : below->Components())
      if (auto* widget = dynamic_cast<Widget*>(component); widget && widget->Enabled()) {
        Rect own = widget->BoundsIn(space);
        // The first widget starts the bounds, so the origin is not drawn in by mistake; with no
        // widget at all the result stays empty.
        if (!bounds) bounds = own;
        float right = std::max(bounds->x + bounds->width, own.x + own.width),
              top = std::max(bounds->y + bounds->height, own.y + own.height);
        float x = std::min(bounds->x, own.x), y = std::min(bounds->y, own.y);
        bounds = Rect{x, y, right - x, top - y};
      }
    for (auto* child : below->Children()) measure(child);
  };
  measure(content);
  return bounds;
}

bool Widget::ContainsPoint(const Vector3& world) const {
  // Depth is dropped: only the x and y in the widget's own space count.
  return LocalRect().Contains(Vector2(node->ToLocal(world)));
}

bool Widget::IsVisible() const {
  if (!IsActive() || FinalAlpha() < 0.001f) return false;
  // Goes outwards through all panels around the widget. The next search starts at the parent of
  // the panel's node, or it would find the same panel again.
  for (Panel* clipping = Panel::Of(node); clipping;
       clipping = clipping->node->Parent() ? Panel::Of(clipping->node->Parent()) : nullptr) {
    if (!clipping->Clips()) continue;
    Rect own = BoundsIn(clipping->node);
    Vector4 clip = clipping->FinalClip();
    // Merely touching the edge counts as outside: with a clip 200 wide around 0, a widget whose
    // left side is at 100 is not visible.
    if (own.x >= clip.x + clip.z / 2 || own.x + own.width <= clip.x - clip.z / 2 ||
        own.y >= clip.y + clip.w / 2 || own.y + own.height <= clip.y - clip.w / 2)
      return false;
  }
  return true;
}

// Panels

Maybe<Panel> Widget::GetPanel() const { return panel ? panel.get() : Panel::Of(node).get(); }

void Widget::AttachToPanel() {
  if (!IsActive()) return;
  Panel* next = Panel::Of(node);
  // With no panel above, one is added to the interface root, or to the topmost node if there is no
  // root.
  if (!next) {
    const auto root = InterfaceRoot::Of(node);
    Node* top = root ? root->node : node;
    while (top->Parent() && !root) top = top->Parent();
    next = top->Add<Panel>();
  }
  // Keeps a widget from being added twice to the panel it is already in.
  if (next == panel.get()) return;
  if (panel) panel->Remove(this);
  panel = next;
  next->Add(this);
}

void Widget::Invalidate(bool withChildren) {
  // The panel is looked up anew, as the node may have moved to another parent.
  AttachToPanel();
  spot.moves = 0;
  spot.fadeChanged = changed = true;
  if (withChildren)
    for (auto* child : node->Children())
      for (auto* below : child->AllInChildren<Widget>()) below->Invalidate();
}

DrawOrder Widget::OrderOfContent() const {
  // A const query that still leaves a mark: the first call sets `splits` and makes the panel
  // dirty, later ones do not repeat that.
  auto* self = const_cast<Widget*>(this);
  if (!spot.splits) {  // widgets in front now need their own batches
    self->spot.splits = true;
    if (panel) panel->dirty = true;
  }
  // Order 0 means that the widget has no place yet, as after OnDisable; the panel's order is used
  // until then.
  return spot.order ? spot.order + 1 : panel ? panel->OrderOfContent() : 0;
}
const std::vector<Clip>* Widget::ClipsOfContent() const { return panel ? panel->ClipsOfContent() : nullptr; }

// Touch box

Maybe<BoxCollider> Widget::Box() const {
  // Searches again until a box is found, so one added later is noticed too.
  if (!box) box = node->Get<BoxCollider>();
  return box.get();
}

void Widget::ResizeBox() {
  if (const auto collider = Box()) {
    collider->center = Vector3(LocalRect().Center(), 0);
    collider->size = Vector3(LocalSize(), 1);
  }
}

Node* Widget::AddChild(Node* parent, const Node* original) {
  Node* child = original ? original->Copy(parent) : new Node("object", parent);
  child->ResetLocal();
  // A copy may come with other layers, so its whole tree takes the parent's.
  child->SetLayerOfTree(parent->layer);
  return child;
}

// Life cycle

void Widget::Wake() {
  AnchorNow();
  // Anchors come first, as they can change the size. If they did, SetSize has fitted the box
  // already; this covers the case where the size stayed the same.
  if (const auto own = Box(); own && own->size == kNotGiven) ResizeBox();
}

void Widget::OnEnable() {
  changed = spot.fadeChanged = true;
  spot.moves = 0;
  if (IsAnchored()) AnchoredWidgets().push_back(this);
  AttachToPanel();
  // On the first enabling `ready` is still false, and OnInit waits for Start; later enablings call
  // it from here.
  if (ready) OnInit();
}

void Widget::Start() {
  ready = true;
  OnInit();
}

void Widget::OnDisable() {
  std::erase(AnchoredWidgets(), this);
  if (panel) panel->Remove(this);
  // Must be cleared, or AttachToPanel would take the widget for attached and not add it when it is
  // enabled again in the same panel.
  panel = nullptr;
  spot.batch = -1;
  spot.order = 0;
}
