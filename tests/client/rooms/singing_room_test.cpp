// Tests a room's karaoke state: seats, the queue of songs with its cells, and the link to the voice relay.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/udp_client.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/voice.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/rooms/waiting/room_song_item.hpp"
#include "client/rooms/waiting/tumbler_time_count.hpp"
#include "engine/widgets/label.hpp"
#include "tests/client/rooms/in_room.hpp"

using namespace Qm;

namespace {

// Juno is the master in slot 0, Ada (player 7) sits in slot 1. There is neither a scene nor a window.
struct SingingRoom : InRoom {
  SingingRoom() {
    Room::SetCurrentRoom(std::make_shared<Room>());
    auto& info = *(room().RoomInfo = std::make_shared<PacketRoomInfo>());
    info.roomkind = ROOMKIND::ROOMKIND_KTV;
    info.mastersn = usersn;
    // The index is the seat and the value is the slot sitting there; 255 marks a free seat. Slot 0
    // starts on seat 0.
    info.ktvpos = {0, 255, 255, 254};
    for (int id : {usersn, kAda}) {
      auto& slot = *room().Players.emplace_back(std::make_shared<Room::Slot>());
      slot.slotstate = SLOT_STATE::STATE_EXIST;
      (slot.baseinfo = std::make_shared<PacketBaseInfo>())->usersn = id;
    }
  }
  static constexpr int kAda = 7;
};

}  // namespace

TEST_F(SingingRoom, SeatsAndQueueFollowTheServerAndTheFirstSongDownloads) {
  ReceivePush<CS_PacketRoomSetPosRes>([](auto& push) { push.slot = 1, push.pos = EPOS::E_THIRD; });
  EXPECT_EQ(room().GetKtvIndex(1), 2);
  ReceivePush<CS_PacketChangeMasterRes>([](auto& push) { push.slot = 1; });
  // Ada's slot 1 was on seat 2 and takes seat 0 as the new master, so {0, 255, 1, 254} becomes
  // this list and slot 0 has no seat.
  EXPECT_EQ(room().RoomInfo->ktvpos, (std::vector{1, 255, 255, 254}));

  auto& songs = MusicManager::Instance();
  // This song must be a real one because its files get downloaded; the other songs serve only as
  // numbers.
  const int song = static_cast<int>(songs.AllSingSongs().back()->ID());
  // Three players but only two songs: the last player has no song to go with her.
  ReceivePush<CS_PacketRoomSonglistRes>(
      [&](auto& push) { push.usersn = {usersn, kAda, kAda}, push.musicid = {song, 2}; });
  for (int next : {10000, 3})
    ReceivePush<CS_PacketRoomSelectSongRes>([&](auto& push) { push.usersn = kAda, push.song = next; });
  ReceivePush<CS_PacketRoomDeleteSongRes>([](auto& push) { push.usersn = kAda; });
  // Left are the first song and 3, Ada's latest choice; her 2 and the 10000 are gone.
  EXPECT_EQ(room().Songs, (std::vector{song, 3}));
  EXPECT_EQ(room().downloadSong, song);
  Until("the end of the download", [&] { return room().downloadSong == 0; });
  EXPECT_TRUE(Common::ResourceManager::NeedDownloadFiles(SingSongData::Files(song)).empty());

  RoomSongItem cell(PrefabManager::Load("UI/waiting/song_item"));
  cell.SetData(1, usersn, song);
  EXPECT_TRUE(cell._delete->IsActive());
  room().RoomInfo->state = FIELD_STATE::FIELD_STATE_PLAYING;
  // The cell is filled again to take in the new state: during a round, the same row offers to skip
  // the song instead of deleting it.
  cell.SetData(1, usersn, song);
  EXPECT_TRUE(cell._next->IsActive() && !cell._delete->IsActive());
}

TEST_F(SingingRoom, TheVoiceLinkRetriesUntilTheRelayAnswers) {
  // The counter lives in the handler between calls. The first answer has port 0 and the second the
  // real one, so two requests are expected below.
  server.Replace<CS_PacketRoomGetUdpAddrReq>([asked = 0](Session& player, auto&) mutable {
    player.Send<CS_PacketRoomGetUdpAddrRes>([&](auto& answer) {
      answer.ip = "127.0.0.1";
      answer.port = asked++ ? player.server.Voices().Port() : 0;  // the voice relay is not ready at first
      answer.ticket = player.server.Voices().MakeTicket(player.usersn);
    });
  });
  room().OpenVoiceLink();
  Until("the relay", [] { return room().hasReceive.load(); });
  EXPECT_EQ(server.Received<CS_PacketRoomGetUdpAddrReq>().size(), 2u);
  room().RegetUdpAddr();  // contacts the relay with a new socket
  Until("the relay once more", [] { return room().hasReceive.load(); });

  Seconds(1);
  room()._udpServerPort = 9;  // no server answers on this port
  room().RegetUdpAddr();
  Seconds(2.3);
  // Four attempts in 2.3 seconds fit one every half second. The next step falls before 2.8 seconds
  // and starts the count over.
  EXPECT_EQ(room()._udpTryTimes, 4);
  Seconds(0.5);
  EXPECT_EQ(room()._udpTryTimes, 0);  // a new socket counts its attempts from 0
  // Keeps the room alive after it is no longer the current one, so that its closed link can be
  // checked.
  auto released = Room::CurrentRoom();
  Room::SetCurrentRoom(nullptr);
  EXPECT_FALSE(released->_udpClient);
  // Longer than one interval between attempts, so a retry still running would have its turn.
  Seconds(0.6);
}

TEST_F(SingingRoom, TumblerHoldersAreClearedWhenTimeRunsOut) {
  room().TumblersUsnLst = {usersn, kAda};
  Node* clock = new Node("Clock");
  // Added before the clock, which writes the time into it.
  auto* label = clock->Add<Label>();
  clock->Add<TumblerTimeCount>()->RefeshTime(3);
  Seconds(0.5);
  EXPECT_EQ(label->Text(), "00:00:02");
  // Only 2.5 of the 3 seconds have passed, but the clock counts whole seconds: 2.5 left reads as
  // 2, and 0.5 left as 0. The holders are set to 0 and the list keeps its length.
  Seconds(2);
  EXPECT_EQ(room().TumblersUsnLst, (std::vector{0, 0}));
}
