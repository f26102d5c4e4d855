/*
 * Turns animation clips into bytes and back. Read accepts two forms, the compact binary one that
 * Write produces and XML, and tells them apart by the first visible character. Both end in the
 * same tracks, with one value for each time; rotations are quaternions in memory, 16-bit numbers
 * in the binary form and angles in XML. Write and the binary part of Read must keep the same order
 * of fields, as nothing in the data names them.
 */
#include "engine/animation/clip.hpp"

#include <array>
#include <pugixml.hpp>

#include "engine/base/stream.hpp"

static const bool reader = Assets::AddReader<AnimationClip>(
    [](const std::string&, std::string bytes) { return AnimationClip::Read(bytes); });

namespace {
// Read refuses data that starts with another number, so a change to the binary layout needs a new
// one here, or old files would be misread.
constexpr std::uint32_t kFormat = 0x324d4e41;  // "ANM2"

using Kind = AnimationClip::Kind;

// Most keys are rotations, and 16 bits per component are precise enough.
using PackedRotation = std::array<std::int16_t, 4>;
// Maps -1 to 1 onto -32767 to 32767. A part of 0.5 is stored as 16384 and comes back as about
// 0.500015.
constexpr float kPackedOne = 32767;

void WriteRotations(ByteWriter& out, const std::vector<Vector4>& turns) {
  std::vector<PackedRotation> packed(turns.size());
  // The clamp matters because rounding errors can push a part of a quaternion just above 1, which
  // would not fit into 16 bits.
  for (std::size_t i = 0; i < turns.size(); ++i)
    for (int part = 0; part < 4; ++part)
      packed[i][part] =
          static_cast<std::int16_t>(std::lround(std::clamp(turns[i][part], -1.0f, 1.0f) * kPackedOne));
  out.AddList(packed);
}

void ReadRotations(ByteReader& in, std::vector<Vector4>& turns) {
  std::vector<PackedRotation> packed;
  in.GetList(packed);
  turns.reserve(packed.size());
  for (auto [x, y, z, w] : packed) turns.push_back(Vector4(x, y, z, w) / kPackedOne);
}

std::shared_ptr<AnimationClip> ReadXml(std::string_view text) {
  constexpr std::pair<std::string_view, Kind> kKinds[] = {{"position", Kind::Position},
                                                          {"angles", Kind::Rotation},
                                                          {"scale", Kind::Scale},
                                                          {"alpha", Kind::Alpha}};
  pugi::xml_document document;
  auto parsed = document.load_buffer(text.data(), text.size());
  auto root = document.child("clip");
  if (!root) throw std::runtime_error("no animation clip: " + std::string(parsed.description()));
  auto clip = std::make_shared<AnimationClip>();
  // A missing length reads as 0. The Animator then stays at the clip's start and raises none of
  // its events.
  clip->length = root.attribute("length").as_float();
  clip->loop = root.attribute("loop").as_bool();
  for (auto element : root.children()) {
    if (element.name() == std::string_view("event")) {  // <event at="0.5" method="Land"/>
      clip->events.push_back({element.attribute("at").as_float(), element.attribute("method").value()});
      continue;
    }
    auto kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                             [&](auto& known) { return known.first == element.name(); });
    if (kind == std::end(kKinds)) throw std::runtime_error(Format("clips have no {0}", element.name()));
    auto& track = clip->tracks.emplace_back();
    track.path = element.attribute("path").value();
    track.kind = kind->second;
    // Keys are separated by commas, each with its time first: "0 1 2 3, 0.5 4 5 6" has two keys.
    for (auto key : Split(element.attribute("keys").value(), ',')) {
      std::vector<float> numbers;
      for (auto word : Words(key)) numbers.push_back(ToNumber<float>(word).value());
      // A single number stands for all three: "0.5 2" becomes 0.5 2 2 2, which suits even scaling
      // and alpha.
      if (numbers.size() == 2) numbers.resize(4, numbers[1]);
      if (numbers.size() != 4) throw std::runtime_error("a key has a time and one or three numbers");
      const Vector3 value(numbers[1], numbers[2], numbers[3]);
      const Quaternion turn = FromEuler(value);
      track.times.push_back(numbers[0]);
      // Only rotations use the fourth part; the other kinds leave it at 0.
      track.values.push_back(track.kind == Kind::Rotation ? Vector4(turn.x, turn.y, turn.z, turn.w)
                                                          : Vector4(value, 0));
    }
  }
  return clip;
}
}  // namespace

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
    // Other kinds are kept in full precision, since their values aren't bound to -1 to 1 as the
    // packing requires.
    if (track.kind == Kind::Rotation)
      WriteRotations(out, track.values);
    else
      out.AddList(track.values);
  }
  out.Add(static_cast<std::uint32_t>(events.size()));
  for (auto& event : events) {
    out.Add(event.time);
    out.AddText(event.method);
  }
  // The bytes are a member of a local object, so without the move they would be copied.
  return std::move(out.bytes);
}

std::shared_ptr<AnimationClip> AnimationClip::Read(std::string_view bytes) {
  // Only the start is looked at, so XML may have some white space before its first tag, but fewer
  // than 64 characters.
  if (Trim(bytes.substr(0, 64)).starts_with('<')) return ReadXml(bytes);
  ByteReader in(bytes);
  if (in.Get<std::uint32_t>() != kFormat) throw std::runtime_error("no animation clip");
  auto clip = std::make_shared<AnimationClip>();
  clip->length = in.Get<float>();
  clip->frameRate = in.Get<float>();
  // Read as a number and compared, because a damaged byte other than 0 or 1 would be no valid
  // bool.
  clip->loop = in.Get<std::uint8_t>() != 0;
  clip->tracks.resize(in.Count(13));
  for (auto& track : clip->tracks) {
    track.path = in.GetText();
    track.kind = in.Get<Kind>();
    in.GetList(track.times);
    if (track.kind == Kind::Rotation)
      ReadRotations(in, track.values);
    else
      in.GetList(track.values);
    // Times and values are stored as separate lists, so their lengths can differ in damaged data.
    // The XML reader adds to both together and needs no such check.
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
