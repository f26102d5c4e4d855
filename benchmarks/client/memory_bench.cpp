// Measures memory while a player repeats a tour of all features for an hour of game time.
#include <malloc.h>
#include <unistd.h>

#include <fstream>

#include "benchmarks/bench.hpp"
#include "client/core/helper.hpp"
#include "client/karaoke/round/sing_controller.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/resources/fetched_pictures.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_clip.hpp"
#include "engine/sound/microphone.hpp"
#include "server/couples/couples.hpp"
#include "server/player/players.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/live/wedding_day.hpp"

using namespace Qm;

namespace {

constexpr const char* kWindows = R"(
  BagWindow MountWindow LooksWindow UsePropWindow PresentWindow PresentLogWindow PetWindow
  BadgeMineWindow BadgeFactoryWindow BadgePreviewWindow BadgeTaskWindow
  ShopWindow CartWindow ConstellationShopWindow MysteryShopWindow PartyDanceShopWindow GuildShopWindow
  RechargeWindow Pay FirstPaySurprise
  ChatWindow ChatSettingWindow ChatRecordWindow HornWindow InputExpression InviteChatWindow
  SocialSystemWindow FriendShipWindow PersonalWindow HeadPortraitWindow SelectCityWindow RankingWindow
  Email HongBaoListWindow HongBaoSendWindow
  LoversTreeWindow LoversTreeRank LoveLetterWindow LoveTreeInfoWindow MarryHelpWindow WeddingHallWindow
  WeddingRoomList BabyAdoptWindow BabyGrowthWindow BabyShopWindow BabyTaskWindow
  GuildWindow GuildIconWindow GuildLogWindow GuildBattleStartWindow GuildBattleRankWindow
  DanceHallWindow SingHallWindow CarnivalHallWindow LadderWindow SearchRoomWindow HallPlayersWindow
  DanceMovieSelWindow SingSelectSongWindow MuseumWindow MuseumSearch
  LotteryWindow LotteryShopWindow LuckyDrawWindow WaWaJiWindow WaWaExchangeWindow WaWaPreviewWindow
  WishPoolWindow PinTuWindow
  TaskWindow ActivityNewWindow WonderfulActivities SevenBatWindow DailySign DynamicActivityWindow
  SysSet GMWindow)";

// Simulates a microphone. The destructor restores the real one and the clock.
struct Devices {
  Devices() {
    constexpr int kRate = 44100;
    auto hum = AudioClip::Create("hum", kRate, 1, kRate);
    hum->Write(0, std::vector(kRate, 0.1f));
    Microphone::StandIn(hum);
  }
  ~Devices() {
    Microphone::StandIn(nullptr);
    Time::UseSystemClock();
  }
};

struct Tour : Devices, LiveGame {
  static constexpr int kSong = 20021;

  explicit Tour(const std::string& home) : LiveGame({.home = home}) {
    int partner = 0;
    server.Do([&] { partner = Server::Players::Find(server, "Theolo"); });
    WeddingDay::Engage(*this, partner);
  }

  void Round() {
    std::istringstream names(kWindows);
    for (std::string name; names >> name; ReturnToSquare()) Open(name);
    for (auto& mode : PerfectPlayer::Modes()) Dance(mode.number);
    Sing();
    Marry();
    VisitHome();
  }

  struct Size {
    double heap, resident;  // bytes allocated on the heap; private bytes of the process in RAM
  };
  // Leaves out decoded music and free heap memory, since both vary from moment to moment. Includes the
  // server, which runs in this process.
  Size Measure() {
    Seconds(5);
    Until("the fetched pictures", [] { return !FetchedPictures::IsDownloading(); });
    auto& sound = SoundController::Instance;
    // Music plays only once it is decoded.
    Until("the music", [&] { return sound->BgAudio()->IsPlaying(); });
    sound->StopBackground();
    Frames(2);
    Lua("collectgarbage() collectgarbage()");
    const auto heap = mallinfo2();
    malloc_trim(0);
    const Size size{static_cast<double>(heap.uordblks + heap.hblkhd), Resident()};
    SoundController::PlayIfSilent();
    return size;
  }

