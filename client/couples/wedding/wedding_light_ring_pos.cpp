/*
 * Passes taps on a scene object to a callback set from outside, and shows or hides its text.
 */
#include "client/couples/wedding/wedding_light_ring_pos.hpp"

CLASS(WeddingLightRingPos, SceneInputReceiver);
FIELDS(WeddingLightRingPos, _clickcallback, _text);
MAY_BE_NONE(WeddingLightRingPos, _clickcallback);

void WeddingLightRingPos::setHandle(Callback<void(Node*)> callback) {
  SCRIPTED(WeddingLightRingPos, setHandle, callback);
  _clickcallback = callback;
}

void WeddingLightRingPos::setState(bool shown) {
  SCRIPTED(WeddingLightRingPos, setState, shown);
  _text->SetActive(shown);
}

void WeddingLightRingPos::_OnClick() {
  SCRIPTED(WeddingLightRingPos, _OnClick);
  // Hands over the node, so one callback can tell several rings apart; until setHandle provides
  // one, taps do nothing.
  if (_clickcallback) _clickcallback(node);
}
