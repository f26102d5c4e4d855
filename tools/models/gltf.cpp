/*
 * Loads a binary glTF file and converts it into the engine's nodes, meshes, materials and clips.
 * Nodes come first, and each brings its mesh and materials along. Flags for joints and animation
 * follow, then the choice of roots, the node paths and finally the clips, which refer to nodes by
 * those paths. Numbers of every stored type pass through one function that returns floats.
 * Whatever has a direction or place in space is mirrored on the way, so that all of it stays
 * consistent.
 */
#include "tools/models/gltf.hpp"

#include <nlohmann/json.hpp>

#define TINYGLTF_IMPLEMENTATION
#define TINYGLTF_NO_STB_IMAGE
#define TINYGLTF_NO_STB_IMAGE_WRITE
#define TINYGLTF_NO_EXTERNAL_IMAGE
#define TINYGLTF_NO_INCLUDE_JSON
#include <tiny_gltf.h>

namespace {

// glTF is right-handed, the engine left-handed: mirrors x. Seen by a camera, triangles keep their winding.
Vector3 Mirrored(const Vector3& v) { return {-v.x, v.y, v.z}; }
// Mirroring x keeps turns about the x axis and reverses those about y and z, hence the two signs.
Quaternion Mirrored(const Quaternion& q) { return {q.w, q.x, -q.y, -q.z}; }
// The mirror is its own inverse. Applied on both sides, it converts the matrix's input as well as
// its result.
Matrix Mirrored(const Matrix& m) {
  Matrix mirror = glm::scale(Matrix(1), Vector3(-1, 1, 1));
  return mirror * m * mirror;
}

// Good for a single Read, which moves the finished model out.
class Reader {
 public:
  Reader(const std::string& file, std::string folder) : folder(std::move(folder)) {
    tinygltf::TinyGLTF loader;
    // Accepts every picture without decoding it. Only names and paths of pictures are used, and
    // the library's own decoder is switched off above.
    loader.SetImageLoader([](tinygltf::Image*, int, std::string*, std::string*, int, int,
                             const unsigned char*, int, void*) { return true; },
                          nullptr);
    std::string error, warning;
    if (!loader.LoadBinaryFromFile(&file_, &error, &warning, file))
      throw std::runtime_error(file + ": " + error);
  }

  // The order matters: the choice of roots needs isAnimated, and ReadClip needs the paths of all
  // nodes that are animated.
  Model Read() {
    for (auto& node : file_.nodes) model.nodes.push_back(ReadNode(node));
    for (auto& skin : file_.skins)
      for (int joint : skin.joints) model.nodes.at(joint).isJoint = true;
    // The default scene is -1 if the file names none; then the first one is taken.
    model.roots = file_.scenes.at(std::max(file_.defaultScene, 0)).nodes;
    for (auto& animation : file_.animations)
      for (auto& channel : animation.channels) model.nodes.at(channel.target_node).isAnimated = true;
    // A single root is the model itself, unless it has a mesh or is animated.
    if (model.roots.size() == 1)
      if (auto& root = model.nodes.at(model.roots[0]); !root.isAnimated && !root.mesh)
        model.roots = std::vector(root.children);
    // Paths start at the roots chosen above, so a root that was left out doesn't appear in them.
    for (int root : model.roots) StoreNodePaths(root, "");
    for (auto& animation : file_.animations) model.clips[animation.name] = ReadClip(animation);
    return std::move(model);
  }

