/*
 * Draws dressed figures and compares the screen with stored pictures. Player data is made first, a
 * script fills in its clothes, and only then is the avatar placed, posed and seen by a camera at a
 * fixed spot. Fixed poses, places and frame counts keep the pictures comparable between runs.
 */
#include "tests/pictures.hpp"
#include "engine/base/random.hpp"
#include "tests/client/world/town.hpp"

TEST(WorldPictures, FiguresMatchTheReferencePicture) {
  // Seeding comes before the town is built, so that random choices made from then on are the same
  // in each run.
  SeedRandom(3);
  Town town(true);
  auto mika = Town::MakePlayer(1, "Mika", Gender::Girl), ravi = Town::MakePlayer(2, "Ravi", Gender::Boy);
  Script::SetGlobal("mika", Value(mika));
  Script::SetGlobal("ravi", Value(ravi));
  // Each part is written to the entry for its item's Site, so two parts for the same Site would
  // leave only the later one. The 1 is added because Lua counts from one.
  Script::Run(R"(
    local function wear(data, parts) for name, colour in pairs(parts) do
      local code = Wardrobe.CodeOf(name, colour)
      data.Avatar[ItemDataManager.Instance:GetItem(code).Site + 1] = code end end
    wear(mika, { bob = 1, hoodie = 0, pleated_skirt = 2, sock_shoes = 1 })
    wear(ravi, { fade = 3, ring_tee = 0, chinos = 9, sneakers = 4, headphones = 2 })
    ravi:SetDefaultColor(22004))",
              "wear");
  Role* a = Town::PlaceAvatar(mika, {-0.5f, 0, 0});
  Role* b = Town::PlaceAvatar(ravi, {0.5f, 0, 0});
  a->PlayAnimation("dance_03_wave", 0, 0.3f, 0, false);
  b->PlayAnimation("daiji001", 0, 0.3f, 0, false);
  Node* camera = town.camera->node;
  camera->SetPosition({0.6f, 1.3f, 3.4f});
  camera->LookAt({0, 0.75f, 0});
  Town::Frames(20);
  ExpectPicture(Screen::Shot(), "figures");
}

// Shows a cap on thick hair, a crown on high hair, headphones on curls, a coat over a wide skirt, and soles.
TEST(WorldPictures, ClothesWornTogetherMatchTheReferencePicture) {
  struct Look {
    std::string parts;
    float x, turn;
    const char* state;
  };
  Town town(true);
  // Only the first entry names its type; the compiler takes the type of the whole list from it.
  for (auto& [parts, x, turn, state] : {Look{"tousled cap hoodie jeans sneakers", -1.05f, 0, "idle"},
                                        {"quiff crown hoodie bermudas sandals", -0.35f, 200, "run"},
                                        {"curls headphones coat tiered_skirt boots", 0.35f, 20, "idle"},
                                        {"bob hoodie tiered_skirt sneakers", 1.05f, 0, "run"}}) {
    // The place also yields a distinct player number: 10 - 1.05 is cut to 8, and the others become
    // 9, 10 and 11. The list of parts serves as the player's name, from which the script below
    // reads it.
    auto data = Town::MakePlayer(static_cast<int>(10 + x), parts, Gender::Girl);
    Script::SetGlobal("data", Value(data));
    // Splits the name at its spaces and looks up each word as a part, without giving a colour.
    Script::Run(
        "for name in data.Name:gmatch '%S+' do local code = Wardrobe.CodeOf(name) "
        "data.Avatar[ItemDataManager.Instance:GetItem(code).Site + 1] = code end",
        "wear");
    Role* role = Town::PlaceAvatar(data, {x, 0, 0});
    role->node->SetAngles({0, turn, 0});
    role->PlayAnimation(state, 0, 0.2f, 0, false);
  }
  Node* camera = town.camera->node;
  camera->SetPosition({0, 1, 2.6f});
  camera->LookAt({0, 0.75f, 0});
  Town::Frames(2);
  ExpectPicture(Screen::Shot(), "worn_together");
}
