#pragma once
#include <random>

#include "engine/graphics/renderer.hpp"

// Emits small pictures: confetti, sparks, hearts, dust. Restarts each time the object is shown. Lengths are
// in the node's local units, so that an effect scales with its parent.
class ParticleSystem : public Renderer {
 public:
  int columns = 1, rows = 1;  // pictures in `texture`; each particle takes one
  bool adds = false;          // additive blending

  float delay = 0, duration = 1;
  bool loop = true;
  float rate = 10;  // per second
  int burst = 0;    // particles emitted at the start of each `duration`
  int most = 300;
  bool flat = false;   // in the node's xz plane instead of facing the camera
  bool stays = false;  // particles stay in place when the node moves

  Vector3 volume{0};  // half size of the emission box
  float ring = 0;     // if not 0, emits outwards from a circle of this radius
  Vector3 direction{0, 1, 0};
  float spread = 25;                                                             // degrees around `direction`
  Vector2 speed{1, 1}, life{1, 1}, size{0.1f, 0.1f}, angle{0, 360}, spin{0, 0};  // random ranges
  Vector3 gravity{0};
  float drag = 0;
  Curve sizeOverLife, alphaOverLife;  // over 0 to 1; without points a particle fades out at its end
  std::vector<Color> colors;          // each particle gets one at random

  void Restart();
  void StopEmitting() { emitting = false; }
  bool IsAlive() const { return !particles.empty() || emitting; }
  int Count() const { return static_cast<int>(particles.size()); }

  Ball Bounds() const override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;
  // Particles nearer to the camera than `clearance` fade, as one could cover much of a scene.
  void Paint(const std::vector<Clip>& clips, const Matrix& view, const Matrix& viewProjection,
             float clearance);

 private:
  struct Particle {
    Vector3 position, velocity;
    float age, life, size, angle, spin;
    std::uint32_t color;
    int cell;
  };
  void Step(float seconds);
  void Emit();
  void EmitBurst();
  bool HasRoom() const { return static_cast<int>(particles.size()) < most; }
  float Between(const Vector2& range) { return range.x + (range.y - range.x) * chance(random); }

  std::vector<Particle> particles;
  std::vector<PaintVertex> quads;
  PaintBuffer buffer;
  std::minstd_rand random;
  std::uniform_real_distribution<float> chance{0, 1};
  float clock = 0, due = 0, reach = 0;
  int given = 0;  // emitted so far of this round's burst
  bool emitting = true;
};
