#pragma once
#include "client/core/callbacks.hpp"
#include "client/world/scene/scene_input_receiver.hpp"

// A ring of light on the stage of a wedding. A tap on it requests its part.
class WeddingLightRingPos : public SceneInputReceiver {
 public:
  Callback<void(Node*)> _clickcallback;
  Ref<Node> _text;  // names the part

  void setHandle(Callback<void(Node*)> callback);
  void setState(bool shown);
  void _OnClick() override;
};
