/*
 * Emits particles over time, moves them and draws them as textured quads. Each Update runs one
 * Step, which removes the dead, emits by the clock and then moves all that are left. Paint builds
 * the quads anew from the particles, while Bounds relies on `reach`, the largest distance from the
 * origin that the last Step found. Restart resets all of this and runs each time the system is
 * enabled.
 */
#include "engine/graphics/particles.hpp"

#include "engine/graphics/gl.hpp"

CLASS(ParticleSystem, Renderer);
FIELDS(ParticleSystem, columns, rows, adds, delay, duration, loop, rate, burst, most, flat, stays, volume,
       ring, direction, spread, speed, life, size, angle, spin, gravity, drag, sizeOverLife, alphaOverLife,
       colors);
METHODS(ParticleSystem, Restart, StopEmitting, IsAlive, Count);

void ParticleSystem::OnEnable() {
  Renderer::OnEnable();
  Restart();
}

void ParticleSystem::OnDisable() {
  Renderer::OnDisable();
  particles.clear();
}

void ParticleSystem::Restart() {
  particles.clear();
  // Seeded by the object's id, so that systems side by side differ while each repeats its own
  // random sequence after a restart.
  random.seed(static_cast<unsigned>(Id()) * 7919u + 1);
  random.discard(5);  // the first numbers are similar for all seeds
  // The clock starts below zero, and Step emits nothing until it gets there.
  clock = -delay;
  due = reach = 0;
  emitting = true;
  given = 0;
}

void ParticleSystem::Emit() {
  if (!HasRoom()) return;
  auto around = [&] { return chance(random) * 2 - 1; };
  Particle p{};
  p.position = volume * Vector3(around(), around(), around());
  Vector3 way = Normalized(direction);
  // With a ring, `direction` only chooses the plane: the particle starts on the circle and flies
  // outwards, away from its centre.
  if (ring > 0) {
    float turn = chance(random) * 6.2831853f;
    Vector3 out(std::cos(turn), 0, std::sin(turn));
    if (std::abs(way.z) > 0.9f) out = {out.x, out.z, 0};  // a ring that faces the camera
    p.position += out * ring;
    way = out;
  }
  if (spread > 0) {
    // Uniform within a cone around the direction.
    float cosine = 1 - chance(random) * (1 - std::cos(glm::radians(spread))),
          turn = chance(random) * 6.2831853f;
    // Rounding could push the difference just below zero, and its root would be NaN. The cone is
    // built around z, then turned towards `way`.
    float sine = std::sqrt(std::max(0.0f, 1 - cosine * cosine));
    way = LookRotation(way) * Vector3(sine * std::cos(turn), sine * std::sin(turn), cosine);
  }
  p.velocity = way * Between(speed);
  // The lower limit matters because Paint divides by the life.
  p.life = std::max(Between(life), 0.01f);
  p.size = Between(size);
  p.angle = glm::radians(Between(angle));
  p.spin = glm::radians(Between(spin));
  p.cell = static_cast<int>(chance(random) * static_cast<float>(columns * rows));
  Color color =
      colors.empty()
          ? Color()
          : colors[std::min(static_cast<std::size_t>(chance(random) * static_cast<float>(colors.size())),
                            colors.size() - 1)];
  auto byte = [](float v) { return static_cast<std::uint32_t>(Clamp01(v) * 255 + 0.5f); };
  p.color = byte(color.r) | byte(color.g) << 8 | byte(color.b) << 16 | byte(color.a) << 24;
  // From here on the particle lives in world space, and Paint uses the identity for it. The 1 lets
  // the node's position count for the place, the 0 keeps it out of the velocity. `stays` must not
  // change while particles are alive, or their numbers would be read in the wrong space.
  if (stays) {
    const Matrix& world = node->World();
    p.position = Vector3(world * Vector4(p.position, 1));
    p.velocity = Vector3(world * Vector4(p.velocity, 0));
    p.size *= node->WorldScale().x;
  }
  particles.push_back(p);
}

// Particles beyond `most` are emitted once others have died.
void ParticleSystem::EmitBurst() {
  // With a burst of 500 and room for 300, the other 200 follow as places become free, unless a new
  // round resets `given` first.
  for (; given < burst && HasRoom(); ++given) Emit();
}

