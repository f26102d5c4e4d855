#pragma once

// For a form whose record others change, too: shows what it has become, unless the player has changed it
// himself. `shown` is what the widget showed of it last.
template <class Widget, class Content>
void Follow(Widget& widget, Content& shown, const Content& kept) {
  if (widget.Value() != shown && widget.Value() != kept) return;
  widget.SetValue(kept);
  shown = widget.Value();  // it may hold less
}
