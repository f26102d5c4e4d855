/*
 * Draws a picture from an atlas whole, partly filled, or in nine parts whose borders and centre
 * have their own modes; a second component changes the picture over time. Setters only store a
 * value and mark the sprite as changed, while OnFill looks up the entry and builds the vertices.
 * The animation gathers entry names by prefix in Rebuild, advances an index in Update, and hands
 * the name to SetSprite. Playback reads only that list, so it must be rebuilt when the atlas or
 * prefix changes.
 */
#include "engine/widgets/sprite.hpp"

#include "engine/base/missing.hpp"

CLASS(Sprite, Widget);
PRIVATE_FIELDS(Sprite, atlas, sprite, fillAmount, fillDirection, fillFromEnd, flip, leftType, topType,
               rightType, bottomType, centerType, pixelSnap);
METHODS(Sprite, SetAtlas, SpriteName, SetSprite, SetFillAmount, SetFlip);
CLASS(SpriteAnimation, Component);
FIELDS(SpriteAnimation, prefix, framesPerSecond, loop, snap);
METHODS(SpriteAnimation, Frames, SetPrefix, Rebuild, Play, PlayOnce, PlayReverse, Pause, Rewind, IsPlaying);

void Sprite::SetAtlas(std::shared_ptr<Atlas> value) {
  if (value == atlas) return;
  atlas = std::move(value);
  MarkChanged();
}
void Sprite::SetSprite(const std::string& name) {
  if (name == sprite) return;
  sprite = name;
  MarkChanged();
}
void Sprite::SetFillAmount(float value) {
  value = Clamp01(value);
  if (value == fillAmount) return;
  fillAmount = value;
  MarkChanged();
}
void Sprite::SetFlip(Flip value) {
  if (value == flip) return;
  flip = value;
  MarkChanged();
}

const Atlas::Entry* Sprite::Entry() const {
  if (sprite.empty()) return nullptr;
  if (!atlas) const_cast<Sprite*>(this)->atlas = Atlas::Shared();
  if (!atlas) return nullptr;
  auto* entry = atlas->Find(sprite);
  if (!entry) Missing::Report("sprite", sprite + " in " + atlas->path);
  return entry;
}

void Sprite::MakePixelPerfect() {
  if (auto* entry = Entry()) SetSize(entry->width, entry->height);
}

namespace {

// Draws the filled part of a rectangle, with the matching part of the picture.
void FillPart(Geometry& geometry, const Rect& place, const Rect& uv, const Color& color, std::uint32_t page,
              FillDirection way, float amount, bool fromEnd) {
  if (way == FillDirection::Horizontal || way == FillDirection::Vertical) {
    Rect part = place, uvPart = uv;
    if (way == FillDirection::Horizontal) {
      part.width *= amount, uvPart.width *= amount;
      if (fromEnd) part.x += place.width - part.width, uvPart.x += uv.width - uvPart.width;
    } else {
      // Heights count upwards, but uv counts downwards from the picture's top. A fill of 0.25 from
      // the bottom therefore skips the upper 0.75 of the uv.
      part.height *= amount, uvPart.height *= amount;
      if (fromEnd)
        part.y += place.height - part.height;
      else
        uvPart.y += uv.height - uvPart.height;
    }
    return geometry.AddQuad(part, uvPart, color, page);
  }
  // A fan of slices around the middle (or a side, or a corner), clockwise from the top.
  float whole = way == FillDirection::Radial360 ? 360.0f : way == FillDirection::Radial180 ? 180.0f : 90.0f;
  // Shares of the rectangle from its lower left: the middle, the middle of the left side, or the
  // lower left corner.
  Vector2 center = way == FillDirection::Radial360   ? Vector2(0.5f)
                   : way == FillDirection::Radial180 ? Vector2(0, 0.5f)
                                                     : Vector2(0);
  auto edge = [&](float degrees) {  // where a ray at that angle meets the edge, 0 to 1
    if (fromEnd) degrees = whole - degrees;
    Vector2 ray(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)));
    float reach = 1e9f;
    for (int axis = 0; axis < 2; ++axis) {
      // Takes the nearest side the ray heads for: from the middle, 45 degrees leads to (1, 1). The
      // tolerance matters at 180 degrees, where the sine rounds to just below zero and, with a
      // centre at x = 0, would cut the ray to nothing.
      if (ray[axis] > 1e-6f) reach = std::min(reach, (1 - center[axis]) / ray[axis]);
      if (ray[axis] < -1e-6f) reach = std::min(reach, -center[axis] / ray[axis]);
    }
    return center + ray * reach;
  };
  std::uint32_t packed = Geometry::PackColor(color);
  auto add = [&](Vector2 share) {
    geometry.vertices.push_back({{place.x + place.width * share.x, place.y + place.height * share.y, 0},
                                 {uv.x + uv.width * share.x, uv.y + uv.height * (1 - share.y)},
                                 packed,
                                 page});
  };
  std::vector<float> stops{0};  // a square's corners lie at multiples of 45 degrees, but not for Radial180
  // A full circle filled to 0.3 ends at 108 degrees and has stops at 0, 45, 90 and 108, thus three
  // slices.
  for (float angle = 45; angle < whole * amount; angle += 45) stops.push_back(angle);
  stops.push_back(whole * amount);
  for (std::size_t i = 0; i + 1 < stops.size(); ++i) {
    // The centre comes twice, which makes a quad of each three-cornered slice.
    add(center);
    add(edge(stops[i]));
    add(edge(stops[i + 1]));
    add(center);
  }
}

