#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "engine/animation/animator.hpp"
#include "engine/graphics/camera.hpp"

class Overlook;
class RoleController;

// Drives the one camera that shows all world scenes. A scene hands it a starting pose, a range and a fixed
// view; it then follows a locked avatar, moves freely with the sticks, plays the camera clips of matches, or
// stands still.
class CameraControl : public LuaBehaviour, public Ears {
 public:
  static inline Ref<CameraControl> Instance;
  CallbackList<> onCameraMove;

  Maybe<Camera> MainCamera() const { return camera.get(); }
  Maybe<::Animator> Animator() const { return animator.get(); }

  // Setting up and moving the camera
  void UpdateSceneData(std::string scene);
  void SetTransform(Node* trans, float field, bool overlook);  // copies and destroys `trans`
  void SetFixTransform(Node* trans, float field);
  void SetRange(Vector2 rangeX, Vector2 rangeZ);
  void SetCameraMoveLimit(float maxX, float miniX, float maxZ, float miniZ);
  void EnableRotate(bool enable);

  void Lock(RoleController* target);              // null unlocks
  void ViewFrom(Vector3 angles, float distance);  // looks at the target from `distance`
  void Reset();                                   // returns to the scene's starting pose
  void SetSpecialCamera(Vector3 pos);             // moves smoothly to a point of interest
  void CancelSpecialCamera();
  void StopSpecialCamera();
  void UseRoleAudioListner();
  float GetNameboardScaling(Node* transform);

  // Clips, from "Motion/cam/<scene>.controller" and "..._team.controller"
  void PlayBeginning();
  void PlayBeginningTeam1();
  void PlayBeginningTeam2();
  void StartTeam();
  void PlayLadderBeginning();
  void PlayEnding();
  void FixCamera();
  std::optional<Vector3> FixedViewPosition() const;  // position of the fixed view, while shown
  void CancelFixCamera();
  void CancelFixCameraTeam();
  void RemoveAnimation();
  void SetRuntimeAnimatorController(std::shared_ptr<AnimationController> contorller);
  Routine StartPlay(bool playStart);
  Routine StartPlayTeam(bool playStart);

  void OnMoveCamera(Args pars);
  void OnRotateCamera(Args pars);
  void OnScaleCamera(Args pars);
  void OnHideCamera(Args pars);

  void Wake() override;
  void Update() override;

 private:
  struct View {  // a pose set by a scene
    float fieldOfView = 45;
    Vector3 position{0}, scale{1};
    Quaternion rotation{1, 0, 0, 0};
  };
  View ViewOf(Node* place, float fieldOfView) const;
  void Take(const View& view);
  void Follow();
  Vector3 LagAfterJump(const Vector3& figure);
  void LimitTarget();
  void LoadClips(std::string_view suffix);
  Routine PlayClips(bool playStart, std::string opening, int firstRandom);
  Routine EndClips();

  Ref<Camera> camera;
  Ref<::Animator> animator;
  Ref<Overlook> overlook;
  Ref<RoleController> target, lastTarget;              // avatar followed now; and before the fixed view
  Vector3 offset{0};                                   // from the camera to the avatar
  Quaternion rotation{1, 0, 0, 0};                     // rotation while it follows
  std::optional<Vector3> followed;                     // position of the avatar in the last frame
  Vector3 leap{0};                                     // latest jump of the avatar, plus older remaining lag
  float sinceLeap = 0;                                 // seconds since `leap`
  std::vector<Ref<Component>> attached;                // copies of the scene's own camera components
  Vector2 rangeX{0}, rangeZ{0}, limitX{0}, limitZ{0};  // ranges while following; ranges while moving freely
  Vector2 moving{0};
  float boardDistance = 0;  // distance at which name boards have scale 1
  std::string scene;
  View origin, fixed;
  bool hasClips = false, isFixed = false, isOpening = false, isSpecial = false, canRotate = false;
};

// Lengths of the scenes' camera clips, for scripts.
class CameraAnimationManager : public Singleton<CameraAnimationManager> {
 public:
  static inline const std::string FilePath = "Motion/cam/";
  void AddAnimation(std::string sceneName, std::string time);  // `time`: seconds, such as "1.5|2"
  std::vector<float> GetAnimationTime(std::string scene);

 private:
  std::map<std::string, std::vector<float>> times;
};