void ParticleSystem::Step(float seconds) {
  // The dead go first, so that their places are free for this step's emission.
  std::erase_if(particles, [&](const Particle& p) { return p.age + seconds >= p.life; });
  clock += seconds;
  if (emitting && clock >= 0) {
    EmitBurst();
    // The fraction carries over: a rate of 10 and a step of 0.25 s make 2.5, so two are emitted
    // and 0.5 stays. The limit keeps a very long frame from piling up work.
    due = std::min(static_cast<float>(most), due + rate * seconds);
    // `due` falls even if Emit finds no room, so these particles are dropped, not postponed like
    // those of a burst.
    for (; due >= 1; --due) Emit();
    if (clock >= duration) {
      emitting = loop;
      // Keeps the time beyond the end, so that rounds don't drift: a clock of 1.25 with a duration
      // of 1 goes on at 0.25. The lower limit avoids a remainder by zero, which is NaN.
      clock = std::fmod(clock, std::max(duration, 0.01f));
      given = 0;
      if (emitting) EmitBurst();  // no empty frame between two rounds
    }
  }
  // An exponential makes drag independent of the frame rate: two steps of 0.1 s slow a particle as
  // much as one of 0.2 s.
  float kept = std::exp(-drag * seconds);
  reach = 0;
  for (auto& p : particles) {
    p.age += seconds;
    p.velocity = (p.velocity + gravity * seconds) * kept;
    p.position += p.velocity * seconds;
    p.angle += p.spin * seconds;
    // Compares squared lengths, so that one root after the loop is enough.
    reach = std::max(reach, glm::dot(p.position, p.position));
  }
  reach = std::sqrt(reach);
}

void ParticleSystem::Update() { Step(Time::Frame()); }

Renderer::Ball ParticleSystem::Bounds() const {
  // `reach` is measured from the world's origin here, so the distance from there to the node is
  // added: a node 100 away and a reach of 102 give 203, a generous ball that holds all centres.
  if (stays) return {node->Position(), reach + glm::length(node->Position()) + 1};
  return {node->Position(), (reach + size.y) * node->WorldScale().x};
}

void ParticleSystem::Paint(const std::vector<Clip>& clips, const Matrix& view, const Matrix& viewProjection,
                           float clearance) {
  if (particles.empty()) return;
  // Billboards in world space.
  Vector3 right(view[0][0], view[1][0], view[2][0]), up(view[0][1], view[1][1], view[2][1]);
  // The first two rows of the view matrix are the camera's right and up in world space; a flat
  // effect uses the node's axes instead.
  if (flat) {
    right = node->Right();
    up = node->Forward();
  }
  Matrix world = stays ? Matrix(1) : node->World();
  float scale = stays ? 1 : node->WorldScale().x;
  quads.clear();
  quads.reserve(particles.size() * 4);
  for (auto& p : particles) {
    float age = p.age / p.life, half = p.size * scale / 2;
    if (!sizeOverLife.points.empty()) half *= sizeOverLife.At(age);
    // Without a curve a particle stays opaque for three quarters of its life, then fades: at 0.9
    // its alpha is 0.4.
    float alpha = alphaOverLife.points.empty() ? std::min(1.0f, (1 - age) * 4) : alphaOverLife.At(age);
    Vector3 center(world * Vector4(p.position, 1));
    // In a perspective view w is the depth before the camera. With a clearance of 2, a particle is
    // whole at 2, half faded at 1.5 and gone at 1.
    if (clearance > 0) alpha *= Clamp01((viewProjection * Vector4(center, 1)).w / clearance * 2 - 1);
    auto opacity = static_cast<std::uint32_t>(static_cast<float>(p.color >> 24) * Clamp01(alpha));
    std::uint32_t color = (p.color & 0xffffff) | opacity << 24;
    float sine = std::sin(p.angle), cosine = std::cos(p.angle);
    Vector3 x = (right * cosine + up * sine) * half, y = (up * cosine - right * sine) * half;
    auto width = 1 / static_cast<float>(columns), height = 1 / static_cast<float>(rows);
    // Cells count along the rows from the top: with 4 columns and 2 rows, cell 6 is column 2 of
    // row 1, so u and v are both 0.5.
    float u = static_cast<float>(p.cell % columns) * width, v = static_cast<float>(p.cell / columns) * height;
    quads.push_back({center - x + y, {u, v}, color});
    quads.push_back({center + x + y, {u + width, v}, color});
    quads.push_back({center + x - y, {u + width, v + height}, color});
    quads.push_back({center - x - y, {u, v + height}, color});
  }
  buffer.Send(quads, {});
  static const Material mixes("widget"), adding("widget_add");
  auto own = SharedMaterial();
  const Material* material = own ? own.get() : adds ? &adding : &mixes;
  BatchPainter::Prepare(material, {texture}, clips, Matrix(1), viewProjection);
  // Flat quads can be seen from below, where culling would drop them. It is switched on again for
  // whatever is drawn next.
  glDisable(GL_CULL_FACE);
  buffer.Draw();
  glEnable(GL_CULL_FACE);
}
