// view TEMPLATE_OR_SCENE [CAMERA] [PICTURE.png] [MARK=TEMPLATE:STATE | +NODE | -NODE ...]: shows a place or
// model of the built content. The mouse turns the view; with PICTURE.png it draws that without a display.
//
// CAMERA is a node of the model, "interface", a clip that moves it (Motion/cam/...anim), or a position and
// two angles: 0,1.6,-6,10,0. MARK is a node to put an avatar on; +NODE shows a node, -NODE hides it.
//
//   view models/places/scenes/roof_terrace.tmpl sceneCamera terrace.png
//   positions_0=models/figure/people/mika.tmpl:wave
#include <SDL2/SDL.h>

#include <cstdio>

#include "engine/animation/animator.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/light.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"

int main(int count, char** arguments) try {
  if (count < 2) return std::fprintf(stderr, "usage: view TEMPLATE_OR_SCENE [CAMERA] [PICTURE.png]\n"), 2;
  std::string path = arguments[1], cameraName = count > 2 ? arguments[2] : "sceneCamera",
              picture = count > 3 ? arguments[3] : "";
  const char* folder = std::getenv("ASSETS");
  Assets::AddSource("built content", Assets::Folder(folder ? folder : "build/content/assets"));
  Screen::Open(picture.empty() ? Screen::Kind::Window : Screen::Kind::Offscreen, 960, 640, path);
  auto content = Assets::Load<Template>(path);
  if (!content) throw std::runtime_error("there is no " + path);
  Node* root = content->Instantiate();

  auto* camera = (new Node("Camera"))->Add<Camera>();
  Node* mark = FindBone(root, cameraName);
  if (Camera* given = mark ? mark->Get<Camera>() : nullptr) {
    camera->fieldOfView = given->fieldOfView;
    camera->node->SetPosition(mark->Position());
    camera->node->SetRotation(mark->Rotation());
  } else if (float p[5];
             std::sscanf(cameraName.c_str(), "%f,%f,%f,%f,%f", p, p + 1, p + 2, p + 3, p + 4) == 5) {
    camera->node->SetPosition({p[0], p[1], p[2]});
    camera->node->SetAngles({p[3], p[4], 0});
  } else if (cameraName.ends_with(".anim")) {
    auto* player = camera->node->Add<ClipPlayer>();
    player->AddClip(Assets::Load<AnimationClip>(cameraName), "move");
    player->Play("move");
  } else if (cameraName == "interface") {
    camera->orthographic = camera->layered = true;
    camera->size = 320;
    camera->nearClip = -1000;
    camera->farClip = 1000;
    camera->clear = CameraClear::Color;
    camera->background = {0.29f, 0.11f, 0.21f, 1};
  } else {  // the whole model, from the front
    camera->node->SetPosition({0.6f, 1.2f, 3.4f});
    camera->node->LookAt({0, 0.75f, 0});
  }
  for (int i = 4; i < count; ++i) {  // puts guests on marks, and shows or hides parts
    if (arguments[i][0] == '+' || arguments[i][0] == '-') {
      if (Node* part = FindBone(root, arguments[i] + 1)) part->SetActive(arguments[i][0] == '+');
      continue;
    }
    std::string_view guest = arguments[i], mark = guest.substr(0, guest.find('='));
    auto colon = guest.find(':');
    auto person = Assets::Load<Template>(
        guest.substr(mark.size() + 1, colon == guest.npos ? colon : colon - mark.size() - 1));
    Node* place = FindBone(root, mark);
    if (!person || !place) throw std::runtime_error("there is no " + std::string(guest));
    Node* figure = person->Instantiate(place);
    figure->SetLocalScale(Vector3(path.find("community") == path.npos ? 2 / 3.0f : 1 / 1.5f));
    if (const auto animator = figure->Get<Animator>(); animator && colon != guest.npos)
      animator->Play(std::string(guest.substr(colon + 1)), 0.4f * static_cast<float>(i));
  }
  World::Frame(0);
  if (!picture.empty()) {
    const char* seconds = std::getenv("SECONDS_SHOWN");
    for (double left = seconds ? std::atof(seconds) : 0.5; left > 0; left -= 0.025) World::Frame(0.025);
    Screen::Shot().Save(picture);
    std::printf("%d draw calls\n", Screen::DrawCalls());
    return 0;
  }
  Screen::AddEventHandler([&](const SDL_Event& event) {
    if (event.type == SDL_MOUSEMOTION && event.motion.state)
      camera->node->Orbit({0, 0.7f, 0}, {0, 1, 0}, static_cast<float>(event.motion.xrel) / 3);
    if (event.type == SDL_MOUSEWHEEL)
      camera->node->SetPosition(camera->node->Position() +
                                camera->node->Forward() * (0.3f * static_cast<float>(event.wheel.y)));
  });
  for (double last = Time::Real(); !Screen::WantsToQuit();) {
    double now = Time::Real();
    World::Frame(now - std::exchange(last, now));
  }
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
