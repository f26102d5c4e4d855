// The square as a player sees it after signing in, with its menus and its walking people.
#include <random>

#include "benchmarks/bench.hpp"
#include "benchmarks/drawing.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "server/player/players.hpp"
#include "server/town/square.hpp"
#include "tools/live/live_game.hpp"

namespace {

constexpr double kSettlingSeconds = 5;
constexpr int kFrames = 600;

std::string FreshHome() {
  std::filesystem::remove_all("build/home/square_bench");
  return "build/home/square_bench";
}

struct ClockByHand {  // the game turns it; whoever measures next needs the real one
  ~ClockByHand() { Time::Release(); }
};

void Wander(Server::Session& player) {
  static std::mt19937 chance(1);
  auto between = [](float low, float high) { return std::uniform_real_distribution(low, high)(chance); };
  auto walk = Message::New<Qm::CS_PacketRoomWalkReq>();
  walk->posx = between(-18, 18);
  walk->posz = between(-13, -4);
  player.Ask(0, *walk);
  player.After(between(5, 20), Wander);
}

void Keep(const char* name) {
  if (!PicturesFolder().empty()) Screen::Shot().Save(Format("{0}/{1}.png", PicturesFolder(), name));
}

struct Square : ClockByHand, LiveGame {
  explicit Square(bool draws = true) : LiveGame({.home = FreshHome(), .draws = draws}) {
    Seconds(kSettlingSeconds);
  }

  static constexpr int kPlayers = 200, kFirstNumber = 800000001;
  static int Placed() {  // of whom the client knows where they are
    return Lua("local n = 0 for _, person in pairs(People.known) do n = n + (person.goal and 1 or 0) end "
               "return n")
        .To<int>();
  }

  void FillChannel() {
    for (int i = 1; i < kPlayers; ++i)
      server.Do([&] {
        auto& player = server.Admit(kFirstNumber + i);
        Server::Players::Make(player, Format("Dancer {0}", i));
        Server::Square::Arrive(player, true);
        Wander(player);
      });
    constexpr double kPatience = 120;
    Until("the crowd", [] { return Placed() >= kPlayers; }, kPatience);
    Seconds(kSettlingSeconds);
  }

  // A frame with nobody in it would be fast, too.
  void CheckCrowd() {
    const int wanted = Lua("return Crowd.kMostShown").To<int>();
    const int built = Lua("local n = 0 for id in pairs(People.known) do "
                          "n = n + (RoleManager.Instance:GetRole(id) and 1 or 0) end return n")
                          .To<int>();
    if (built != wanted || Placed() < kPlayers)
      throw std::runtime_error(Format("{0} of {1} people are built, not {2}", built, Placed(), wanted));
  }

  struct Figures {
    double milliseconds = 0, allocations = 0;  // of the mean frame
    double calls = 0, triangles = 0;           // the most
  };
  Figures Measure() {
    Screen::Shot();  // shaders are compiled and the scenery's shadow is drawn
    const IdleCard card;
    Figures figures;
    for (int frame = 0; frame < kFrames; ++frame) {
      eachFrame(kFrame);
      IdleCard::triangles = 0;
      const std::size_t before = Allocations();
      figures.milliseconds += ThreadMilliseconds([&] {
        World::Frame(kFrame);
        figures.calls = std::max<double>(figures.calls, Screen::DrawCalls());  // which paints
      });
      figures.allocations += static_cast<double>(Allocations() - before);
      figures.triangles = std::max(figures.triangles, static_cast<double>(IdleCard::triangles));
    }
    figures.milliseconds /= kFrames;
    figures.allocations /= kFrames;
    return figures;
  }
};

const Square::Figures& Usual() {
  static const auto figures = Square().Measure();
  return figures;
}

}  // namespace

BENCH(square_calls, "calls") { return Usual().calls; }
BENCH(square_triangles, "triangles") { return Usual().triangles; }
BENCH(square_allocations, "allocations") { return Usual().allocations; }
BENCH(community_frame, "ms") { return Usual().milliseconds; }

BENCH(crowded_frame, "ms") {
  Square square;
  square.FillChannel();
  const double milliseconds = square.Measure().milliseconds;
  square.Frames(1);
  Keep("crowd");
  square.CheckCrowd();
  return milliseconds;
}

// What 20 pets beside walking owners add to a frame, without the work of the graphics card.
BENCH(pets_frame, "ms") {
  constexpr int kOwners = 20, kFirstPet = 24001, kKinds = 6;
  Square square;
  Square::Lua("Crowd.kMostShown = 40");  // all owners, and the inhabitants too
  auto forOwners = [&](auto act) {
    for (int i = 1; i <= kOwners; ++i) square.server.Do([&] { act(Square::kFirstNumber + i); });
    square.Seconds(kSettlingSeconds);
  };
  forOwners([&](int usersn) {
    auto& player = square.server.Admit(usersn);
    Server::Players::Make(player, Format("Owner {0}", usersn % 100));
    Server::Bag::Give(square.server, usersn, kFirstPet + usersn % kKinds * 10, 1);
    Server::Square::Arrive(player, true);
    Wander(player);
  });
  const double without = square.Measure().milliseconds;
  forOwners([&](int usersn) {
    square.server.FindPlayer(usersn)->Ask<Qm::CS_PacketPetEquipReq>(
        0, [](auto& request) { request.petuid = 1, request.equip = true; });
  });
  square.Until("the pets", [] {
    return Square::Lua(
               "local n = 0 for _, person in pairs(People.known) do "
               "n = n + (person.role and person.role.mPet and 1 or 0) end return n")
               .To<int>() >= kOwners;
  });
  return square.Measure().milliseconds - without;
}

BENCH(square_software_frame, "ms") {
  Square square(false);
  const SoftwareWindow window;
  const double milliseconds = window.FrameMilliseconds([&] { square.Frames(1); });
  Keep("square");
  return milliseconds;
}
