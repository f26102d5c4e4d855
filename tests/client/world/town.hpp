/*
 * Builds a client world for a test inside one object's lifetime. The constructor registers the
 * built assets, opens an offscreen screen on request, starts the scripts and adds the main camera;
 * the destructor takes all this down again. What it sets up is global, so the static helpers need
 * no Town passed to them, but they rely on one being alive.
 */
#pragma once
#include <gtest/gtest.h>

#include "client/core/prefab_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/errors.hpp"

// A world with the client's scripts, the built content and a camera.
struct Town {
  explicit Town(bool draws = false) {
    Assets::AddSource("town", Assets::Folder("build/content/assets"));
    if (draws) Screen::Open(Screen::Kind::Offscreen, 960, 640);
    scripts.emplace();
    // Replaces the scripts' access to bundles, as nothing is packed here.
    Script::SetGlobal(
        "assets",
        Value(Callback<std::shared_ptr<Asset>(std::string, std::string)>(
            [](std::string path, std::string kind) { return Assets::Load(path, *Assets::FindType(kind)); })));
    Script::Run("function Common.ResourceLoader.Load(path, kind) return assets(path, kind) end", "town");
    auto* node = new Node("MainCamera");
    node->tag = "MainCamera";
    node->Add<Camera>();
    camera = node->Add<CameraControl>();
  }
  ~Town() {
    // Ends the scripts first, while the world and the asset source they use still exist.
    scripts.reset();
    Singletons::Clear();
    World::Clear();
    Assets::RemoveSource("town");
    if (Screen::Draws()) Screen::Close();
  }
  // With the default step, 30 frames make one second of world time.
  static void Frames(int count, double seconds = 1.0 / 30) {
    for (int i = 0; i < count; ++i) World::Frame(seconds);
  }
  static std::shared_ptr<RoleData> MakePlayer(int id, std::string name, Gender gender) {
    auto data = std::make_shared<RoleData>();
    data->ID = id;
    data->Name = name;
    data->Gender = gender;
    return data;
  }
  // Names the node after the player and hangs it below the role root; `data` must not be null.
  static Role* PlaceAvatar(std::shared_ptr<RoleData> data, Vector3 place = Vector3(0)) {
    Node* node = PrefabManager::Load(data->Name, "Avatar/Role", RoleManager::Instance().RoleRoot());
    auto* role = node->Add<Role>();
    role->SetData(data, false, false);
    role->SetPosition(place);
    return role;
  }

  std::optional<GameScripts> scripts;
  Ref<CameraControl> camera;
};
