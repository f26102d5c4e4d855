#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/karaoke/voice/delay_probe.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/voice.hpp"
#include "engine/base/held.hpp"

class ReceiveAudioBuffer;
class Room;
namespace Qm {
class UDPClient;
}

// Base for sending and receiving a room's voice: packets, delay probe, and lag indicators.
class VoiceController : public LuaBehaviour, public Ears {
 public:
  using Packet = Qm::AudioUDPPackage;

  static bool IsValidPacket(const Packet& packet);  // checks its values
  int SingerId() const;                             // 0: none

  // Called on the encoder thread; the next two on the socket thread.
  void OnRecordAudio(const Bytes& buff, int length, int pos, int beginTime, int endTime);
  void OnReceiveUdpData(Args pars);
  void ReceiveCheckNet(const Bytes& buffer);

  Routine CheckNetDelay();
  void ShowNetDelayTip(int level);
  Routine ShowSingerDelay(int level);
  Routine CheckHideDelyTip();
  void OnPacketIAMKARes(const Bytes& stream);

  void OnDestroy() override;  // afterwards no other thread uses this object

  Held<Room> _room;

 protected:
  void SetRoom(std::shared_ptr<Room> room);  // call before anything else
  void ListenToRoom();
  void StartDelayCheck();
  bool StartMicrophone(VoidCallBack started, OnFloatChange loudness);
  void StopMicrophone();
  void Feed(const Packet& packet);  // passes `packet` to the receiver

  virtual void PreparePacket(const std::shared_ptr<Packet>&) {}  // on the encoder thread; may add data
  virtual void OnPacket(const Packet& packet) { Feed(packet); }  // on the socket thread, except in replays
  virtual void ShowSingersLag(int level) = 0;
  virtual void ShowOwnLag(bool shown) = 0;

  Held<ReceiveAudioBuffer> receiver;
  std::atomic<int> _recvTimes = 0;

 private:
  bool ReportsLag() const;
  Routine WarnIfUnheard();
  void Restart(RoutineHandle& running, Routine routine);

  Held<Qm::UDPClient> socket;
  DelayProbe probe;
  RoutineHandle probing, sdc, hiding;
  bool hasMicrophone = false;
  bool hasToldOfDamage = false;  // log once: there may be many
};
