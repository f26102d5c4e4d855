// Plays an evening of singing, by taps from the square and back.
#include "client/core/dir_container.hpp"
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/voice.hpp"
#include "engine/net/sockets.hpp"
#include "engine/sound/codecs.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/player/players.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/client/karaoke/sung_recording.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/server/raw_connection.hpp"

using namespace Qm;

namespace {

// A second player with its own connections; counts the voice packets that arrive.
struct SecondPlayer {
  // Signs in, becomes a player, enters the singer's room and then joins its voice relay. The order
  // matters: the room is entered as the new player, and the relay request names no room, so it
  // follows the entry. The answer supplies the port and ticket that the socket needs.
  SecondPlayer(GameServer& server, int juno, int room, const std::string& password) : line(server.Port()) {
    line.EnterAsGuest(1, "fedcba9876543210");
    int usersn = 0;
    server.Do([&] {
      // Picks the session that is neither an inhabitant nor Juno, which leaves this connection.
      // The new player gets Juno's channel, so that both are in the same one when the room is
      // entered.
      for (Session* player : server.Players())
        if (!player->isInhabitant && player->usersn != juno) {
          usersn = Server::Players::Make(*player, "Ada").usersn;
          player->channel = server.FindPlayer(juno)->channel;
        }
    });
    line.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) {
      request.roomno = room;
      request.passwd = password;
    });
    const auto relay = line.Ask<CS_PacketRoomGetUdpAddrRes, CS_PacketRoomGetUdpAddrReq>();
    // Only datagrams of more than 100 bytes count as voice, so short replies don't raise the
    // number.
    ears.emplace(
        loop, "127.0.0.1", relay->port,
        UdpSocket::Events{.received = [this](std::string_view bytes) { heard += bytes.size() > 100; },
                          .failed = [](auto&) {}});
    // The first datagram introduces the listener: the bytes of usersn in the machine's own order,
    // followed directly by the ticket.
    ears->Send(std::string(reinterpret_cast<const char*>(&usersn), sizeof usersn) + *relay->ticket);
  }
  ~SecondPlayer() { ears->Close(); }

  // Members are destroyed in reverse order, so the socket goes before the loop it was built on,
  // and heard outlives both. It is atomic because the socket's callback raises it while the test
  // reads it.
  std::atomic<int> heard = 0;
  RawConnection line;
  SocketLoop loop;
  std::optional<UdpSocket> ears;
};

struct KaraokeJourney : InSong {
  static constexpr int kToneAt = 5;  // seconds from the song's start to the test tone

  // Makes a mono clip of 20 seconds and writes one second of a sine wave into it, from second 5 to
  // second 6. The export can then be checked for the tone at the right time and for its absence
  // around it.
  static std::shared_ptr<AudioClip> MakeTone() {
    constexpr int kRate = SungRecording::kRate;
    auto clip = AudioClip::Create("tone", 20 * kRate, 1, kRate);
    std::vector<float> tone(kRate);
    for (int i = 0; i < kRate; ++i)
      tone[i] = 0.3f * static_cast<float>(std::sin(2 * std::numbers::pi * SungRecording::kTone * i / kRate));
    clip->Write(kToneAt * kRate, tone);
    return clip;
  }
  // Call it from inside a room where somebody else sings. Waiting for played samples, not just
  // received ones, makes sure that the player leaves while the voice is sounding.
  void LeaveDuringTheSong(const std::string& screen) {
    Until("her voice", [&] { return room()._receiveAudioBuffer->Player()->PlayedSamples() > 0; }, 60);
    Tap(screen + "TopLeft/Return");
    Tap("MessageBoxWindow/Mask/Background/OK");
    WaitFor(kHall + "BottomRight/Create");
  }
};

}  // namespace

TEST_F(KaraokeJourney, ASecondPlayerHearsTheSingerAndTheExportHasTheVoice) {
  OpenOwnRoom();
  SecondPlayer ada(server, usersn, room().RoomInfo->roomno, "sesame");
  QueueFirstSong();
  // Replaces the microphone before the song begins, so that the clip's tone can fall at kToneAt in
  // the song.
  Microphone::StandIn(MakeTone());
  Begin();
  // Second 9 is well past the tone, so the recording holds all of it and Ada has had time to hear
  // several packets.
  PlayUntil(9);
  EXPECT_GT(ada.heard, 5);
  Tap(kPads + "StopSong");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("DanceResultWindow/Buttons/Save");
  UIManager::CloseWindow("MessageBoxWindow");
  Tap("DanceResultWindow/Buttons/OK");
  Until("the room", [&] { return Reaches(kRoom + "TopLeft/Return"); });
  Tap(kRoom + "TopLeft/Return");
  Tap(kHall + "TopLeft/Back");

  const LibraryTaps library{*this};
  library.Enter();
  Shot("sung_recording");
  library.Tap(0, "/Right/Share");
  Shot("exporting");
  // Exporting a whole recording takes far longer than opening a window, hence the large limit.
  WaitFor("SelectSharePlatform", 3000);
  Shot("exported");
  const std::string museum = DirContainer::Instance().museum();
  auto song = SoundReader(*Files::Read(museum + "/" + Files::List(museum, ".mp3").at(0))).ReadAll();
  // The tone lasts from 5 to 6 seconds. It must be strong at 5.35 and nearly absent at 4.4 and
  // 6.25, which checks the timing of the voice in the mix as well as its presence.
  EXPECT_GT(ToneStrength(song, kToneAt + 0.35), 5000);
  for (double silent : {kToneAt - 0.6, kToneAt + 1.25}) EXPECT_LT(ToneStrength(song, silent), 500);
}

