#include "engine/animation/clip.hpp"

#include "engine/base/stream.hpp"

static const bool reader = Assets::AddReader<AnimationClip>(
    [](const std::string&, std::string bytes) { return AnimationClip::Read(bytes); });

namespace {
constexpr std::uint32_t kFormat = 0x314d4e41;  // "ANM1"
}

std::string AnimationClip::Write() const {
  ByteWriter out;
  out.Add(kFormat);
  out.Add(length);
  out.Add(frameRate);
  out.Add(loop);
  out.Add(static_cast<std::uint32_t>(tracks.size()));
  for (auto& track : tracks) {
    out.AddText(track.path);
    out.Add(track.kind);
    out.AddList(track.times);
    out.AddList(track.values);
  }
  out.Add(static_cast<std::uint32_t>(events.size()));
  for (auto& event : events) {
    out.Add(event.time);
    out.AddText(event.method);
  }
  return std::move(out.bytes);
}

std::shared_ptr<AnimationClip> AnimationClip::Read(std::string_view bytes) {
  ByteReader in(bytes);
  if (in.Get<std::uint32_t>() != kFormat) throw std::runtime_error("no animation clip");
  auto clip = std::make_shared<AnimationClip>();
  clip->length = in.Get<float>();
  clip->frameRate = in.Get<float>();
  clip->loop = in.Get<std::uint8_t>() != 0;
  clip->tracks.resize(in.Count(13));
  for (auto& track : clip->tracks) {
    track.path = in.GetText();
    track.kind = in.Get<Kind>();
    in.GetList(track.times);
    in.GetList(track.values);
    if (track.times.empty() || track.times.size() != track.values.size())
      throw std::runtime_error("a damaged clip");
  }
  clip->events.resize(in.Count(8));
  for (auto& event : clip->events) {
    event.time = in.Get<float>();
    event.method = in.GetText();
  }
  return clip;
}
