#pragma once

// For a form whose record others also change: shows the new value, unless the player has edited the field.
// `shown` is the value that it showed last.
template <class Widget, class Content>
void Follow(Widget& widget, Content& shown, const Content& kept) {
  if (widget.Value() != shown && widget.Value() != kept) return;
  widget.SetValue(kept);
  shown = widget.Value();  // may be truncated
}
