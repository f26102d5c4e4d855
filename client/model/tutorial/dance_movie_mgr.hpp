#pragma once
#include "client/model/records/dance_recorder.hpp"
#include "client/model/tutorial/dance_movie_config_cell.hpp"
#include "client/net/client.hpp"
#include "client/net/ears.hpp"

// A tutorial is a recording shipped with the game, played back as if the player had danced it. This class
// makes the player's copy and tracks playback.
class DanceMovieMgr : public Singleton<DanceMovieMgr>, public Ears {
 public:
  using GameType = DanceMovieConfigCell::GameType;
  using Items = std::vector<std::shared_ptr<Qm::PacketItemInfo>>;
  DanceMovieMgr();

  GameType gamemovietype = GameType::dance;  // current or next tutorial
  bool IsPlaying = false;
  bool IsGuide = false;            // part of the beginner's guide; cannot be left
  bool _isqiangzhiyindao = false;  // started by the forced guide

  void MinePacketUserInfoRecv(std::shared_ptr<Qm::PacketUserInfo> me);
  // Makes the player's copy of the recording. Without the player's record, requests that first.
  void ConverLocalRecordData();
  void ConverLocalRecordData(std::shared_ptr<Qm::PacketUserInfo> me);
  void ConverLocalRecordData(std::shared_ptr<Qm::PacketSlotUserInfo> me);
  void ConverLocalRecordData(std::shared_ptr<Qm::PacketBaseInfo> baseinfo, Items iteminfo,
                             std::shared_ptr<Qm::PacketGuildInfo> guildinfo);
  void Play();                               // plays the copy, if there is one
  void Start(GameType type, bool isForced);  // makes the copy and plays it, after leaving the room
  void Stop() { IsPlaying = IsGuide = false; }

  Held<Qm::RoomInfoRecord> GetRoomInfo(ByteReader& stream);
  std::string getSavePath();

 private:
  void PutPlayerIntoRecording(std::shared_ptr<Qm::PacketBaseInfo> baseinfo, Items iteminfo,
                              std::shared_ptr<Qm::PacketGuildInfo> guildinfo);
  void onGetSelfInfo(const Bytes& ms);
  void AppReset(Args pars);

  Held<Qm::PacketUserInfo> _mine;
};
