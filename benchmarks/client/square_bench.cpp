// Measures the town square as players see it after signing in, with menus and walking inhabitants.
#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "benchmarks/drawing.hpp"
#include "client/protocol/messages/pets.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/scroll_view.hpp"
#include "server/player/players.hpp"
#include "tools/live/crowd.hpp"

namespace {

constexpr double kSettlingSeconds = 5;
constexpr int kFrames = 600;

void Keep(const char* name) {
  if (!PicturesFolder().empty()) Screen::Shot().Save(Format("{0}/{1}.png", PicturesFolder(), name));
}

struct Square : MeasuredGame {
  explicit Square(bool draws = true) : MeasuredGame(draws) { Seconds(kSettlingSeconds); }

  static constexpr int kPlayers = 200;

  void FillChannel() {
    Crowd::AddPlayers(server, kPlayers - 1);
    constexpr double kPatience = 120;
    Until("the crowd", [] { return Crowd::CountPlayersWithPosition() >= kPlayers; }, kPatience);
    Seconds(kSettlingSeconds);
  }

  // Throws unless the crowd is there: an empty square would be fast, too.
  void CheckCrowd() {
    const int wanted = Lua("return Crowd.kMostShown").To<int>();
    const int built = Lua("local n = 0 for id in pairs(People.known) do "
                          "n = n + (RoleManager.Instance:GetRole(id) and 1 or 0) end return n")
                          .To<int>();
    if (built != wanted || Crowd::CountPlayersWithPosition() < kPlayers)
      throw std::runtime_error(
          Format("{0} of {1} people are built, not {2}", built, Crowd::CountPlayersWithPosition(), wanted));
  }

  struct Figures {
    double milliseconds = 0, allocations = 0;  // mean per frame
    double calls = 0, triangles = 0;           // highest of any frame
  };
  Figures Measure() {
    Screen::Shot();  // compiles the shaders and draws the scenery's shadow
    const IdleCard card;
    Figures figures;
    for (int frame = 0; frame < kFrames; ++frame) {
      eachFrame(kFrame);
      IdleCard::triangles = 0;
      const std::size_t before = Allocations();
      figures.milliseconds += ThreadMilliseconds([&] {
        World::Frame(kFrame);
        figures.calls = std::max<double>(figures.calls, Screen::DrawCalls());  // draws the frame
      });
      figures.allocations += static_cast<double>(Allocations() - before);
      figures.triangles = std::max(figures.triangles, static_cast<double>(IdleCard::triangles));
    }
    figures.milliseconds /= kFrames;
    figures.allocations /= kFrames;
    return figures;
  }
};

// Returns the figures of the square without added players. Measures them once.
const Square::Figures& Usual() {
  static const auto figures = Square().Measure();
  return figures;
}

}  // namespace

// Return the highest numbers of draw calls and triangles in a frame of the square.
BENCH(square_calls, "calls") { return Usual().calls; }
BENCH(square_triangles, "triangles") { return Usual().triangles; }
// Return the mean memory allocations and the mean processor time per frame of the square, without rendering.
BENCH(square_allocations, "allocations") { return Usual().allocations; }
BENCH(community_frame, "ms") { return Usual().milliseconds; }

// Measures the mean processor time per frame with 200 players on the square, without rendering.
BENCH(crowded_frame, "ms") {
  Square square;
  square.FillChannel();
  const double milliseconds = square.Measure().milliseconds;
  square.Frames(1);
  Keep("crowd");
  square.CheckCrowd();
  return milliseconds;
}

// Measures the mean processor time that 20 pets of walking players add to a frame, without rendering.
BENCH(pets_frame, "ms") {
  constexpr int kOwners = 20, kFirstPet = 24001, kKinds = 6;
  Square square;
  Square::Lua("Crowd.kMostShown = 40");  // shows all owners besides the inhabitants
  Crowd::AddPlayers(square.server, kOwners);
  square.Seconds(kSettlingSeconds);
  const double without = square.Measure().milliseconds;
  for (int i = 0; i < kOwners; ++i)
    square.server.Do([&] {
      const int owner = Crowd::kFirstNumber + i;
      Server::Bag::Give(square.server, owner, kFirstPet + i % kKinds * 10, 1);
      square.server.FindPlayer(owner)->Ask<Qm::CS_PacketPetEquipReq>(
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

// Measures the median frame time of the square, rendered in software.
BENCH(square_software_frame, "ms") {
  Square square(false);
  const SoftwareWindow window;
  const double milliseconds = window.FrameMilliseconds([&] { square.Frames(1); });
  Keep("square");
  return milliseconds;
}

// Compares the highest number of triangles in a frame of the square with and without a window over it.
BENCH(covered_triangles, "of the square's") {
  const double usual = Usual().triangles;
  Square square;
  square.Open("TaskWindow");
  const double covered = square.Measure().triangles;
  Keep("tasks");
  return covered / usual;
}

// Compares the processor time per frame of a window at rest to that
// of the same window while its list scrolls, rendered in software.
BENCH(resting_window, "of one that scrolls") {
  Square square(false);
  const SoftwareWindow screen;
  square.Open("TaskWindow");
  square.Seconds(kSettlingSeconds);
  constexpr int kMeasured = 60, kEachWay = 10;
  const double resting = ThreadMilliseconds([&] { square.Frames(kMeasured); });
  auto* list = World::Find("TaskWindow/Page/List")->NeedInChildren<ScrollView>();
  int frame = 0;
  const double scrolling = screen.FrameMilliseconds([&] {
    list->Drag({0, frame++ / kEachWay % 2 ? -12.0f : 12.0f});
    square.Frames(1);
  });
  return resting / kMeasured / scrolling;
}
