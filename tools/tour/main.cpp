// tour PICTURES: takes pictures of all that follows the first evening (tools/journey/journeys.hpp), once
// each; with "" it is only a test (cmake/parts.cmake). The server runs in the same process, so that Juno
// gets rich, engaged and married within minutes.
#include "client/common.hpp"

#include <unistd.h>

#include <cstdio>

#include "client/chat/chat_sender.hpp"
#include "client/karaoke/round/sing_controller.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/resources/downloader.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/microphone.hpp"
#include "engine/widgets/widgets.hpp"
#include "server/couples/couples.hpp"
#include "server/player/players.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/live/recorded_round.hpp"
#include "tools/live/wedding_day.hpp"

namespace {

using namespace Qm;

// The stops of the tour, to be called in the order of ShowAll. They leave the player in the
// community, where the next one starts, except for RaiseABaby, which ends in the couple's house.
// Taps by path first clear away reward windows that would cover the button.
struct Tour : LiveGame {
  Tour(const std::string& home, const std::string& pictures)
      : LiveGame({.home = home, .pictures = pictures, .draws = true}) {
    // Starts from the number of pictures already in the folder: with 12 there, shots begins at 12.
    shots = static_cast<int>(Files::List(pictures, ".png").size());
    // Money and the pup must be there before the first stop, as must the ids of the two
    // inhabitants, which later stops use.
    server.Do([&] {
      constexpr int kGold = 60'000, kDiamonds = 600, kPup = 24011;
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, kGold);
      Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, kDiamonds);
      Server::Bag::Give(server, usersn, kPup, 1);
      theo = Server::Players::Find(server, "Theolo");
      kofi = Server::Players::Find(server, "Kofimbo");
    });
  }
  // Closes the reward windows, which open as soon as the player is free.
  void CloseRewards() {
    for (const std::string window : {"RoleLevelUpWindow", "CommonRewardWindow"}) {
      Until("the gifts", [&] { return !Sees("HeartGiftWindow"); });
      // Rewards can queue up, so this taps until the window stays away for a second. It calls the
      // base's Tap because the override would call CloseRewards again without end.
      while (Sees(window)) {
        LiveGame::Tap(window + "/Board/Ok");
        Seconds(kMoveIn);
      }
    }
  }
  // Helpers that get the tour as a LiveGame and tap by path come through here too. The override
  // would hide the base's other forms of Tap, hence the using below; those forms, such as a tap on
  // a point, do not close rewards.
  void Tap(const std::string& path) override {
    CloseRewards();
    LiveGame::Tap(path);
  }
  using LiveGame::Tap;
  void TakePicture(const std::string& picture) {
    constexpr double kAnswer = 1;
    // The server's answers can start downloads, so the count of these means little before they had
    // time to arrive.
    Seconds(kAnswer);
    Until("what is fetched", [] { return Downloader::downloadingCnt == 0; });
    Seconds(kMoveIn);
    // Comes last, since a reward may have opened during the waits.
    CloseRewards();
    Shot(picture);
  }
  void TakeWindowPicture(const std::string& window, const std::string& picture,
                         const std::string& button = "") {
    Open(window);
    // The button's path is relative to the window: "PetWindow" and "Mask/Board/Left/btn_equip"
    // make "PetWindow/Mask/Board/Left/btn_equip".
    if (!button.empty()) Tap(window + "/" + button);
    TakePicture(picture);
    UIManager::CloseWindow(window);
    Open("CommunityWindow");
  }
  void LeaveTheRoom() {
    Room::LeaveRoomReq();
    // The call above only sends a request; the room is left once CurrentRoom is null.
    Until("the way out", [] { return !Room::CurrentRoom(); });
    Open("CommunityWindow");
  }

  void Dance() {
    OpenARoom(*this);
    DanceARound(*this, 3);
    LeaveTheRoom();
    for (auto [mode, picture] :
         {std::pair(1, "classic"), std::pair(2, "falling_notes"), std::pair(4, "bubbles")}) {
      RecordedRound{.mode = mode}.Begin(*this);
      // Must live through the wait and the picture, as it plays the round meanwhile.
      PerfectPlayer hands;
      Until(
          "the first verse",
          [] { return Room::CurrentRoom()->Game && Room::CurrentRoom()->Game->m_MusicTime > 20; }, 60);
      // Shot takes the picture at once. TakePicture would let two more seconds of the round pass
      // and could tap rewards away.
      Shot(picture);
      LeaveTheRoom();
    }
  }

  void Talk() {
    // Sent before the window opens, so that the picture shows answers as well.
    ChatSender::Send(ChatChannel::Channel, 0, "Good evening, everybody!", 0);
    Seconds(10);  // for answers
    Open("ChatWindow", {ChatChannel::Channel});
    TakePicture("chat");
    UIManager::CloseWindow("ChatWindow");
  }
  void VisitFriendsPage() {
    SocialSystemMgr::Ins().GoLookPlayer(kofi);
    TakePicture("a_friends_page");
    Tap("PersonalWindow/Mask/Tabs/Tab7");
    const std::string photo =
        "PersonalWindow/Mask/Page/Photos/HasPhoto/Board/Scroll View/Grid/Photo1/photo1/";
    // The node exists before its picture has been loaded, so this waits for the texture itself.
    Until("his photo", [&] { return WaitFor(photo + "TexturePic")->Get<Image>()->GetTexture() != nullptr; });
    TakePicture("album");
    Open("CommunityWindow");
  }
  void TryOn() {
    constexpr std::size_t kChoice = 2;
    Open("ShopWindow");
    // A reference, not a copy: the wait below has to see the items as they arrive. It ends with
    // three of them, because kChoice is the third.
    auto& shelves = UIManager::GetWindow<ShopWindow>()->shopNormal->loopSrollView->itemsList;
    Until("the shelves", [&] { return shelves.size() > kChoice; });
    Tap(PointOf(shelves[kChoice]->itemObj->Find("Preview")));
    TakePicture("shop");
    Open("CommunityWindow");
  }
  void Sing() {
    const std::string room = "SingWattingWindow/Container/";
    auto hum = AudioClip::Create("hum", 44100, 1, 44100);
    // 44100 samples at 44100 a second are one second of a constant level, which takes the
    // microphone's place until the end of this method.
    hum->Write(0, std::vector(44100, 0.1f));
    Microphone::StandIn(hum);
    Open("SingHallWindow");
    TakePicture("karaoke_rooms");
    Tap("HallWindow/BottomRight/Create");
    Tap("CreateKTVRoomWindow/Ensure");
    Tap(room + "BottomRight/SelectSong");
    Seconds(0.5);
    Node* song = WaitFor("SingSelectSongWindow/Scroll View/Grid")->Get<Grid>()->ChildList().at(0);
    // The button shows only while the song's files are missing. The tap on the song must wait
    // until they are there.
    if (song->Find("Download")->IsActive()) Tap(PointOf(song->Find("Download")));
    Until("the song's files", [&] { return song->Find("StarRoot")->IsActive(); });
    Tap(PointOf(song));
    Tap("SingSelectSongWindow/OK");
    Tap(room + "BottomRight/Begin");
    WaitFor("SingGameWindow/Container/LyricController", 60);
    Seconds(25);
    Shot("singing");
    LeaveTheRoom();
    Microphone::StandIn(nullptr);
  }
  void Marry() {
    WeddingDay::Engage(*this, theo);
    LoversTreeMgr::Ins().FreeOpenLoversTree();
    TakePicture("lovers_tree");
    WeddingDay::OpenGarden(*this);
    Seconds(20);  // inhabitants gather, and some offer help
    WeddingDay::Begin(*this);
    // The seconds count from the picture before, so the three are taken about 9, 50 and 65 seconds
    // after the ceremony begins.
    for (auto [picture, seconds] :
         {std::pair("wedding", 9), std::pair("kiss", 41), std::pair("fireworks", 15)}) {
      Seconds(seconds);
      Shot(picture);
    }
    Until("the end", [&] { return Sees("WeddingWaitingWindow"); }, 60);
    // The base's Tap is needed here: the override would first close this very window and then look
    // for a button that is gone.
    LiveGame::Tap("CommonRewardWindow/Board/Ok");
    LeaveTheRoom();
  }
  void RaiseABaby() {
    constexpr int kClose = 5000;
    // Needs the couple that Marry has made. The closeness is raised on the server directly, before
    // the client asks for a baby.
    server.Do([&] { Server::Couples::Grow(server, Server::Couples::Of(server, usersn), kClose); });
    Client::Send<CS_PacketBabyAdoptReq>();
    Until("the baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
    CoupleHouse::SendEnterCoupleHouse(true);
    // The window is tested first, so CurrentHouse is not touched before the house is open.
    Until(
        "Theolo", [&] { return Sees("CoupleHouseWindow") && CoupleHouse::CurrentHouse->GetRole(theo); }, 60);
    TakePicture("at_home");
  }

  static constexpr double kMoveIn = 1;
  int theo = 0, kofi = 0;
};

