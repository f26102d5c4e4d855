#include "client/core/client_msg_dispatcher.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "engine/widgets/interface.hpp"

// Zooms a room's camera by pinching or the mouse wheel. Sits on the scene's root.
class SceneZoom : public Component {
 public:
  void Update() override;

 private:
  float spread = 0;  // distance of the two fingers, layout units; 0: none
};

CLASS(SceneZoom, Component);

namespace {

// Returns the distance of two fingers on the scene, else 0. Makes their touches drags, not taps.
float FingerDistance() {
  std::vector<InterfaceTouch*> fingers;
  for (auto& touch : Input::Touches()) {
    auto& finger = InterfaceCamera::GetTouch(touch.finger);
    if (finger.isDown && SceneInputReceiver::BelongsToScene(finger.pressed.get())) fingers.push_back(&finger);
  }
  if (fingers.size() != 2) return 0;
  for (auto* finger : fingers) finger->isDrag = true;
  return glm::distance(fingers[0]->position, fingers[1]->position) * InterfaceRoot::PixelSize();
}

}  // namespace

void SceneZoom::Update() {
  constexpr float kNotch = 25;  // layout units of pinching per wheel notch
  const float before = std::exchange(spread, FingerDistance());
  const float way = (before > 0 && spread > 0 ? spread - before : 0) + kNotch * SceneInputReceiver::Wheel();
  if (way != 0) ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_ScaleCamera, {way});
}
