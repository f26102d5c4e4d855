#include "tests/pictures.hpp"
#include "engine/base/random.hpp"
#include "tests/client/world/town.hpp"

TEST(WorldPictures, Figures) {
  SeedRandom(3);
  Town town(true);
  auto mika = Town::Someone(1, "Mika", Gender::Girl), ravi = Town::Someone(2, "Ravi", Gender::Boy);
  Script::SetGlobal("mika", Value(mika));
  Script::SetGlobal("ravi", Value(ravi));
  Script::Run(R"(
    local function wear(data, parts) for name, colour in pairs(parts) do
      local code = Wardrobe.CodeOf(name, colour)
      data.Avatar[ItemDataManager.Instance:GetItem(code).Site + 1] = code end end
    wear(mika, { bob = 1, hoodie = 0, pleated_skirt = 2, sock_shoes = 1 })
    wear(ravi, { fade = 3, ring_tee = 0, chinos = 9, sneakers = 4, headphones = 2 })
    ravi:SetDefaultColor(22004))",
              "wear");
  Role* a = Town::Stand(mika, {-0.5f, 0, 0});
  Role* b = Town::Stand(ravi, {0.5f, 0, 0});
  a->PlayAnimation("dance_03_wave", 0, 0.3f, 0, false);
  b->PlayAnimation("daiji001", 0, 0.3f, 0, false);
  Node* camera = town.camera->node;
  camera->SetPosition({0.6f, 1.3f, 3.4f});
  camera->LookAt({0, 0.75f, 0});
  Town::Frames(20);
  ExpectPicture(Screen::Shot(), "figures");
}