struct Span {  // one of the three parts of a picture along an axis
  float from, to, uvFrom, uvTo;
  BorderMode mode;
  float natural;  // length of one tile
};

}  // namespace

void Sprite::OnFill(Geometry& geometry) {
  const Atlas::Entry* entry = Entry();
  if (!entry || fillAmount <= 0) return;
  std::uint32_t page = geometry.Page(atlas->texture);
  Rect rect = LocalRect(), uv = entry->uv;
  bool mirrorsX = flip == Flip::Horizontally || flip == Flip::Both,
       mirrorsY = flip == Flip::Vertically || flip == Flip::Both;
  std::size_t first = geometry.vertices.size();
  const Color& color = GetColor();

  // A partly filled sprite is drawn as one picture, without regard to its borders or their modes.
  if (!(entry->left | entry->right | entry->top | entry->bottom) || fillAmount < 1) {
    FillPart(geometry, rect, uv, color, page, fillDirection, fillAmount, fillFromEnd);
  } else {
    auto spans = [](float start, float size, float low, float high, float uvStart, float uvSize,
                    float natural, BorderMode lowMode, BorderMode middleMode, BorderMode highMode) {
      // Borders shrink when there is no room.
      float fit = low + high > size && low + high > 0 ? size / (low + high) : 1;
      // With a size of 100, borders of 20 and 30 and a picture 80 wide, the middle runs from 20 to
      // 70, its uv from 0.25 to 0.625, and a tile is 30 long. At a size of 40 the borders shrink
      // to 16 and 24 and leave no middle.
      float a = start + low * fit, b = start + size - high * fit;
      float uvA = uvStart + uvSize * low / natural, uvB = uvStart + uvSize * (1 - high / natural);
      return std::array<Span, 3>{{{start, a, uvStart, uvA, lowMode, low},
                                  {a, b, uvA, uvB, middleMode, natural - low - high},
                                  {b, start + size, uvB, uvStart + uvSize, highMode, high}}};
    };
    auto across = spans(rect.x, rect.width, static_cast<float>(entry->left), static_cast<float>(entry->right),
                        uv.x, uv.width, static_cast<float>(entry->width), leftType, centerType, rightType);
    // Rows go up from the bottom while uv goes down, so uv starts at its lower edge with a
    // negative size.
    auto up = spans(rect.y, rect.height, static_cast<float>(entry->bottom), static_cast<float>(entry->top),
                    uv.y + uv.height, -uv.height, static_cast<float>(entry->height), bottomType, centerType,
                    topType);
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column) {
        const Span &x = across[static_cast<std::size_t>(column)], &y = up[static_cast<std::size_t>(row)];
        if (x.to - x.from < 0.01f || y.to - y.from < 0.01f) continue;
        // Side columns follow their own mode, the middle column that of its row. Invisible on
        // either axis hides the part, corners included.
        BorderMode mode = column != 1 ? x.mode : y.mode;
        if (x.mode == BorderMode::Invisible || y.mode == BorderMode::Invisible) continue;
        // Only the middle part of an axis is tiled. The minimum of 1 keeps the loops from standing
        // still when the borders take up the whole picture and a tile has no length.
        float stepX = mode == BorderMode::Tiled && column == 1 ? std::max(x.natural, 1.0f) : x.to - x.from;
        float stepY = mode == BorderMode::Tiled && row == 1 ? std::max(y.natural, 1.0f) : y.to - y.from;
        for (float py = y.from; py < y.to - 0.01f; py += stepY)
          for (float px = x.from; px < x.to - 0.01f; px += stepX) {
            // The last tile is cut, not squeezed: a middle of 50 with tiles of 30 gets one of 30
            // and one of 20, which shows two thirds of the uv.
            float width = std::min(stepX, x.to - px), height = std::min(stepY, y.to - py);
            float uvWidth = (x.uvTo - x.uvFrom) * width / stepX,
                  uvHeight = (y.uvTo - y.uvFrom) * height / stepY;
            geometry.AddQuad({px, py, width, height}, {x.uvFrom, y.uvFrom + uvHeight, uvWidth, -uvHeight},
                             color, page);
          }
      }
  }
  for (std::size_t i = first; i < geometry.vertices.size(); ++i) {
    auto& position = geometry.vertices[i].position;
    if (mirrorsX) position.x = 2 * rect.x + rect.width - position.x;
    if (mirrorsY) position.y = 2 * rect.y + rect.height - position.y;
  }
}

