/*
 * Turns atlas XML into a list of named sprites on one texture and answers lookups by name. The
 * reader registered with Assets finds the texture first, because sprite places become shares of
 * its size. Sprites then go through Add, which keeps the list and its name index in step; bad
 * input throws.
 */
#include "engine/widgets/atlas.hpp"

#include <pugixml.hpp>

namespace {

// <atlas texture="UI/shared.png" scale="2"><sprite name="row" at="2 2 96 96" slice="16 16 16 16"/>...
std::shared_ptr<Atlas> Read(std::string bytes) {
  pugi::xml_document xml;
  auto result = xml.load_buffer(bytes.data(), bytes.size());
  if (!result) throw std::runtime_error(result.description());
  auto root = xml.document_element();
  auto atlas = std::make_shared<Atlas>();
  atlas->texture = Assets::Find<Texture>(root.attribute("texture").value());
  if (!atlas->texture)
    throw std::runtime_error(std::string("there is no texture ") + root.attribute("texture").value());
  // With scale 2, a sprite 96 pixels wide counts as 48 layout units. The floor of 0.01 keeps the
  // divisions below from dividing by zero.
  float scale = std::max(root.attribute("scale").as_float(1), 0.01f);
  Vector2 size(atlas->texture->Width(), atlas->texture->Height());
  for (auto sprite : root.children("sprite")) {
    // An alias takes over the place and borders of a sprite listed earlier in the file; one listed
    // later is not found yet and throws.
    if (auto other = sprite.attribute("as")) {
      auto* entry = atlas->Find(other.value());
      if (!entry) throw std::runtime_error(std::string("there is no sprite ") + other.value());
      Atlas::Entry twin = *entry;
      twin.name = sprite.attribute("name").value();
      atlas->Add(std::move(twin));
      continue;
    }
    Vector4 at, slice{0};
    if (!ReadText(sprite.attribute("at").value(), at) ||
        (sprite.attribute("slice") && !ReadText(sprite.attribute("slice").value(), slice)))
      throw std::runtime_error(std::string("bad place of sprite ") + sprite.attribute("name").value());
    atlas->Add({.name = sprite.attribute("name").value(),
                .width = static_cast<int>(std::lround(at.z / scale)),
                .height = static_cast<int>(std::lround(at.w / scale)),
                .left = static_cast<int>(slice.x),
                .top = static_cast<int>(slice.y),
                .right = static_cast<int>(slice.z),
                .bottom = static_cast<int>(slice.w),
                .uv = {at.x / size.x, at.y / size.y, at.z / size.x, at.w / size.y}});
  }
  return atlas;
}

const bool isReader =
    Assets::AddReader<Atlas>([](const std::string&, std::string bytes) { return Read(std::move(bytes)); });

}  // namespace

// The pointer goes into the vector, so a later Add may invalidate it.
const Atlas::Entry* Atlas::Find(std::string_view name) const {
  auto found = byName.find(name);
  return found == byName.end() ? nullptr : &entries[found->second];
}

std::vector<std::string> Atlas::Names() const {
  std::vector<std::string> names;
  for (auto& entry : entries) names.push_back(entry.name);
  return names;
}

void Atlas::Add(Entry entry) {
  // The index is read before the push, while the size still equals the new entry's position. A
  // repeated name leads to the newer entry, but the older one stays in the list and in Names.
  byName[entry.name] = entries.size();
  entries.push_back(std::move(entry));
}

std::shared_ptr<Atlas> Atlas::Shared() {
  static auto* latest = new std::shared_ptr<Atlas>;  // never freed: every window needs it
  return *latest = Assets::Find<Atlas>("UI/shared.atlas");
}
