#pragma once
#include "engine/widgets/widget.hpp"

ENUM(Clipping, None, Soft, Hard);

// Draws the widgets below it in a few batches, and may clip them. A panel is drawn in front of its parent
// panel.
class Panel : public Component, public Fadeable, public DrawingParent {
 public:
  int Depth() const { return depth; }  // orders panels with the same parent panel
  void SetDepth(int value);
  // Overrides the depth: below 3000 behind all depths, else in front; -1 is off.
  int StartAt() const { return startAt; }
  void SetStartAt(int value);
  float GetAlpha() const override { return alpha; }
  void SetAlpha(float value) override;
  bool FadesChildren() const override { return true; }

  bool takesTaps = true;  // false while its window closes: taps on it do nothing

  // Clipping. Regions are centre x, centre y, width, height in the panel's space.
  bool Clips() const { return clipping != Clipping::None; }
  void SetClipping(Clipping value) { clipping = value, clipChanged = true; }
  const Vector4& BaseClip() const { return baseClip; }
  void SetBaseClip(const Vector4& region);
  Vector2 ClipOffset() const { return clipOffset; }
  void SetClipOffset(Vector2 offset);
  Vector2 ClipSoftness() const { return clipSoftness; }
  void SetClipSoftness(Vector2 value);
  Vector4 FinalClip() const;  // base plus offset; without clipping, the whole interface
  Vector2 ViewSize() const;
  std::array<Vector3, 4> WorldCorners() const;  // in the order of Widget::WorldCorners
  bool IsInside(const Vector3& world) const;    // checks parent clips too

  void SetDirty() { dirty = true; }
  void Refresh();  // rebuilds at once

  const std::vector<Widget*>& Widgets() const { return widgets; }  // in drawing order
  static const std::vector<Panel*>& All();                         // active panels
  static Maybe<Panel> Of(const Node* node);                        // the panel on or above `node`

  DrawOrder OrderOfContent() const override;
  const std::vector<Clip>* ClipsOfContent() const override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class Widget;
  friend class WidgetUpdate;
  REFLECTED(Panel);
  void Add(Widget* widget);
  void Remove(Widget* widget);
  void PlaceWidget(Widget* widget, const Matrix& fromWorld);  // updates the widget's visibility and transform
  void Write(Widget* widget);                                 // copies the widget's vertices to its batch
  static void RankAll();
  void CollectWidgets(const Node* above);
  void Build();
  void UpdateClips();
  bool UpdateOrigin();

  int depth = 0, startAt = -1;
  float alpha = 1;
  Clipping clipping = Clipping::None;
  Vector4 baseClip{0, 0, 300, 200};
  Vector2 clipOffset{0}, clipSoftness{4, 4};
  bool depthTest = false;  // hidden by nearer 3D objects

  bool dirty = true, unsorted = true, clipChanged = true;
  int rank = 0;  // drawing order among all panels
  std::uint32_t moves = 0, originOf = 0;
  Vector2 origin{0};
  std::vector<Widget*> widgets;
  std::vector<std::unique_ptr<Batch>> batches;
  std::size_t used = 0;  // batches in use
  std::vector<Clip> clips;
};
