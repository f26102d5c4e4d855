// wardrobe FOLDER [MODEL...]: renders pictures of everything that an avatar can wear, and of rides, pets and
// toys, for shops, bags and the avatar maker. Run it from the project's root after a part has changed:
//
//   build/play/wardrobe content/art/icons/ShopPreview
//
// A wearable is rendered in the palette's first row; its dyes (client/pieces/item_picture.hpp) go to kDyes.
#include <cstdio>

#include "client/core/lua_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/light.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"

namespace {

// A dye picture holds two halves of kPicture each, at the same scale as the wearable's own
// picture, so the pixels of both line up.
constexpr int kSize = 1024, kPicture = 160, kPropPicture = 108;
constexpr const char* kDyes = "content/art/pictures/ShopPreviewDyes";

// `turn` is in degrees around the figure: 0 looks from +z, 90 from +x. `height` is the point
// looked at; main puts the camera 0.12 above it.
struct View {  // camera for a figure that is 1.5 high
  float height, distance, turn;
};
// Parts without a line of their own get the last view, which is far enough away for the whole
// figure. The 190 for wings puts the camera behind the back.
View ViewOf(const std::string& part) {
  if (part == "Hair" || part == "Head" || part == "Glass") return {1.2f, 1.9f, 14};
  if (part == "Coat") return {0.7f, 1.5f, 14};
  if (part == "Pant") return {0.34f, 1.5f, 14};
  if (part == "Shoes") return {0.1f, 1.8f, 30};
  if (part == "Wing") return {0.78f, 2, 190};
  if (part == "HandTake") return {0.5f, 1.6f, 14};
  if (part == "Ring") return {0.5f, 1.1f, -40};
  return {0.55f, 2.4f, 14};
}

struct Prop {  // shown without a figure
  std::string name, path;
  // Scales the camera's position and target together, so a small model fills the picture as a
  // large one does.
  float size = 1;
  std::string babyPart = {};  // the part to show, if the model is a baby
};
std::vector<Prop> ListProps() {
  const std::string pieces = "models/places/pieces/";
  std::vector<Prop> props{{"present_lollipop", pieces + "lollipop"},
                          {"present_crown", pieces + "crown"},
                          {"present_balloon", pieces + "sky_balloon"}};
  for (std::string ride : {"scooter", "flying_drum", "throne"}) props.push_back({ride, "Avatar/" + ride});
  for (std::string toy : {"cat", "whale", "octopus", "star"})
    props.push_back({"plush_" + toy, pieces + "toy_" + toy});
  auto index = [](const char* folder) {
    return Json::Parse(*Files::Read(Format("content/models/{0}/index.json", folder)));
  };
  const Json pets = index("pets"), babies = index("babies");
  for (auto& pet : pets["pets"].Items())
    props.push_back({pet["name"].Text(), "Optional_1/Avatar/" + pet["name"].Text(), 0.4f});
  // Each baby entry loads the same body; only `babyPart` tells them apart, and LoadProp puts that
  // part on.
  for (auto& part : babies["parts"].Items())
    props.push_back({"baby_" + part["name"].Text(), "Avatar/Baby_body_2", 0.5f, part["name"].Text()});
  return props;
}

// Loads a prop: a baby's part in its original colour, and hair on a head.
Node* LoadProp(const Prop& prop) {
  Node* shown = PrefabManager::Load(prop.path);
  if (prop.babyPart.empty()) return shown;
  const Json index = Json::Parse(*Files::Read("content/models/babies/index.json"));
  auto& parts = index["parts"].Items();
  auto& part = *std::ranges::find(parts, prop.babyPart, [](auto& entry) { return entry["name"].Text(); });
  // Must run before the part is loaded below `shown`, or the part's own meshes would be switched
  // off too. For hair the head and face stay; for other slots the whole body goes.
  for (auto* mesh : shown->AllInChildren<SkinnedMesh>())
    mesh->node->SetActive(part["slot"].Text() == "Hair" &&
                          (mesh->node->name == "head" || mesh->node->name == "face"));
  // The colour picks one of sixteen steps down the texture: colour 4 gives an offset of 0.25.
  for (auto* mesh : PrefabManager::Load("Optional_3/models/babies/parts_2/" + prop.babyPart, shown)
                        ->AllInChildren<SkinnedMesh>())
    mesh->textureOffset = {0, static_cast<float>(part["colour"].Int()) / 16};
  if (part["slot"].Text() == "Wing") shown->SetAngles({0, 200, 0});
  return shown;
}

// Computes colour and opacity from shots on black and on white.
Picture RecoverOpacity(const Picture& black, const Picture& white) {
  // A pixel shows colour times opacity on black, and the same plus 255 minus opacity on white, so
  // the difference between the shots gives the opacity. With 100 on black and 155 on white, alpha
  // is 255 - 155 + 100 = 200, and the colour is 100 * 255 / 200 = 127. Both shots must have the
  // same size and pose.
  Picture cut(black.width, black.height);
  for (std::size_t i = 0; i < cut.pixels.size(); i += 4) {
    int alpha = 255;
    // The channels can disagree slightly, so the lowest opacity wins. Another channel's colour may
    // then pass 255, which is why it is capped below.
    for (int c = 0; c < 3; ++c) alpha = std::min(alpha, 255 - white.pixels[i + c] + black.pixels[i + c]);
    alpha = std::clamp(alpha, 0, 255);
    for (int c = 0; c < 3; ++c)
      cut.pixels[i + c] =
          static_cast<std::uint8_t>(alpha ? std::min(255, black.pixels[i + c] * 255 / alpha) : 0);
    cut.pixels[i + 3] = static_cast<std::uint8_t>(alpha);
  }
  return cut;
}

// Crops to the visible part of `outline`, as a square with a margin.
Picture CropToSquare(const Picture& picture, const Picture& outline) {
  // The bounds start inside out, so the first visible pixel sets all four.
  int left = picture.width, right = 0, top = picture.height, bottom = 0;
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x)
      if (outline.At(x, y)[3] > 16) {
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
      }
  // Adds 8 percent in total, about half on each side. A box from 100 to 300 in x, and no taller
  // than wide, gives a side of 217 that starts at x = 91.
  int side = std::max(right - left, bottom - top) * 108 / 100 + 1;
  int fromX = (left + right - side) / 2, fromY = (top + bottom - side) / 2;
  Picture framed(side, side);
  // The square can reach past the picture's edge when the outline is near it or far from square;
  // those pixels are not copied.
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x)
      if (int fx = fromX + x, fy = fromY + y; fx >= 0 && fy >= 0 && fx < picture.width && fy < picture.height)
        std::copy_n(picture.At(fx, fy), 4, framed.At(x, y));
  return framed;
}

