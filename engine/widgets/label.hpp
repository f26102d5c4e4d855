#pragma once
#include "engine/widgets/widget.hpp"
#include "engine/widgets/widget_text.hpp"

ENUM(Overflow, ShrinkContent, ClampContent, ResizeFreely, ResizeHeight);
ENUM(TextEffect, None, Shadow, Outline);

// A text. Mark-up: [RRGGBB] or [RRGGBBAA] colours until [-], [xx] sets the alpha, [url=v]shown[/url], and
// symbols. It is laid out as soon as it is set, also on a hidden template.
class Label : public Widget {
 public:
  const std::string& Text() const { return text; }
  virtual void SetText(const std::string& value);

  const std::shared_ptr<Font>& GetFont() const { return font; }
  void SetFont(std::shared_ptr<Font> value);
  int FontSize() const { return fontSize; }
  void SetFontSize(int value);
  int SpacingX() const { return spacingX; }
  void SetSpacingX(int value);
  int SpacingY() const { return spacingY; }
  void SetSpacingY(int value);
  Alignment GetAlignment() const { return alignment; }
  void SetAlignment(Alignment value);
  Overflow GetOverflow() const { return overflow; }
  void SetOverflow(Overflow value);
  void SetMaxLines(int value);  // 0: any number

  TextEffect Effect() const { return effect; }
  void SetEffect(TextEffect value);
  void SetEffectColor(Color value);
  void SetApplyGradient(bool value);
  void SetGradientTop(Color value);
  void SetGradientBottom(Color value);
  void SetMarkup(bool value);

  const std::string& ProcessedText() const;  // with line breaks, and shortened if needed
  Vector2 PrintedSize() const;
  std::string UrlAt(const Vector3& world) const;  // the link at `world`, or ""
  std::string GetUrlAtPosition(Vector3 world) const { return UrlAt(world); }
  int IndexAtPoint(const Vector3& world) const;  // index into the processed text, in UTF-16 units
  void ApplyOffset(
      std::vector<Vector3>& verts) const;  // from the text's upper left corner to the node's space

  // Steps that subclasses can override.
  virtual void ProcessText(
      std::vector<int>* lineStarts = nullptr);  // lays out; `lineStarts` gets the wrap positions
  virtual void UpdateWidgetText() const;
  virtual std::shared_ptr<FontSymbol> MatchSymbol(std::u32string_view, std::size_t) const { return nullptr; }

  void SetSize(int width, int height) override;
  void MakePixelPerfect() override;
  void Wake() override;
  void OnInit() override;
  void OnDisable() override;
  bool SnapsToPixels() const override { return true; }
  void OnFill(Geometry& geometry) override;
  static const std::vector<Label*>& Live();  // all enabled labels

 protected:
  void SetTextDirectly(const std::string& value,
                       std::vector<int>* lineStarts = nullptr);  // bypasses overrides
  std::shared_ptr<Font> font;

 private:
  REFLECTED(Label);
  template <class T>
  void Set(T& field, const T& value);  // sets a field, then lays out
  template <class T>
  void SetAndRedraw(T& field, const T& value);
  void Refresh();
  void Ready() const;
  void Resize(int width, int height);
  void EndInDots();
  void SetRegionToWidth() const;
  Vector2 TextOffset() const;
  std::string text;
  int fontSize = 20, spacingX = 0, spacingY = 0, maxLines = 0;
  Alignment alignment = Alignment::Automatic;
  Overflow overflow = Overflow::ShrinkContent;
  TextEffect effect = TextEffect::None;
  Color effectColor{0, 0, 0, 1};
  float effectDistance = 1;
  bool applyGradient = false, markup = true, useSymbols = true;
  Color gradientTop, gradientBottom{0.7f, 0.7f, 0.7f, 1};

  mutable bool stale = true;  // needs a layout: fields changed without a setter
  std::string processed;
  Vector2 printed{0};
  int finalSize = 0;  // font size after shrinking
  bool processing = false;
};