 private:
  // Returns an accessor's numbers, `parts` per entry; normalised ones in [0, 1] or [-1, 1].
  std::vector<float> ReadNumbers(int index, int parts) {
    // An index of -1, which stands for a missing attribute, becomes a huge number here, so at()
    // throws.
    const auto& accessor = file_.accessors.at(index);
    const auto& view = file_.bufferViews.at(accessor.bufferView);
    const auto& data = file_.buffers.at(view.buffer).data;
    if (tinygltf::GetNumComponentsInType(accessor.type) != parts)
      throw std::runtime_error("unexpected kind of data");
    int size = tinygltf::GetComponentSizeInBytes(accessor.componentType);
    // Entries may be interleaved with other data, so the step from one to the next can exceed an
    // entry's own size.
    auto stride = static_cast<std::size_t>(accessor.ByteStride(view));
    std::vector<float> result;
    result.reserve(accessor.count * parts);
    for (std::size_t i = 0; i < accessor.count; ++i)
      for (int part = 0; part < parts; ++part) {
        // With offsets of 100 and 12, a stride of 24 and 4-byte numbers, part 1 of entry 2 is at
        // 100 + 12 + 48 + 4 = 164.
        std::size_t at =
            view.byteOffset + accessor.byteOffset + i * stride + static_cast<std::size_t>(part * size);
        if (at + size > data.size()) throw std::runtime_error("data beyond the file's end");
        // The first argument only gives the type to read. Copying bytes avoids reading a number
        // from an address that isn't aligned for it.
        auto as = [&]<class T>(T value, float full) {
          std::memcpy(&value, &data[at], sizeof value);
          return accessor.normalized ? static_cast<float>(value) / full : static_cast<float>(value);
        };
        switch (accessor.componentType) {
          case TINYGLTF_COMPONENT_TYPE_FLOAT:
            result.push_back(as(0.0f, 1));
            break;
          case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
            result.push_back(as(std::uint8_t(), 255));
            break;
          case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
            result.push_back(as(std::uint16_t(), 65535));
            break;
          case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT:
            result.push_back(as(std::uint32_t(), 4294967295.0f));
            break;
          case TINYGLTF_COMPONENT_TYPE_BYTE:
            result.push_back(as(std::int8_t(), 127));
            break;
          case TINYGLTF_COMPONENT_TYPE_SHORT:
            result.push_back(as(std::int16_t(), 32767));
            break;
          default:
            throw std::runtime_error("unexpected kind of numbers");
        }
      }
    return result;
  }

  ModelNode ReadNode(const tinygltf::Node& source) {
    ModelNode node;
    node.name = source.name;
    node.children = source.children;
    auto& t = source.translation;
    auto& r = source.rotation;
    auto& s = source.scale;
    // An absent field leaves the default of ModelNode. Scale isn't mirrored, since stretching
    // along an axis is the same in both directions.
    if (!t.empty()) node.position = Mirrored(Vector3(t[0], t[1], t[2]));
    if (!s.empty()) node.scale = {s[0], s[1], s[2]};
    // glTF stores x, y, z, w, but this constructor takes w first.
    if (!r.empty())
      node.rotation = Mirrored(Quaternion(static_cast<float>(r[3]), static_cast<float>(r[0]),
                                          static_cast<float>(r[1]), static_cast<float>(r[2])));
    if (source.mesh >= 0) node.mesh = ReadMesh(file_.meshes.at(source.mesh), source.skin);
    if (source.camera >= 0) {
      // glTF gives the vertical angle in radians.
      node.fieldOfView = static_cast<float>(glm::degrees(file_.cameras.at(source.camera).perspective.yfov));
      // glTF cameras face -Z.
      node.rotation = node.rotation * glm::angleAxis(glm::pi<float>(), Vector3(0, 1, 0));
    }
    if (source.extras.IsObject())
      for (auto& key : source.extras.Keys()) {
        auto& value = source.extras.Get(key);
        node.notes[key] = value.IsString() ? value.Get<std::string>()
                          : value.IsInt()  ? std::to_string(value.GetNumberAsInt())
                                           : Argument(value.GetNumberAsDouble()).In("");
      }
    return node;
  }