// Shoots the same scene on black and then on white, since one shot cannot tell a dark pixel from a
// see-through one. The frames take no time, so an animation stays in the same pose. The background
// is left white.
Picture RenderShot(Camera& camera) {
  Picture shots[2];
  for (int white : {0, 1}) {
    camera.background = white ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1};
    World::Frame(0);
    World::Frame(0);
    shots[white] = Screen::Shot();
  }
  return RecoverOpacity(shots[0], shots[1]);
}

// Returns a palette that is black except for some columns, the same in all rows.
std::shared_ptr<Texture> MakeProbePalette(const std::map<int, Vector3>& columns) {
  // A full column is stored as 128, so light can nearly double it before the shot clips at 255. A
  // column of 0.68 becomes 87.
  constexpr int kColumns = 16, kFullDye = 128;  // headroom for bright light
  Picture row(kColumns, 1);
  for (int x = 0; x < kColumns; ++x) row.At(x, 0)[3] = 255;
  for (auto& [x, colour] : columns)
    for (int c = 0; c < 3; ++c) row.At(x, 0)[c] = static_cast<std::uint8_t>(colour[c] * kFullDye);
  auto probe = std::make_shared<Texture>(std::move(row));
  // Blending between neighbouring columns would let one dye leak into the next.
  probe->filter = Texture::Filter::Sharp;
  return probe;
}

