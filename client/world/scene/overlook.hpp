#pragma once
#include "engine/graphics/camera.hpp"
#include "engine/widgets/interface.hpp"

// Camera control for views from above: dragging the background pans sideways and zooms between a near and a
// far pose, then coasts. Sits on the main camera; limits depend on the place, and some places disable it.
class Overlook : public Component {
 public:
  struct CamParam {  // defaults for the community; other places set their own
    float left = -3.9999998f, right = 8.66f;
    Vector3 initpos{3, 13.39f, -20.66f}, initrota{40.25001f, 4.03722f, 0};
    Vector3 defaultpos{3, 13.39f, -20.66f}, defaultrota{40.25001f, 4.03722f, 0};  // the near pose
    Vector3 distantpos{3, 16.04f, -6.228732f}, distantrota{48.3f, -0.05004883f, 0};
    float deltax = -0.005f, deltay = -0.03f;
  };
  static inline Ref<Overlook> Instance;

  virtual void Drag(Vector2 delta);  // pixels
  void OnPress(bool isPressed) override;
  void ServerTimerAcount();
  // Pans once over the whole place and back, to show all of it. A touch ends it.
  Routine Sweep();

  static void EnterWorld();
  static void EnterWeddingRoom1();
  static void EnterWeddingRoom2();
  static void EnterEmpty();

  void Wake() override;
  void Start() override;
  void Update() override;  // the mouse wheel zooms
  void FixedUpdate() override;

 protected:
  static void NotifyMoved();

 private:
  void CamAction(Vector2 delta);
  bool Pan(float way);  // false at the end of the range
  void Enter(const CamParam& place);
  static void SetUpStageCamera(bool nearIsGreatest, float deltax, float deltay);
  std::optional<CamParam> place;
  Vector2 lastSpeed{0};
  bool dragfinish = false;  // true while coasting
  bool isSweeping = false;
};

// Pans along a path of way points and zooms by the field of view.
class CommunityOverlook : public Overlook {
 public:
  std::vector<Ref<Node>> transforms;  // from left to right
  int near = 36, far = 55;            // fields of view, in degrees
  void Drag(Vector2 delta) override;
  int CheckCurrentPosition(float x);
  Vector3 CheckRotation(Vector3 euler);
  void Wake() override;

 private:
  std::vector<Vector3> positions;
  std::vector<Quaternion> rotations;
};