  // Joins all primitives into one vertex list and one index list. Each primitive becomes a part: a
  // range of indices with its material.
  std::shared_ptr<Mesh> ReadMesh(const tinygltf::Mesh& source, int skin) {
    auto mesh = std::make_shared<Mesh>();
    for (auto& part : source.primitives) {
      // Indices count from 0 in each primitive. After 100 earlier vertices, index 5 has to become
      // 105.
      auto first = static_cast<std::uint32_t>(mesh->vertices.size());
      auto find = [&](const char* name) {
        auto found = part.attributes.find(name);
        return found == part.attributes.end() ? -1 : found->second;
      };
      // Positions and normals are required, and a missing one throws. Without texture coordinates
      // they are 0, and without colours the vertex is opaque white.
      auto positions = ReadNumbers(find("POSITION"), 3), normals = ReadNumbers(find("NORMAL"), 3);
      std::size_t count = positions.size() / 3;
      auto uvs = find("TEXCOORD_0") < 0 ? std::vector<float>(count * 2) : ReadNumbers(find("TEXCOORD_0"), 2);
      auto colors =
          find("COLOR_0") < 0 ? std::vector<float>(count * 4, 1.0f) : ReadNumbers(find("COLOR_0"), 4);
      for (std::size_t i = 0; i < count; ++i) {
        Mesh::Vertex vertex;
        vertex.position = Mirrored(Vector3(positions[i * 3], positions[i * 3 + 1], positions[i * 3 + 2]));
        Vector3 normal = Mirrored(Normalized({normals[i * 3], normals[i * 3 + 1], normals[i * 3 + 2]}));
        // A normal has length 1, so each axis fits a signed byte: 1 becomes 127, and -1 becomes
        // -127.
        for (int axis = 0; axis < 3; ++axis)
          vertex.normal[axis] = static_cast<std::int8_t>(std::lround(normal[axis] * 127));
        vertex.uv = {uvs[i * 2], uvs[i * 2 + 1]};
        vertex.color = 0;
        // Red goes into the lowest byte and alpha into the highest. A linear 0.5 is stored as 188
        // for a colour but as 128 for alpha.
        for (int c = 0; c < 4; ++c) {  // from linear colours to sRGB, except alpha
          float value = Clamp01(colors[i * 4 + c]);
          if (c < 3)
            value = value <= 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
          vertex.color |= static_cast<std::uint32_t>(std::lround(value * 255)) << (c * 8);
        }
        mesh->vertices.push_back(vertex);
      }
      if (skin >= 0) {
        auto joints = ReadNumbers(find("JOINTS_0"), 4), weights = ReadNumbers(find("WEIGHTS_0"), 4);
        for (std::size_t i = 0; i < count; ++i) {
          Mesh::Weights bound;
          float sum = weights[i * 4] + weights[i * 4 + 1] + weights[i * 4 + 2] + weights[i * 4 + 3];
          int left = 255;
          // Counts down so that weight 0 takes whatever rounding leaves over. For 0.5, 0.25, 0.25
          // and 0, rounding each would give 128 + 64 + 64 = 256; here the first gets 255 - 64 - 64
          // = 127.
          for (int k = 3; k >= 0; --k) {  // so that the weights add up to 255
            int share = k ? static_cast<int>(std::lround(weights[i * 4 + k] / sum * 255)) : left;
            // A joint without influence is set to 0, whatever number the file has there.
            bound.joints[k] = share ? static_cast<std::uint8_t>(joints[i * 4 + k]) : 0;
            bound.weights[k] = static_cast<std::uint8_t>(share);
            left -= share;
          }
          mesh->weights.push_back(bound);
        }
      }
      // Indices pass through floats, which hold whole numbers exactly up to 16777216.
      auto indices = ReadNumbers(part.indices, 1);
      // Must come before the indices are appended, while the list's size is still the start of
      // this part's range.
      mesh->parts.push_back({static_cast<std::uint32_t>(mesh->indices.size()),
                             static_cast<std::uint32_t>(indices.size()), ReadMaterial(part.material)});
      for (float index : indices) mesh->indices.push_back(first + static_cast<std::uint32_t>(index));
    }
    if (skin >= 0) {
      auto& bones = file_.skins.at(skin);
      auto binds = ReadNumbers(bones.inverseBindMatrices, 16);
      // The order of the skin's joints must stay, because the joint numbers of the vertices count
      // in it. Joints are stored by name, with the bind matrix mirrored like the vertices.
      for (std::size_t i = 0; i < bones.joints.size(); ++i) {
        Matrix bind;
        std::memcpy(&bind[0][0], &binds[i * 16], sizeof bind);
        mesh->joints.push_back({file_.nodes.at(bones.joints[i]).name, Mirrored(bind)});
      }
    }
    return mesh;
  }

  std::shared_ptr<Material> ReadMaterial(int index) {
    // A reference to the map's entry: assigning it below also stores the material, so parts with
    // the same index share one object.
    auto& known = materials[index];
    if (known) return known;
    const auto& source = file_.materials.at(index);
    // Materials are named like their shaders, except "palette", which figures wear.
    known = std::make_shared<Material>(source.name == "palette" ? "avatar" : source.name);
    int texture = source.pbrMetallicRoughness.baseColorTexture.index;
    if (texture >= 0) {
      auto& image = file_.images.at(file_.textures.at(texture).source);
      // The picture isn't read here; this small texture just carries its path. An embedded picture
      // named "skin" in folder "models/figure/parts" becomes "models/figure/skin.png".
      known->texture = std::make_shared<Texture>(1, 1);
      std::string name = image.uri.empty() ? "../" + image.name + ".png" : image.uri;
      known->texture->path = (std::filesystem::path(folder) / name).lexically_normal().generic_string();
    }
    return known;
  }

