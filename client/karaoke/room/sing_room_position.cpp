/*
 * Shows the effect for a seat's state and turns a tap on the seat into a room message with the
 * seat's number, which Init sets. SetState switches both the effects and the collider, and
 * _OnClick asks the same TakesTaps rule again before it sends.
 */
#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "engine/physics/physics.hpp"

// The marker of a seat on the karaoke stage. States: content/scripts/rooms/singing.lua.
class SingRoomPosition : public SceneInputReceiver {
 public:
  void Init(int pos);
  void SetState(int state);
  void _OnClick() override;
  bool TakesTaps() const;

  std::vector<Ref<EffectTarget>> _effects;  // by state, from 1
  int _pos = 0, _curState = 0;
  float _clickTime = 0;
};

CLASS(SingRoomPosition, SceneInputReceiver);
FIELDS(SingRoomPosition, _effects, _pos, _curState, _clickTime);

void SingRoomPosition::Init(int pos) {
  SCRIPTED(SingRoomPosition, Init, pos);
  _pos = pos;
}

void SingRoomPosition::SetState(int state) {
  SCRIPTED(SingRoomPosition, SetState, state);
  // Setting the same state again does not restart its effect. As `_curState` begins at 0, a first
  // SetState(0) does nothing.
  if (std::exchange(_curState, state) == state) return;
  // State 2 shows `_effects[1]`. A state without an effect, such as 0, hides them all.
  for (int shownIn = 1; auto& effect : _effects) {
    if (shownIn++ == state)
      effect->ShowEffect(0);
    else
      effect->HideEffect();
  }
  node->Need<BoxCollider>()->SetEnabled(TakesTaps());  // else it would block taps on the player there
}

bool SingRoomPosition::TakesTaps() const {
  constexpr int kOthers = 1, kUnseen = 7;
  return _curState != kOthers && _curState != kUnseen;
}

void SingRoomPosition::_OnClick() {
  SCRIPTED(SingRoomPosition, _OnClick);
  constexpr float kBetweenTouches = 1;
  if (!TakesTaps()) return;
  const auto now = static_cast<float>(Time::Real());
  // A refused tap leaves `_clickTime` alone, so it does not prolong the wait: after a tap at 10.0,
  // one at 10.6 is refused and one at 11.1 is sent.
  if (now - _clickTime <= kBetweenTouches) return TopUI::Instance().ShowTip(Texts::kNotSoFast);
  _clickTime = now;
  ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_RoomPos, {_pos});
}