TEST_F(KaraokeJourney, APlayerHearsAnInhabitantAndPaysAnAnchorForASong) {
  EnterFirstRoom("Karaoke", kRoom);
  Seconds(4);
  Shot("inhabitants_room");
  WaitForTheRound();
  LeaveDuringTheSong(kScreen);

  const std::string shelf = "AnchorSelectSongWindow/", screen = "AnchorSingWindow/Container/";
  // Read before anything is ordered, as both later checks of the price compare with this balance.
  const int diamonds = RoleManager::Instance().SelfData()->Diamond;
  Tap(kHall + "Left/Singing/Anchors");
  Seconds(1);
  Shot("anchors");
  TapFirstCell(kHall + "Page/Scroll View/Grid");
  Tap(kStudio + "BottomRight/SelectSong");
  TapFirstCell(shelf + "Scroll View/Grid");
  Shot("anchor_songs");
  Tap(shelf + "OtherOK");
  song = WaitFor(screen + "LyricController", 60)->Get<SingController>();
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, diamonds - room().anchorInfo->mcash);
  EXPECT_EQ(Text(screen + "Top/LabelSceneName"), "Juno");
  EXPECT_EQ(Text("AnchorSingWindow/Anchor"), room().GetRoleData(room().RoomInfo->mastersn)->nick);
  PlayUntil(13);
  Tap(screen + "LifeBg/ButtonLike");
  Tap(screen + "LifeBg/ButtonLike");
  Shot("anchor_sings");
  // Waits for the first packet before counting, since a count right after the taps could still be
  // zero. Two quick taps must give one praise.
  Until("her praise", [&] { return !server.Received<CS_PacketRoomPraiseReq>().empty(); });
  EXPECT_EQ(server.Received<CS_PacketRoomPraiseReq>().size(), 1u);

  WaitFor(kStudio + "BottomRight/SelectSong", 120);
  Until("the count of her songs", [&] { return room().anchorSingTimes.contains(kSong); });
  Tap(kStudio + "BottomRight/SelectSong");
  TapFirstCell(shelf + "Scroll View/Grid");
  Shot("anchor_songs_sung");
  Tap(shelf + "OtherOK");
  Tap(kStudio + "TopRight/PlayersContainer/BG/Scroll View/SongGrid/00/ButtonDelete");
  Until("her diamonds", [&] { return room().anchorSongList.empty(); });
  // The emptied queue and the new balance may not arrive together, so the balance gets another
  // second.
  Seconds(1);
  // The song deleted from the queue must cost nothing in the end. With 100 diamonds and a price of
  // 10, the balance is 90 after the first song and must be 90 again here.
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, diamonds - room().anchorInfo->mcash);
  Tap(kStudio + "TopLeft/Return");
  Tap(kHall + "TopLeft/Back");
  WaitFor("CommunityWindow");
}

TEST_F(KaraokeJourney, AnAnchorSingsARequestedSongAndStopsIt) {
  server.Do([&] {
    // The appointment comes before the hall is entered, because the test goes on to the anchor's
    // own studio from there.
    Server::Anchors::Appoint(server, usersn);
    server.FindPlayer(usersn)->Ask<CS_PacketAmIZhuboReq>(0);
  });
  EnterTheHall();
  Tap(kHall + "Left/Singing/MyRoom");
  WaitFor(kStudio + "BottomRight/Setting");
  Guest ada(server, "Ada");
  Join(ada);
  ada.Send<CS_PacketAchorAddsongReq>([](auto& request) { request.musicid = 20028; });
  room().AnchorInviteShow(ada.usersn);
  Tap(kStudio + "BottomRight/Begin");  // starts a song that has to be downloaded first
  const std::string screen = "AnchorSingWindow/Container/";
  song = WaitFor(screen + "LyricController", 60)->Get<SingController>();
  PlayUntil(9);
  Shot("own_anchor_song");
  EXPECT_TRUE(Microphone::IsRecording());
  // ktvpos holds places in the room and not user numbers, so Ada's number goes through IDSlot
  // before the comparison.
  EXPECT_EQ(room().RoomInfo->ktvpos[1], room().IDSlot(ada.usersn));
  Tap(screen + "BottomRight/Normal/StopSong");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(kStudio + "BottomRight/SelectSong");
  // Stopping the song must also take it off the queue, or it would still be waiting in the studio.
  Until("an empty queue", [] { return room().anchorSongList.empty(); });
  Tap(kStudio + "TopLeft/Return");
  WaitFor(kHall + "BottomRight/Create");
  // The microphone was recording during the song, so this shows that leaving has released it.
  EXPECT_FALSE(Microphone::IsRecording());
}
