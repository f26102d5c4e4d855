#pragma once
#include "engine/widgets/interface.hpp"
#include "engine/widgets/widget.hpp"

ENUM(BarDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom);

// Shows a value from 0 to 1: the foreground covers that share of the background.
class ProgressBar : public Component {
 public:
  CallbackList<> onChange;
  static Maybe<ProgressBar> Current();  // the bar whose handler runs, else none
  float Value() const { return value; }
  void SetValue(float share);  // clamps; reports changes
  float GetAlpha() const;
  void SetAlpha(float alpha);
  Maybe<Widget> Background() const { return background.get(); }
  Maybe<Widget> Foreground() const { return foreground.get(); }
  void SetForeground(Widget* widget) { foreground = widget, Show(); }
  int steps = 0;  // number of snap values
  void SetDirection(BarDirection value) { direction = value, Show(); }
  void AddChange(Callback<void()> handler) { onChange.Add(std::move(handler)); }
  void SetChange(Callback<void()> handler) { onChange.Set(std::move(handler)); }

  void Start() override;

 protected:
  REFLECTED(ProgressBar);
  virtual void Show();
  void NotifyChange();
  float value = 1;
  Ref<Widget> background, foreground, thumb;
  BarDirection direction = BarDirection::LeftToRight;
  bool IsAcross() const {
    return direction == BarDirection::LeftToRight || direction == BarDirection::RightToLeft;
  }
  void Stretch(float from, float to);
  int fullLength = -1, shownLength = 0;
};

// A draggable progress bar.
class Slider : public ProgressBar, public DragReceiver {
 public:
  CallbackList<> onDragFinished;
  void OnPress(bool down) override;
  void OnDrag(Vector2 pixels) override;

 protected:
  virtual void MoveTo(Vector2 screenPoint);
  float ShareAt(Vector2 screenPoint) const;
};

// Shows which part of a list is visible.
class ScrollBar : public Slider {
 public:
  float BarSize() const { return barSize; }  // 0 to 1
  void SetBarSize(float share);

 protected:
  REFLECTED(ScrollBar);
  void Show() override;
  void MoveTo(Vector2 screenPoint) override;
  float barSize = 1;
};
