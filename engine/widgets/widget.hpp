#pragma once
#include "engine/animation/tween.hpp"
#include "engine/common.hpp"
#include "engine/graphics/batch.hpp"
#include "engine/widgets/private_fields.hpp"

class BoxCollider;
class Panel;

ENUM(Pivot, TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight);

// Ties a side to a side of another object, by default the parent. In templates "8" is 8 units from the same
// side, "0.5 -40" is 40 before the middle (0: left or lower side, 1: right or upper).
struct Anchor {
  bool set = false;
  float share = -1;  // -1: the same side
  float offset = 0;
  bool operator==(const Anchor&) const = default;
};
bool ReadText(std::string_view text, Anchor& value);

// The quads that a widget draws, in its own space. Each has four vertices, usually clockwise from the lower
// left.
class Geometry {
 public:
  std::vector<Batch::Vertex> vertices;
  std::vector<std::shared_ptr<Texture>> textures;  // indexed by Vertex::page
  void Clear() { vertices.clear(), textures.clear(); }
  std::uint32_t Page(const std::shared_ptr<Texture>& texture);
  // `uv` is 0 to 1, from the texture's upper left corner.
  void AddQuad(const Rect& place, const Rect& uv, const Color& color, std::uint32_t page);
  static std::uint32_t PackColor(const Color& color);  // RGBA, 8 bits each
  static const std::shared_ptr<Texture>& White();      // for plain colours
};

// A rectangle in the interface. Its size is in whole layout units; its pivot is at its node. Objects above it
// may fade, hide or clip it.
class Widget : public Component, public Fadeable, public DrawingParent {
 public:
  int Width() const { return width; }
  int Height() const { return height; }
  Vector2 LocalSize() const { return Vector2(width, height); }
  void SetWidth(int value) { SetSize(value, height); }
  void SetHeight(int value) { SetSize(width, value); }
  virtual void SetSize(int width, int height);
  virtual void MakePixelPerfect() {}  // resizes it to its picture's size

  const Color& GetColor() const { return color; }
  void SetColor(Color value);  // alpha also fades child widgets
  float Alpha() const { return color.a; }
  float GetAlpha() const override { return color.a; }
  void SetAlpha(float alpha) override;
  Color GetTint() const override { return color; }
  void SetTint(Color value) override { SetColor(value); }
  bool FadesChildren() const override { return true; }
  float FinalAlpha() const;  // product of the alphas of this widget and its parents

  int Depth() const { return depth; }  // higher is in front, among siblings
  void SetDepth(int value);
  Pivot GetPivot() const { return pivot; }
  void SetPivot(Pivot value);   // the node stays where it is
  Vector2 PivotOffset() const;  // 0 to 1, from the lower left
  Rect LocalRect() const;       // in the node's space

  // Anchors: a side with a target follows it; null frees the side. The second form keeps the offsets.
  void SetAnchor(Node* target, int left = 0, int bottom = 0, int right = 0, int top = 0);
  void SetAnchorTargets(Node* left, Node* bottom, Node* right, Node* top);
  bool IsAnchored() const { return left.set || right.set || bottom.set || top.set; }
  void AnchorNow();  // updates place and size now, also for recycled rows

  std::array<Vector3, 4> WorldCorners() const;  // lower left, upper left, upper right, lower right
  Vector3 WorldCenter() const;
  // Bounds of the widgets on and below `content`, in `space`.
  static std::optional<Rect> BoundsOf(const Node* content, const Node* space, bool hiddenToo = false);
  Rect BoundsIn(const Node* space) const;
  bool ContainsPoint(const Vector3& world) const;
  bool IsVisible() const;  // active, not faded out, and inside its panel's clip

  Maybe<Panel> GetPanel() const;
  void AttachToPanel();                        // finds or creates the panel
  void Invalidate(bool withChildren = false);  // updates panel, alpha and geometry in this frame
  void MarkChanged() { changed = true; }       // rebuilds the geometry before the next drawing
  const std::shared_ptr<Material>& GetMaterial() const { return material; }
  virtual void SetMaterial(std::shared_ptr<Material> value);
  CallbackList<> onSizeChanged;

  // The touch box: a BoxCollider on the node.
  Maybe<BoxCollider> Box() const;
  void ResizeBox();

  // Adds a copy or an empty node with the parent's origin and layer.
  static Node* AddChild(Node* parent, const Node* original = nullptr);

  void Wake() override;
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;
  virtual void OnInit() {}           // called by Start and each later OnEnable
  virtual void OnFill(Geometry&) {}  // makes the geometry
  virtual bool SnapsToPixels() const { return false; }

  DrawOrder OrderOfContent() const override;
  const std::vector<Clip>* ClipsOfContent() const override;

 protected:
  int width = 100, height = 100, depth = 0;
  Pivot pivot = Pivot::Center;
  Color color;
  std::shared_ptr<Material> material;
  Anchor left, right, bottom, top;
  Ref<Node> anchorTarget;  // default target of all sides; none: the parent
  Ref<Node> leftTarget, rightTarget, bottomTarget, topTarget;

 private:
  friend class Panel;
  friend class WidgetUpdate;
  REFLECTED(Widget);
  // The widget's place in the panel's batches.
  struct Spot {
    Geometry geometry;
    Matrix toPanel{1};
    float alphaAbove = 1;
    std::uint32_t moves = 0;
    int batch = -1;
    std::size_t first = 0;
    std::uint32_t pages = 0;  // batch page of each own page, four bits each
    bool seen = false, splits = false, fadeChanged = true;
    DrawOrder order = 0;
  } spot;
  Rect AnchorRect(const Node* target) const;  // in the parent's space
  void MarkAlphaChanged();
  static std::vector<Widget*>& AnchoredWidgets();  // usually parents before their children

  bool changed = true, ready = false;
  Ref<Panel> panel;
  mutable Ref<BoxCollider> box;
  Rect anchoredTo[4];  // areas of the sides' targets, as last seen
};