 private:
  static double Resident() {
    // Numbers of pages. Shared pages belong to files, and the system can drop them.
    double all = 0, resident = 0, shared = 0;
    std::ifstream("/proc/self/statm") >> all >> resident >> shared;
    return (resident - shared) * static_cast<double>(sysconf(_SC_PAGESIZE));
  }
  void ReturnToSquare() {
    UIManager::OpenWindow("EmptyWindow");
    UIManager::CloseAllHoverWindow();
    UIManager::OpenWindow("CommunityWindow");
    WaitFor("CommunityWindow/BottomRight/BagWindow");
  }
  void LeaveRoom() {
    constexpr double kResults = 4;
    Seconds(kResults);
    bool isOut = false;
    Room::LeaveRoomReq([&] { isOut = true; });
    Until("the square", [&] { return isOut; });
    ReturnToSquare();
  }

  void Dance(int mode) {
    Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Tour";
      request.gamemode = static_cast<GAMEMODE>(mode);
      request.musicid = kSong;
      request.musicdiff = 1;
      request.randmusic = false;
    });
    WaitFor("DanceWaitingWindow");
    Until("three who are ready", [] { return Room::CurrentRoom()->AllPlayerExistAndReady(); });
    Room::StartGameReq(0);
    PerfectPlayer hands;
    Until("the round", [] { return Room::CurrentRoom()->Game && Room::CurrentRoom()->Game->m_IsReady; }, 60);
    while (Room::CurrentRoom()->Game) Seconds(1);
    WaitFor("DanceResultWindow");
    LeaveRoom();
  }

  void Sing() {
    Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Tour";
      request.roomkind = ROOMKIND::ROOMKIND_KTV;
      request.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
      request.stage = request.wutai = Helper::GetGlobalConfig("KARAOKE_STAGE");
    });
    WaitFor("SingWattingWindow");
    Room::SelectSongReq(kSong);
    Seconds(3);
    Room::StartGameReq(0);
    const Ref<SingController> song =
        WaitFor("SingGameWindow/Container/LyricController", 60)->Get<SingController>();
    Until("the song", [&] { return song->_isBegin; }, 60);
    while (song && !song->_isfinish) Seconds(1);
    LeaveRoom();
  }

  void Marry() {  // resets the couple first, so that it can marry in each round
    server.Do([&] {
      auto& couple = Server::Couples::Get(server, Server::Couples::Of(server, usersn));
      couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Seconds(1);
    WeddingDay::OpenGarden(*this, ROOMKIND::ROOMKIND_VIP_WEDDING);
    WeddingDay::Begin(*this);
    while (Sees("WeddingMarchWindow")) Seconds(1);
    LeaveRoom();
  }

  void VisitHome() {
    Lua("CoupleHouse.SendEnterCoupleHouse(true)");
    // BabyAdoptWindow opens instead once the couple's level allows a baby.
    Until("home", [&] { return Sees("CoupleHouseWindow") || Sees("BabyAdoptWindow"); });
    Seconds(3);
    Lua("CoupleHouse.SendEnterCoupleHouse(false)");
    WaitFor("CommunityWindow");
  }
};

}  // namespace

// Returns the growth of memory from the end of the first round to the end of the last, in percent.
// Compares the heap's allocations and the private memory of the process, and returns the larger growth.
BENCH(memory_growth, "%") {
  constexpr double kHour = 3600;
  const auto home = std::filesystem::temp_directory_path() / Format("memory_bench_{0}", getpid());
  std::vector<Tour::Size> sizes;  // after each round
  {
    Tour tour(home);
    for (const double end = Time::Real() + kHour; Time::Real() < end; sizes.push_back(tour.Measure()))
      tour.Round();
  }
  std::filesystem::remove_all(home);
  for (auto& [heap, resident] : sizes)
    LogInfo(Format("after a round: {0:0.0} MB in use, {1:0.0} MB resident", heap / (1 << 20),
                   resident / (1 << 20)));
  const auto &first = sizes.front(), &last = sizes.back();
  return (std::max(last.heap / first.heap, last.resident / first.resident) - 1) * 100;
}