  void StoreNodePaths(int index, const std::string& above) {
    std::string path = above + model.nodes[index].name;
    paths[index] = path;
    for (int child : model.nodes[index].children) StoreNodePaths(child, path + "/");
  }

  // Needs the paths from StoreNodePaths. The clip lasts as long as its longest track.
  std::shared_ptr<AnimationClip> ReadClip(const tinygltf::Animation& source) {
    auto clip = std::make_shared<AnimationClip>();
    for (auto& channel : source.channels) {
      const auto& sampler = source.samplers.at(channel.sampler);
      AnimationClip::Track track;
      track.path = paths.at(channel.target_node);
      bool turns = channel.target_path == "rotation";
      track.kind = turns                                  ? AnimationClip::Kind::Rotation
                   : channel.target_path == "translation" ? AnimationClip::Kind::Position
                                                          : AnimationClip::Kind::Scale;
      track.times = ReadNumbers(sampler.input, 1);
      auto values = ReadNumbers(sampler.output, turns ? 4 : 3);
      std::size_t parts = turns ? 4 : 3, each = sampler.interpolation == "CUBICSPLINE" ? 3 : 1;
      for (std::size_t i = 0; i < track.times.size(); ++i) {
        // Cubic splines store three entries per key: a tangent, the value and another tangent. The
        // value is the middle one: for key 2 of a rotation, it starts at (2 * 3 + 1) * 4 = 28.
        // Otherwise each is 1 and each / 2 is 0.
        const float* v = &values.at((i * each + each / 2) * parts);
        if (turns) {
          Quaternion q = Mirrored(Quaternion(v[3], v[0], v[1], v[2]));
          Vector4 turned(q.x, q.y, q.z, q.w);  // -q is the same rotation, maybe nearer to the previous key
          track.values.push_back(i && glm::dot(turned, track.values.back()) < 0 ? -turned : turned);
        } else {
          Vector3 moved = track.kind == AnimationClip::Kind::Scale ? Vector3(v[0], v[1], v[2])
                                                                   : Mirrored(Vector3(v[0], v[1], v[2]));
          track.values.emplace_back(moved, 0);
        }
      }
      // Taken before keys are removed, since a track that never changes keeps just its first key
      // and would lose its end time.
      clip->length = std::max(clip->length, track.times.back());
      RemoveNeedlessKeys(track);
      clip->tracks.push_back(std::move(track));
    }
    return clip;
  }

  // Removes keys that interpolation between their neighbours replaces.
  static void RemoveNeedlessKeys(AnimationClip::Track& track) {
    // The most that any component may differ from the straight line between two kept keys.
    float allowed = track.kind == AnimationClip::Kind::Rotation ? 0.0004f : 0.0002f;
    std::vector<float> times{track.times[0]};
    std::vector<Vector4> values{track.values[0]};
    std::size_t last = 0;
    // Stretches a line from the last kept key as far as all keys between fit it. When one doesn't,
    // the key before the line's end is kept and becomes the new start. Values 0, 1, 2, 5 at times
    // 0 to 3 keep 0, 2 and 5.
    for (std::size_t next = 2; next < track.times.size(); ++next)
      for (std::size_t between = last + 1; between < next; ++between) {
        float t = (track.times[between] - track.times[last]) / (track.times[next] - track.times[last]);
        Vector4 line = track.values[last] + (track.values[next] - track.values[last]) * t;
        Vector4 off = glm::abs(line - track.values[between]);
        if (std::max(std::max(off.x, off.y), std::max(off.z, off.w)) <= allowed) continue;
        last = next - 1;
        times.push_back(track.times[last]);
        values.push_back(track.values[last]);
        break;
      }
    // The final key is kept too, unless no other was needed and it equals the first: then one key
    // holds the whole track.
    if (track.times.size() > 1 && (times.size() > 1 || track.values.back() != values[0])) {
      times.push_back(track.times.back());
      values.push_back(track.values.back());
    }
    track.times = std::move(times);
    track.values = std::move(values);
  }

  std::string folder;
  tinygltf::Model file_;
  Model model;
  // By the material's index in the file.
  std::map<int, std::shared_ptr<Material>> materials;
  // By node index; filled for the nodes that can be reached from the roots.
  std::map<int, std::string> paths;
};

}  // namespace

Model ReadModel(const std::string& file, const std::string& folder) { return Reader(file, folder).Read(); }
