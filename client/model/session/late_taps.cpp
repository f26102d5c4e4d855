// A dead connection may go unnoticed for almost a minute. If a tap sends a request meanwhile, a notice shows
// that it is pending until the answer comes. Once the connection is known to be lost, a tap reconnects at
// once, with a window that says so.
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/net/ears.hpp"
#include "client/net/request_recorder.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/input/input.hpp"

namespace {

template <class... Requests>
bool IsOneOf(Frames::Ids ids) {
  return (
      (ids.id1 == static_cast<int>(Requests::kFamily) && ids.id2 == static_cast<int>(Requests::kMessage)) ||
      ...);
}

// Steps and note hits: applied before the server answers.
bool IsAppliedLocally(Frames::Ids asked) {
  using namespace Qm;
  return IsOneOf<CS_PacketRoomWalkReq, CS_PacketBabyWalkReq, CS_PacketGameInGameReq, CS_PacketSendComboReq,
                 CS_PacketSendShowtimeReq>(asked);
}

class LateTaps : public Component, public Ears {
 public:
  void OnEnable() override {
    RequestRecorder::others = [self = Ref(this)](Frames::Ids asked) {
      if (self) self->Await(asked);
    };
  }
  void OnDisable() override { Stop(); }
  void Update() override {
    const bool waits = HasTapped() || since;
    if (waits && !Client::Instance().tcpClient->IsConnected()) return Reconnect();
    constexpr double kPatience = 1.5;
    if (!since || Time::Real() < *since + kPatience) return;
    if (std::exchange(asksLine, true)) return plate->SetActive(true);
    since = Time::Real();  // asks with a ping, which is always answered
    Listen<Qm::CS_PacketLoginPingRes>([this](const Bytes&) { Stop(); });
    Client::Instance().ping();
  }

  Ref<Node> plate;

 private:
  bool HasTapped() {  // true shortly after a tap: a box acts only after closing
    constexpr double kClosing = 0.5;
    for (auto& touch : Input::Touches())
      if (touch.phase == TouchPhase::Ended) tapped = Time::Real();
    return Time::Real() - tapped < kClosing;
  }
  void Await(Frames::Ids asked) {
    if (since || !HasTapped() || IsAppliedLocally(asked)) return;
    since = Time::Real();
    Listen(static_cast<Qm::PacketID>(asked.id1), static_cast<Qm::PacketID2>(asked.id2),
           [this](const Bytes&) { Stop(); });
  }
  void Reconnect() {
    Stop();
    auto& session = GameNetHandler::Instance();
    if (session.isInGame) session.CheckIsConnect();
  }
  void Stop() {
    StopListening();
    since = std::nullopt;
    asksLine = false;
    if (plate) plate->SetActive(false);
  }
  double tapped = -1;
  std::optional<double> since;
  bool asksLine = false;
};

}  // namespace

CLASS(LateTaps, Component);
FIELDS(LateTaps, plate);
