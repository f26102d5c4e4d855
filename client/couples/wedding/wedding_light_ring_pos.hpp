#pragma once
#include "client/core/callbacks.hpp"
#include "client/world/scene/scene_input_receiver.hpp"

// A ring of light on a wedding's stage. A tap on it requests its part in the ceremony.
class WeddingLightRingPos : public SceneInputReceiver {
 public:
  Callback<void(Node*)> _clickcallback;
  Ref<Node> _text;  // shows the part's name

  void setHandle(Callback<void(Node*)> callback);
  void setState(bool shown);
  void _OnClick() override;
};