// Sprite animations

void SpriteAnimation::Rebuild() {
  names.clear();
  const auto sprite = node ? node->Get<Sprite>() : nullptr;
  if (!sprite) return;
  auto atlas = sprite->GetAtlas() ? sprite->GetAtlas() : Atlas::Shared();
  if (!atlas) return;
  for (auto& entry : atlas->Entries())
    if (entry.name.starts_with(prefix)) names.push_back(entry.name);
  // Sorts "smile_2" before "smile_10".
  std::sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
    return a.size() != b.size() ? a.size() < b.size() : a < b;
  });
  // The list may have become shorter, so the index is brought back into it, or to 0 if it is
  // empty.
  frame = std::clamp(frame, 0, std::max(Frames() - 1, 0));
}

void SpriteAnimation::Rewind() {
  frame = step > 0 ? 0 : std::max(Frames() - 1, 0);
  waited = 0;
  playing = true;
  Show();
}
void SpriteAnimation::Play() {
  once = false;
  // Goes on from where it paused, unless it stands on the last frame of its direction. An earlier
  // PlayOnce or PlayReverse still decides that direction.
  if (!playing && frame == (step > 0 ? Frames() - 1 : 0)) return Rewind();
  playing = true;
}
void SpriteAnimation::PlayOnce() {
  once = true;
  step = 1;
  Rewind();
}
void SpriteAnimation::PlayReverse() {
  once = false;
  step = -1;
  Rewind();
}

void SpriteAnimation::Show() {
  const auto sprite = node->Get<Sprite>();
  if (!sprite || names.empty()) return;
  sprite->SetSprite(names[static_cast<std::size_t>(frame)]);
  if (snap) sprite->MakePixelPerfect();
}

void SpriteAnimation::Update() {
  if (!playing || names.size() < 2 || framesPerSecond <= 0) return;
  waited += Time::Frame();
  float length = 1 / static_cast<float>(framesPerSecond);
  if (waited < length) return;
  // A slow frame may skip pictures: at 10 per second, 0.25 s makes two steps and leaves 0.05 s for
  // the next update.
  auto steps = static_cast<int>(waited / length);
  waited -= static_cast<float>(steps) * length;
  int next = frame + steps * step, count = Frames();
  if (next < 0 || next >= count) {
    // The second modulo is for steps backwards: of 4 frames, -1 becomes -1 + 4 = 3. Without a
    // loop, the animation stops on the end it passed.
    if (loop && !once)
      next = ((next % count) + count) % count;
    else
      next = std::clamp(next, 0, count - 1), playing = false;
  }
  frame = next;
  Show();
}
