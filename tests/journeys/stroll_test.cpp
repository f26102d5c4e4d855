#include "tools/live/random_tester.hpp"

#include "engine/base/random.hpp"
#include "engine/physics/physics.hpp"
#include "tests/client/karaoke/bad_line.hpp"
#include "tests/client/playing.hpp"

namespace {

// client_tests --gtest_filter='Strolling.*' --seed=7 --minutes=30 --cuts=60
// --cuts=N breaks the connection about every N seconds, sometimes for longer. At each cut, the update server
// and the voice connection may fail or recover, too.
int ReadNumberOption(const std::string& name, int otherwise) {
  for (auto& word : testing::internal::GetArgvs())
    if (word.starts_with("--" + name + "=")) return ToNumber<int>(word.substr(name.size() + 3)).value();
  return otherwise;
}

struct Strolling : Playing {
  Strolling() {
    SeedRandom(seed);
    Lua(Format("math.randomseed({0})", seed));
    stroll.fault = [] { return UnexpectedErrors().empty() ? "" : UnexpectedErrors().front(); };
  }
  void CutConnectionsEvery(double seconds) {
    constexpr int kStaysDown = 3;  // one cut in three lasts longer
    constexpr double kLongestDown = 30;
    for (auto* lost : {"503", "download file", "background music"}) ExpectErrors(lost);
    voices.emplace(server);
    auto draw = [chance = std::mt19937(seed)](double most) mutable {
      return std::uniform_real_distribution<>(0, most)(chance);
    };
    eachFrame = [=, this, turn = eachFrame, cut = Time::Real() + draw(2 * seconds),
                 back = 0.0](double frame) mutable {
      turn(frame);
      if (Time::Real() < cut && Time::Real() >= back) return;
      server.CutLines();
      if (Time::Real() < cut) return;
      updates.faults.failEvery = !updates.faults.failEvery && draw(2) < 1;  // never faulty twice in a row
      voices->isDown = draw(2) < 1;
      back = draw(kStaysDown) < 1 ? Time::Real() + draw(kLongestDown) : 0;
      cut = std::max(Time::Real(), back) + draw(2 * seconds);
    };
  }
  // Strolls for `seconds`; returns an error with the moves that led to it, or "".
  std::string Explore(double seconds) try {
    stroll.Explore(seconds);
    return "";
  } catch (const std::exception& error) {
    return error.what() + stroll.RecentMoves();
  }

  const int seed = ReadNumberOption("seed", 1);
  std::optional<LossyConnection> voices;
  RandomTester stroll{*this, static_cast<unsigned>(seed)};
};

struct PlantedFault {
  const char *name, *script, *told;
};
struct PlantedFaults : Strolling, testing::WithParamInterface<PlantedFault> {};

}  // namespace

TEST_F(Strolling, RandomTapsFindNoFaults) {
  if (int cuts = ReadNumberOption("cuts", 0)) CutConnectionsEvery(cuts);
  if (std::string fault = Explore(ReadNumberOption("minutes", 4) * 60); !fault.empty())
    ADD_FAILURE() << "with --seed=" << seed << ": " << fault;
  for (auto& screen : stroll.SeenScreens()) std::printf("  seen: %s\n", screen.c_str());
}

// Each trap covers the square, as taps on other objects would lead the stroll away.
TEST_P(PlantedFaults, AreReportedWithTheirTap) {
  Lua(Format(R"(
    local window = Qm.UIManager.GetWindow 'CommunityWindow'
    local trap, outside = window:GetChild 'BottomRight/BagWindow', window.Root:Parent()
    trap:SetLocalScale(Vector3(100, 100, 1))
    trap:GetComponent('BoxCollider').center = Vector3(0, 0, 0)
    trap:AddComponent('Panel').depth = 50
    Listener.Get(trap):SetClick(function() {0} end))",
             GetParam().script));
  for (Collider* collider : std::vector(Collider::All().begin(), Collider::All().end()))
    if (!collider->node->Path().ends_with("BagWindow")) collider->SetEnabled(false);
  stroll.longestWait = stroll.longestRound = 5;
  const std::string fault = Explore(20);
  EXPECT_NE(fault.find(GetParam().told), fault.npos) << fault;
  EXPECT_NE(fault.find("tap CommunityWindow/BottomRight/BagWindow"), fault.npos) << fault;
  ExpectErrors("on purpose");
}

INSTANTIATE_TEST_SUITE_P(
    , PlantedFaults,
    testing::Values(PlantedFault{"AnError", "error 'on purpose'", "on purpose"},
                    PlantedFault{"ADeadEnd",  // the trap still covers the square, whose signs would lead back
                                 "trap:SetParent(outside, true) Qm.UIManager.OpenWindow('EmptyWindow', {})",
                                 "no way leads back"},
                    PlantedFault{
                        "AnEndlessWait",
                        "ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_Loading, MsgAction.MA_Show, {1})",
                        "the end of a wait"}),
    [](auto& info) { return info.param.name; });
