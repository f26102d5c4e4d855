/*
 * Brings a test from the square into a singing room and puts a song into its queue. OpenOwnRoom
 * and EnterFirstRoom both pass through EnterTheHall, while EnterRoomOf skips the hall and enters
 * by a direct request. ChooseFirstSong and QueueFirstSong work on the window under kRoom, so such
 * a room must be open before they are called. For the fixture's whole life a clip stands in for
 * the microphone.
 */
#pragma once
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/microphone.hpp"
#include "engine/widgets/widgets.hpp"
#include "server/karaoke/anchors.hpp"
#include "tests/client/rooms/in_room.hpp"

// Tests that enter the singing rooms from the square, by taps.
struct AtKaraoke : InRoom {
  inline static const std::string kHall = "HallWindow/", kRoom = "SingWattingWindow/Container/",
                                  kStudio = "AnchorWaittingWindow/Container/";
  static constexpr int kSong = 20021;  // the first song in the list of hot songs

  AtKaraoke() {
    auto hum = AudioClip::Create("hum", 44100, 1, 44100);
    // One second of a constant 0.1 at 44100 samples a second, so that there is input which is not
    // silent.
    hum->Write(0, std::vector(44100, 0.1f));
    Microphone::StandIn(hum);
  }
  ~AtKaraoke() override { Microphone::StandIn(nullptr); }

  void EnterTheHall() {  // taps the hall's sign on the square
    const Vector3 sign = WaitFor("board_karaoke")->Position();
    // Stands on the ground 3 units before the sign: a sign at z = 10 puts her at z = 7.
    RoleManager::Instance().Self()->SetPosition({sign.x, 0, sign.z - 3});
    Seconds(1);
    Tap("sign_karaoke/Board");
    WaitFor(kHall + "BottomRight/Create");
  }
  void OpenOwnRoom(const std::string& password = "sesame") {
    EnterTheHall();
    Tap(kHall + "BottomRight/Create");
    Type("CreateKTVRoomWindow/Password", password);
    Tap("CreateKTVRoomWindow/Ensure");
    WaitFor(kRoom + "BottomRight/SelectSong");
  }
  void EnterFirstRoom(const std::string& tab, const std::string& window) {
    Seconds(3);  // until inhabitants have opened rooms
    EnterTheHall();
    Tap(kHall + "Left/Singing/" + tab);
    Seconds(1);
    TapFirstCell(kHall + "Page/Scroll View/Grid");
    WaitFor(window + "BottomRight/SelectSong");
  }
  void EnterRoomOf(Guest& anchor) {
    // Comes before the guest's request, so that the server already knows her as an anchor when she
    // creates an anchor's room.
    server.Do([&] { Server::Anchors::Appoint(server, anchor.usersn); });
    const auto hers = anchor.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>(
        [](auto& request) { request.roomkind = Qm::ROOMKIND::ROOMKIND_ANCHOR; });
    GameNetHandler::EnterRoomReq(hers->roominfo->roomno, "");
    WaitFor(kStudio + "BottomRight/SelectSong");
  }
  Node* FirstCell(const std::string& grid) {
    Seconds(0.5);
    return WaitFor(grid)->Get<Grid>()->ChildList().at(0);
  }
  void TapFirstCell(const std::string& grid) { Tap(PointOf(FirstCell(grid))); }
  void ChooseFirstSong() {
    const std::string shelf = "SingSelectSongWindow/";
    Tap(kRoom + "BottomRight/SelectSong");
    Node* cell = FirstCell(shelf + "Scroll View/Grid");
    Node* get = cell->Find("Download");
    Tap(PointOf(get->IsActive() ? get : cell));  // a tap on the button or on the cell fetches the song
    Until("the song's files", [&] { return cell->Find("StarRoot")->IsActive(); });
    Shot("karaoke_songs");
    Tap(shelf + "OK");
  }
  // Waits until the player is among the singers. Where no place in the queue is expected,
  // ChooseFirstSong is the one to call.
  void QueueFirstSong() {
    ChooseFirstSong();
    Until("the queue", [&] { return std::ranges::count(room().Singers, usersn); });
  }
};
