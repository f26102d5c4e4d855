/*
 * Carries voice both ways between a room and its socket. Recorded blocks become packets in
 * OnRecordAudio and leave at once on the encoder thread; arriving ones pass through
 * OnReceiveUdpData, IsValidPacket and OnPacket to the receiver on the socket thread. Beside this,
 * CheckNetDelay sends probes over the same socket and turns their echoes into a lag level, which
 * is shown here and, from some clients, reported to the server for the others. SetRoom supplies
 * the socket and receiver that all of this uses.
 */
#include "client/karaoke/voice/voice_controller.hpp"

#include "client/core/helper.hpp"
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/net/udp_client.hpp"
#include "client/protocol/messages/voice.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/time.hpp"

CLASS(VoiceController, LuaBehaviour);
FIELDS(VoiceController, _room);
FIELDS(Room, _micRecord, _receiveAudioBuffer);
MAY_BE_NONE(Room, _micRecord);
MAY_BE_NONE(Room, _receiveAudioBuffer);
METHODS(VoiceController, OnRecordAudio, OnReceiveUdpData, ReceiveCheckNet);  // called on other threads

using Qm::ROOMKIND;

namespace {

constexpr double kSignSeconds = 2;
constexpr int kHeavyLag = 2;
constexpr float kLongestSong = 3600;

// Returns a steady time for probes: setting the phone's clock is no lag.
double Now() {
  // Reads the clock once and then adds real time. If the first call finds 5,000 seconds on the
  // clock and 20 of real time, start is 4,980; ten seconds later the result is 5,010, whatever the
  // clock says by then.
  static const double start = static_cast<double>(Time::Utc()) / 1000 - Time::Real();
  return start + Time::Real();
}

Routine WaitRealSeconds(double seconds) {
  for (const double end = Time::Real() + seconds; Time::Real() < end;) co_await NextFrame();
}

}  // namespace

void VoiceController::SetRoom(std::shared_ptr<Room> room) {
  _room = std::move(room);
  if (!_room) return;
  // Fetched once: if the room gets another socket or receiver later, SetRoom must be called again.
  socket = _room->_udpClient;
  receiver = _room->_receiveAudioBuffer;
}

void VoiceController::ListenToRoom() {
  Listen(MH_Room, MA_RcvUdpBuffer, {this, &VoiceController::OnReceiveUdpData});
  Listen<Qm::CS_PacketIAMKARes>({this, &VoiceController::OnPacketIAMKARes});
}

void VoiceController::OnDestroy() {
  // Listening ends first, because Feed reads `receiver` on the socket thread and must not run
  // while it is dropped.
  StopListening();
  StopMicrophone();
  receiver = nullptr;
}

int VoiceController::SingerId() const {
  if (!_room) return 0;
  // In a KTV room the first in the list sings; in other kinds it is the anchor.
  if (_room->RoomInfo->roomkind == ROOMKIND::ROOMKIND_KTV)
    return _room->Singers.empty() ? 0 : _room->Singers.front();
  return _room->anchorInfo ? _room->anchorInfo->usersn : 0;
}

// Packets

bool VoiceController::StartMicrophone(VoidCallBack started, OnFloatChange loudness) {
  if (!_room || !_room->_micRecord) return false;
  if (!_room->_micRecord->StartRecord(started, loudness, {this, &VoiceController::OnRecordAudio}))
    return false;
  Run(WarnIfUnheard());
  return hasMicrophone = true;
}

Routine VoiceController::WarnIfUnheard() {
  constexpr float kRelayPatience = 3, kTipSeconds = 3;
  // Gives the relay three seconds to answer. The microphone may be off again by then, hence the
  // test below.
  co_await Seconds(kRelayPatience);
  if (hasMicrophone && !_room->hasReceive)
    TopUI::Instance().ShowTip(Helper::GetLanguage("sing_unheard"), kTipSeconds);
}

void VoiceController::StopMicrophone() {
  // A second call does nothing. _room needs no test, since hasMicrophone is set only after
  // StartMicrophone found a room.
  if (std::exchange(hasMicrophone, false) && _room->_micRecord) _room->_micRecord->StopAndSettle();
}

void VoiceController::OnRecordAudio(const Bytes& buff, int length, int pos, int beginTime, int endTime) {
  auto packet = std::make_shared<Packet>();
  packet->buffer = Bytes(buff.substr(0, static_cast<std::size_t>(length)));
  packet->length = length;
  packet->pos = pos;
  packet->begin = beginTime;
  packet->end = endTime;
  // Comes before Encode, so that what a derived class adds is sent along.
  PreparePacket(packet);
  const Bytes datagram(packet->Encode());
  if (socket) socket->Send(datagram, static_cast<int>(datagram.size()));
}

