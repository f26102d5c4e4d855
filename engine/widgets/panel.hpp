#pragma once
#include "engine/widgets/widget.hpp"

ENUM(Clipping, None, Soft, Hard);

// Draws the widgets below it in a few batches, and may clip them. A panel lies in front of the one that it
// stands in.
class Panel : public Component, public Fadeable, public DrawPlace {
 public:
  int Depth() const { return depth; }  // orders the panels that stand in the same one
  void SetDepth(int value);
  // A place in the drawing order that overrules the depth: 0 is the very back, -1 none.
  int StartAt() const { return startAt; }
  void SetStartAt(int value);
  float GetAlpha() const override { return alpha; }
  void SetAlpha(float value) override;
  bool FadesChildren() const override { return true; }

  bool takesTaps = true;  // else a tap on it ends there, and does nothing: its window closes

  // Clipping. Regions are centre x, centre y, width, height in the panel's space.
  bool Clips() const { return clipping != Clipping::None; }
  void SetClipping(Clipping value) { clipping = value, clipChanged = true; }
  const Vector4& BaseClip() const { return baseClip; }
  void SetBaseClip(const Vector4& region);
  Vector2 ClipOffset() const { return clipOffset; }
  void SetClipOffset(Vector2 offset);
  Vector2 ClipSoftness() const { return clipSoftness; }
  void SetClipSoftness(Vector2 value);
  Vector4 FinalClip() const;  // the base moved by the offset; without clipping the whole interface
  Vector2 ViewSize() const;
  std::array<Vector3, 4> WorldCorners() const;  // as those of widgets
  bool IsInside(const Vector3& world) const;    // of this and all clips above it

  void SetDirty() { dirty = true; }
  void Refresh();  // rebuilds at once

  const std::vector<Widget*>& Widgets() const { return widgets; }  // in drawing order
  static const std::vector<Panel*>& All();                         // active ones
  static Maybe<Panel> Of(const Node* node);                        // on it or above it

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
  void Locate(Widget* widget, const Matrix& fromWorld);  // finds out whether and where it is seen
  void Write(Widget* widget);                            // its vertices into its batch
  static void RankAll();
  void Stack(const Node* above);
  void Build();
  void UpdateClips();
  bool FindOrigin();

  int depth = 0, startAt = -1;
  float alpha = 1;
  Clipping clipping = Clipping::None;
  Vector4 baseClip{0, 0, 300, 200};
  Vector2 clipOffset{0}, clipSoftness{4, 4};
  bool depthTest = false;  // hidden by nearer things of the 3D scene

  bool dirty = true, unsorted = true, clipChanged = true;
  int rank = 0;  // among all panels
  std::uint32_t moves = 0, originOf = 0;
  Vector2 origin{0};
  std::vector<Widget*> widgets;
  std::vector<std::unique_ptr<Batch>> batches;
  std::size_t used = 0;  // of the batches
  std::vector<Clip> clips;
};
