#include "client/couples/wedding/wedding_march_window.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;

// A garden without a room: Juno marries somebody whom nobody knows.
struct Ceremony : Playing {
  void EnterGarden(const std::string& scene) {
    UIManager::OpenWindow("EmptyWindow");
    SceneManager::Instance().ChangeScene(scene);
    Until("the garden", [&] {
      return SceneManager::Instance().Current() == scene && !SceneManager::Instance().startLoad &&
             SceneManager::Instance().CurrentController();
    });
    Frames(3);
    Lua(R"(
      local manager = LoversTreeMgr.Instance
      local other = RoleData.CreateFormGender(Gender.Girl, RoleManager.Instance:GetDefaultItems(Gender.Girl))
      other.ID, other.Name = 77, 'Mika {1}'
      manager:CacheWeddingVeil(0, manager:GetWeddingVeil(RoleManager.Instance:SelfData()))
      manager:CacheWeddingVeil(1, manager:GetWeddingVeil(other)))");
    auto& couple = LoversTreeMgr::Ins();
    couple.campos = camera().node->Position();
    couple.camrotation = camera().node->Rotation();
  }
  static CameraControl& camera() { return *CameraControl::Instance; }
  static AudioSource& song() { return *SoundController::Instance->MusicAudioAccompany(); }
  static WeddingMarchWindow* March() { return UIManager::GetWindow<WeddingMarchWindow>(); }
};

// With PICTURES, one of each moment.
TEST_F(Ceremony, PlaysFromTheCountToTheFireworks) {
  for (const char* scene : {"wutai_010", "wutai_011"}) {
    EnterGarden(scene);
    UIManager::OpenWindow("WeddingBeginAnim");
    Seconds(1.5);
    EXPECT_EQ(Text("WeddingBeginAnim/Container/LabelTip"), "The wedding begins in 4");
    Until("the ceremony", [] { return March() != nullptr; });
    const std::size_t rows = March()->_npctalk.size() + 1;
    const double begin = Time::Real();
    EXPECT_TRUE(song().IsPlaying());
    for (std::size_t left = rows; March(); left = March() ? March()->_npctalk.size() + 1 : 0) {
      Seconds(2.5);
      Shot(Format("{0}_{1}", scene, rows - left + 1));
      Until("the next moment", [&] { return !March() || March()->_npctalk.size() + 1 < left; });
    }
    EXPECT_NEAR(Time::Real() - begin, 72, 2);
    EXPECT_FALSE(song().IsPlaying());
  }
}

TEST_F(Ceremony, LeavesTheGardenAsItWasWheneverItCloses) {
  EnterGarden("wutai_010");
  const auto place = camera().node->Position();
  const float view = camera().MainCamera()->fieldOfView;
  for (double seconds : {0.0, 9.0, 60.0}) {
    UIManager::OpenWindow("WeddingMarchWindow");
    const Ref<Role> groom = March()->_male;
    Seconds(seconds);
    UIManager::OpenWindow("EmptyWindow");
    Frames(2);
    EXPECT_FALSE(March());
    EXPECT_FALSE(groom);
    EXPECT_EQ(camera().node->Position(), place);
    EXPECT_EQ(camera().MainCamera()->fieldOfView, view);
    EXPECT_FALSE(song().IsPlaying() || song().loop);
    Until("music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });
  }
}

}  // namespace