void ShowAll(Tour& tour) {
  tour.Dance();
  tour.Sing();
  tour.Talk();
  tour.VisitFriendsPage();
  tour.TryOn();
  tour.TakeWindowPicture("PetWindow", "pets", "Mask/Board/Left/btn_equip");
  // The window's button has just equipped the pet and the community is open again, so this shows
  // the pup outside.
  tour.TakePicture("out_with_the_pup");
  tour.TakeWindowPicture("Email", "mail", "Container/Mask/EmailAera/Box/Title/Toggle2");
  tour.TakeWindowPicture("TaskWindow", "tasks");
  tour.TakeWindowPicture("BadgeFactoryWindow", "badges");
  tour.TakeWindowPicture("LotteryWindow", "draws");
  tour.TakeWindowPicture("WaWaJiWindow", "claw");
  tour.TakeWindowPicture("WishPoolWindow", "wish_pool");
  tour.TakeWindowPicture("MuseumWindow", "library");
  tour.TakeWindowPicture("RankingWindow", "rankings");
  tour.TakeWindowPicture("LadderWindow", "ladder");
  tour.TakeWindowPicture("GuildWindow", "guilds");
  tour.TakeWindowPicture("DanceGameArenaStageWindow", "guild_battle", "Battle/Podium");
  tour.TakeWindowPicture("SysSet", "settings");
  tour.Marry();
  tour.RaiseABaby();
}

}  // namespace

int main(int count, char** words) {
  if (count != 2) return std::fputs("tour PICTURES\n", stderr), 2;
  // The process id keeps the homes of tours that run at the same time apart.
  const auto home = std::filesystem::temp_directory_path() / Format("tour_{0}", getpid());
  std::string fault;
  try {
    // Lives inside the try block, so the game and its server are gone before their home is
    // removed, also after an error.
    Tour tour(home, words[1]);
    ShowAll(tour);
  } catch (const std::exception& error) {
    fault = error.what();
  }
  std::filesystem::remove_all(home);
  // Returns 0 for a full tour and 1 after an error; wrong arguments gave 2 above.
  return fault.empty() ? 0 : (std::fprintf(stderr, "%s\n", fault.c_str()), 1);
}
