#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/animation/animator.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/sound/audio_source.hpp"

// One in every game scene. Holds the scene's cameras and their range, the places of avatars, and the scene's
// animations and sounds.
class SceneController : public LuaBehaviour {
 public:
  using Places = std::vector<Ref<Node>>;
  // Set in the scene file. The cameras are templates for the main camera's pose, and get destroyed.
  Ref<Camera> sceneCamera, fixCamera, sceneCameraTeam, fixCameraTeam, singCamera, singFixCamera;
  Ref<Node> showTimePosition, showTimePositionTeam;
  Places positions, positionsTeam, positionsTeamStart, positionsTeamShowTime, positionsCouple,
      positionsCoupleSingle, positionsCoupleShowTime, singPositions, weddingPositions;
  float minX = 0, maxX = 0, minZ = 0, maxZ = 0;  // range of the following camera, in its parent's space
  float cameraMaxMoveX = 0, cameraMiniMoveX = 0, cameraMaxMoveZ = 0, cameraMiniMoveZ = 0;
  bool enableOverlook = false, enableRatation = false;
  Ref<Node> m_Scene, m_SkyShowtime;  // all scenery; the sky of a showtime
  std::vector<Ref<AudioSource>> m_BgAudio;
  Ref<AudioSource> m_BgMusic;
  std::vector<Ref<Node>> m_anchorchairs;
  Ref<MeshRenderer> m_anchorPhoto;
  Ref<Animator> m_anchorAnim;
  Color mCameraBackgroundColor{0, 0, 0, 0};

  void SetSceneVisible(bool visible);
  void ShowSkyShowtime(bool show);
  void ShowAnchorSeet(bool b);
  void StartSceneAnim(bool b);
  void UpdateAnchorPhotos();
  void SilentNoTime();
  void Silent(bool mute, float time);
  void StopSilent();

  Routine UpdateSwing1();
  Routine UpdateSwing2();
  Routine MumaStart();
  Routine MumaStop();

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  void ChooseCameras();
  void SetUpCamera();
  void Mute(bool on);
  Routine RunSwing(int swing, std::string name);
  Routine TurnCarousel(float wantedSpeed);
  Routine ShowPhotos();
  Ref<Camera> followCamera, fixedCamera;
  bool localBgMusic = false;  // the scene's music replaces the playlist
  std::map<std::size_t, std::shared_ptr<Texture>> photos;
};