// Returns in the left half what the three colours of cloth add to each pixel, in the right half hair and
// skin. The deep and light columns are mixed from these (content/models/figure/source/palette.py).
Picture RenderDyes(Camera& camera, Node& figure, const Picture& outline) {
  // The face keeps its own texture; what it shows is the same in every shot and drops out in the
  // subtraction below.
  auto paint = [&](std::shared_ptr<Texture> palette) {
    for (auto* mesh : figure.AllInChildren<SkinnedMesh>())
      if (mesh->node->name != "face") mesh->texture = palette;
  };
  // RenderShot leaves the background white, which would hide what the dyes add.
  camera.background = {0, 0, 0, 1};
  auto shot = [&](const std::map<int, Vector3>& columns) {
    paint(MakeProbePalette(columns));
    World::Frame(0);
    Picture seen = Screen::Shot();
    // A shot on a single background cannot give its own opacity, so it takes the one RenderShot
    // recovered. Cropping by that same outline also keeps every shot aligned with the saved
    // picture.
    for (std::size_t i = 3; i < seen.pixels.size(); i += 4) seen.pixels[i] = outline.pixels[i];
    return CropToSquare(seen, outline).Scaled(kPicture);
  };
  const Vector3 red(1, 0, 0), green(0, 1, 0), blue(0, 0, 1);
  // `none` holds the light that does not come from the palette, and is subtracted from both
  // halves. Each dye has a colour channel to itself, so one shot measures three; its shades share
  // that channel at lower strength.
  const Picture none = shot({}),
                halves[] = {
                    shot({{0, red}, {1, green}, {2, blue}, {3, red * 0.68f}}),
                    shot({{4, red}, {5, red * 0.7f}, {6, red * 0.75f}, {7, green}, {8, green * 0.72f}})};
  // Takes the probes off again, because the same figure is used for the next wearable.
  paint(nullptr);
  Picture dyes(2 * none.width, none.height);
  for (int y = 0; y < dyes.height; ++y)
    for (int x = 0; x < dyes.width; ++x) {
      // With halves 160 wide, x = 200 reads column 40 of the second one.
      const auto *with = halves[x / none.width].At(x % none.width, y), *without = none.At(x % none.width, y);
      // Scaling and rounding can leave a pixel slightly darker than without dye; below zero it
      // would wrap round to a bright value.
      for (int c = 0; c < 3; ++c)
        dyes.At(x, y)[c] = static_cast<std::uint8_t>(std::max(0, with[c] - without[c]));
      dyes.At(x, y)[3] = 255;
    }
  return dyes;
}

}  // namespace

