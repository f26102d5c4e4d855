/*
 * Opens scenes by instantiating a template and moving the copy's children to the top of the world.
 * Load posts this work, while LoadStepwise runs it as a routine that reports progress; both hold a
 * LoadCounter meanwhile, from which IsLoading is answered.
 */
#include "engine/templates/scenes.hpp"

#include "engine/objects/world.hpp"

namespace {
int loading = 0;
int games = 0;  // games ended in this process

struct LoadCounter {
  LoadCounter() { ++loading; }
  ~LoadCounter() { --loading; }
};
}  // namespace

bool Scenes::IsLoading() { return loading > 0; }
void Scenes::CancelLoads() { ++games; }

std::shared_ptr<Template> Scenes::Read(const std::string& name) {
  auto content = Assets::Find<Template>(name + ".scene");
  if (!content) throw std::runtime_error("there is no scene " + name);
  return content;
}

void Scenes::OpenScene(const std::string& name, const Template& content, bool additive) {
  World::Open(name, additive);
  content.root->SetActive(false);  // nodes wake only at the scene's top
  Node* root = content.Instantiate();
  auto children = root->Children();
  for (auto* child : children) child->SetParent(nullptr);
  // Only after the children have left it, or they would be destroyed too.
  DestroyNow(root);
}

void Scenes::Load(std::string name, bool additive) {
  // Lives as long as the posted function, so the count drops again even if the load was cancelled.
  auto counted = std::make_shared<LoadCounter>();
  World::Post([counted, name, additive, game = games] {
    if (game == games) OpenScene(name, *Read(name), additive);
  });
}

std::shared_ptr<Scenes::Loading> Scenes::LoadStepwise(std::string name, bool additive) {
  auto loading = std::make_shared<Loading>();
  Routines::Start(loading.get(), Loading::Run(loading, std::move(name), additive), "scene");
  return loading;
}

Routine Scenes::Loading::Run(std::shared_ptr<Loading> self, std::string name, bool additive) {
  LoadCounter counted;
  co_await NextFrame();
  try {
    auto content = Read(name);
    self->progress = 0.5f;
    co_await NextFrame();
    OpenScene(name, *content, additive);
  } catch (const std::exception& error) {
    self->error = error.what();
    LogError(self->error);
  }
  // Reached after a failure too, so IsDone does not mean success; Error tells.
  self->progress = 1;
}