bool VoiceController::IsValidPacket(const Packet& packet) {
  // Also rejects NaN, for which the comparison is false, and infinity.
  auto isTime = [](float seconds) { return std::abs(seconds) < kLongestSong; };
  auto isLoudness = [&](auto& read) { return read && isTime(read->time) && std::isfinite(read->value); };
  return packet.buffer && packet.length > 0 && packet.length == std::ssize(*packet.buffer) &&
         packet.pos >= 0 && packet.begin >= 0 && packet.end > packet.begin && isTime(packet.time) &&
         std::ranges::all_of(packet.voices, isLoudness);
}

void VoiceController::OnReceiveUdpData(Args pars) {
  const auto bytes = pars.Get<Bytes>(0);
  // Echoes of probes share the socket with voice and are told by their size. They do not count in
  // _recvTimes, whereas damaged packets do.
  if (pars.Get<int>(1) == DelayProbe::kSize) return ReceiveCheckNet(bytes);
  ++_recvTimes;
  Held<Packet> packet;
  try {
    packet = Message::Read<Packet>(bytes);
  } catch (const DamagedMessage& error) {
    if (!std::exchange(hasToldOfDamage, true)) LogError(Format("A packet of voice: {0}", error.what()));
    return;
  }
  if (IsValidPacket(*packet)) RunGuarded("A packet of voice", [&] { OnPacket(*packet); });
}

void VoiceController::Feed(const Packet& packet) {
  if (receiver) receiver->ReceiveData(*packet.buffer, packet.length, packet.pos, packet.begin, packet.end);
}

// Network lag

void VoiceController::Restart(RoutineHandle& running, Routine routine) {
  // Without this, an older routine would hide a newer sign too early: shown at 0 and again at 1.5
  // seconds, it would vanish at 2 instead of 3.5.
  if (running) Routines::Stop(running);
  running = Run(std::move(routine));
}

void VoiceController::StartDelayCheck() { Restart(probing, CheckNetDelay()); }

void VoiceController::ReceiveCheckNet(const Bytes& buffer) { probe.RecordEcho(buffer, Now()); }

Routine VoiceController::CheckNetDelay() {
  SCRIPTED_ROUTINE(VoiceController, CheckNetDelay);
  while (true) {
    co_await Seconds(DelayProbe::kEverySeconds);
    // Skips the round while the player is in another room, but keeps the loop alive.
    if (!socket || Room::CurrentRoom() != _room) continue;
    // Judges the earlier probes before the next one is sent.
    if (const int level = probe.Level()) ShowNetDelayTip(level);
    socket->Send(probe.Next(RoleManager::Instance().UID(), Now()), DelayProbe::kSize);
  }
}

bool VoiceController::ReportsLag() const {
  // In an anchor's room each client reports its own lag; elsewhere only the singer does.
  return _room->RoomInfo->roomkind == ROOMKIND::ROOMKIND_ANCHOR ||
         SingerId() == RoleManager::Instance().UID();
}

void VoiceController::ShowNetDelayTip(int level) {
  SCRIPTED(VoiceController, ShowNetDelayTip, level);
  if (ReportsLag()) {
    Client::Send<Qm::CS_PacketIAMKAReq>([&](auto& report) { report.level = level; });
    Restart(sdc, ShowSingerDelay(level));
  }
  // Level 1 goes no further than the singer's sign; the listener's own sign needs level 2.
  if (level != kHeavyLag || !_room->hasReceive) return;  // an unreachable relay is no lag
  ShowOwnLag(true);
  Restart(hiding, CheckHideDelyTip());
}

void VoiceController::OnPacketIAMKARes(const Bytes& stream) {
  SCRIPTED(VoiceController, OnPacketIAMKARes, stream);
  // A client that reports lag already shows its own measurement, so it ignores what the server
  // passes on.
  if (!_room || ReportsLag()) return;
  // Limits a level from outside to what the sign knows: 5 becomes 2, and -1 becomes 0.
  Restart(sdc,
          ShowSingerDelay(std::clamp(Message::Read<Qm::CS_PacketIAMKARes>(stream)->level, 0, kHeavyLag)));
}

Routine VoiceController::ShowSingerDelay(int level) {
  SCRIPTED_ROUTINE(VoiceController, ShowSingerDelay, level);
  ShowSingersLag(level);
  co_await WaitRealSeconds(kSignSeconds);
  ShowSingersLag(0);
}

Routine VoiceController::CheckHideDelyTip() {
  SCRIPTED_ROUTINE(VoiceController, CheckHideDelyTip);
  co_await WaitRealSeconds(kSignSeconds);
  ShowOwnLag(false);
}