int main(int count, char** words) try {
  if (count < 2) return std::fprintf(stderr, "usage: wardrobe FOLDER [MODEL...]\n"), 2;
  Assets::AddSource("content", Assets::Folder("build/content/assets"));
  Screen::Open(Screen::Kind::Offscreen, kSize, kSize);
  if (!LuaManager::Instance().Init("'Lua.Main'")) return 1;
  // Replaces the scripts' loader with one that goes to Assets. It has to come after Init, since
  // the script below assigns into a table that must exist by then.
  Script::SetGlobal(
      "assets",
      Value(Callback<std::shared_ptr<Asset>(std::string, std::string)>(
          [](std::string path, std::string kind) { return Assets::Load(path, *Assets::FindType(kind)); })));
  Script::Run("function Common.ResourceLoader.Load(path, kind) return assets(path, kind) end", "wardrobe");

  auto* camera = (new Node("Camera"))->Add<Camera>();
  camera->clear = CameraClear::Color;
  camera->fieldOfView = 30;
  auto data = std::make_shared<RoleData>();
  data->Gender = Gender::Girl;
  Node* node = PrefabManager::Load("model", "Avatar/Role", RoleManager::Instance().RoleRoot());
  auto* role = node->Add<Role>();
  role->SetData(data, true, false);
  role->PlayAnimation("daiji001", 0, 0, 0, false);
  Script::SetGlobal("role", Value(role));
  // `wear` empties all 61 places first, so things do not pile up; Site counts from 0 and the
  // places from 1. `show` leaves a head only below hair, head and glasses, without the scalp for
  // hair, and then switches on just the slot that matches the part.
  Script::Run(R"(
    -- Puts one thing on; below clothes nobody is seen, below hair a head.
    function wear(i)
      local model, _, part = table.unpack(Wearables[i])
      local data = role.mRoleData
      for place = 1, 61 do data.Avatar[place], data.DefaultAvatar[place] = 0, 0 end
      data.Avatar[ItemDataManager.Instance:GetItem(Wardrobe.CodeOf(model)).Site + 1] = Wardrobe.CodeOf(model, 0)
      role:UpdateData(data)
      return part
    end
    function show(part)
      local body, isHead = role:Body(), part == 'Hair' or part == 'Head' or part == 'Glass'
      for i = 0, body:ChildCount() - 1 do
        local child = body:Child(i)
        if child:GetComponent 'SkinnedMesh' then child:SetActive(isHead and (child.name == 'head' or child.name == 'face' or child.name == 'scalp' and part ~= 'Hair')) end
      end
      for _, site in ipairs { 'Coat', 'Pant', 'Shoes', 'One', 'Hair' } do
        local node = body:Find(site)
        if node then node:SetActive(site == part) end
      end
    end)",
              "wardrobe");
  auto wear = Script::Global("wear").To<std::shared_ptr<ScriptFunction>>();
  auto show = Script::Global("show").To<std::shared_ptr<ScriptFunction>>();
  auto* light = (new Node("Light"))->Add<Light>();  // even and white, without haze
  light->sun = {1, 1, 1, 1};
  light->sunStrength = 0.75f;
  light->above = light->below = {0.9f, 0.9f, 0.9f, 1};
  light->hazeMost = light->shadowStrength = 0;
  // A drawing in the folder wins even over a model named on the command line. Without names
  // everything else is wanted.
  auto isWanted = [&](const std::string& name) {
    if (Files::Read(Files::Join(words[1], name + ".svg"))) return false;  // drawn by hand
    return count == 2 || std::find(words + 2, words + count, name) != words + count;
  };
  int things = Script::Run("return #Wearables", "wardrobe").To<int>();
  for (int i = 1; i <= things; ++i) {
    auto name = Script::Run(Format("return Wearables[{0}].picture or Wearables[{0}][1]", i), "wardrobe")
                    .To<std::string>();
    if (!isWanted(name)) continue;
    // The order matters: `wear` changes the role, the frame clears away the old part, and only
    // then can `show` sort through the children that remain.
    auto part = (*wear)(i).To<std::string>();
    World::Frame(0);  // removes the previous part
    (*show)(part);
    View view = ViewOf(part);
    // A turn of 14 becomes -56.
    if (name == "flag") view.turn -= 70;  // seen edge-on from the front
    float angle = glm::radians(view.turn);
    // For shoes, 30 degrees at 1.8 puts the camera at x = 0.9, z = 1.56 and y = 0.22.
    camera->node->SetPosition(
        {std::sin(angle) * view.distance, view.height + 0.12f, std::cos(angle) * view.distance});
    camera->node->LookAt({0, view.height, 0});
    const Picture seen = RenderShot(*camera);
    CropToSquare(seen, seen).Scaled(kPicture).Save(Files::Join(words[1], name + ".png"));
    // Needs `seen` from RenderShot as its outline, so it comes second.
    RenderDyes(*camera, *node, seen).Save(Files::Join(kDyes, name + ".png"));
  }
  // The figure would otherwise stand in the middle of the props' pictures.
  role->node->SetActive(false);
  for (auto& prop : ListProps()) {
    if (!isWanted(prop.name)) continue;
    Node* shown = LoadProp(prop);
    // A pet of size 0.4 is seen from (1.04, 0.76, 1.84), looking at a height of 0.16.
    camera->node->SetPosition(Vector3(2.6f, 1.9f, 4.6f) * prop.size);
    camera->node->LookAt({0, 0.4f * prop.size, 0});
    const Picture seen = RenderShot(*camera);
    CropToSquare(seen, seen).Scaled(kPropPicture).Save(Files::Join(words[1], prop.name + ".png"));
    // Removes the prop at once, so that it is not in the next one's picture.
    DestroyNow(shown);
  }
  // Counts the whole list of wearables, including those skipped, but not the props.
  std::printf("%d things\n", things);
  // _Exit does not flush the output buffers, so the line above could be lost without this.
  std::fflush(stdout);
  std::_Exit(0);  // skips the cleanup
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
