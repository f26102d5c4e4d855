/*
 * Steps scene effects through simulated frames and checks what they leave on nodes and materials.
 * Each test builds a Town first, attaches an effect component to a new node, advances time with
 * Town::Frames and then reads scale, texture offset, colour or active state. Expected values rest
 * on a frame lasting about a thirtieth of a second.
 */
#include "client/world/scene/effect_animators.hpp"

#include "client/world/scene/effect_target.hpp"
#include "engine/physics/physics.hpp"
#include "tests/client/world/town.hpp"

TEST(EffectAnimators, ALightSpotStretchesOnASlantAndHidesOutOfReach) {
  Town town;
  auto* floor = (new Node("floor"))->Add<BoxCollider>();
  // The box is 1 thick and centred at -0.5, so its upper face lies exactly at height 0, where the
  // target is.
  floor->size = {1000, 1, 1000}, floor->center = {0, -0.5f, 0};
  auto* lamp = (new Node("lamp"))->Add<LightProjector>();
  lamp->m_From = lamp->node, lamp->m_To = new Node("target"), lamp->m_Pfb = new Node("spot");
  lamp->node->SetPosition({0, 10, -10 * std::sqrt(3.0f)});  // the lamp shines at 60 degrees from upright
  Town::Frames(2);
  // A round beam falling at 60 degrees covers 1 / cos 60° = 2 times its width along the slant, so
  // z must be twice x.
  EXPECT_NEAR(lamp->m_Pfb->LocalScale().z / lamp->m_Pfb->LocalScale().x, 2, 0.01f);
  EXPECT_NEAR(lamp->m_Pfb->Forward().z, 1, 0.01f);
  lamp->node->SetPosition({0, 120, 0});
  Town::Frames(1);
  EXPECT_FALSE(lamp->m_Pfb->Active());
}

TEST(EffectAnimators, AnAnimatedMaterialScrollsAndEndsWithItsLife) {
  Town town;
  // A Ref turns empty when its node is destroyed, which lets the last check see that the effect
  // has removed itself.
  Ref<Node> object = new Node("glow");
  auto* renderer = object->Add<MeshRenderer>();
  renderer->SetMaterial(std::make_shared<Material>("add"));
  auto* animator = object->Add<VexaMaterial>();
  animator->life = 3, animator->UVSpeed = {0.5f, 0};
  Town::Frames(60);
  // Sixty frames are two seconds, and 0.5 per second times 2 gives an offset of 1. The 35 frames
  // that follow pass the life of 3 seconds.
  EXPECT_NEAR(renderer->SharedMaterial()->textureOffset.x, 1, 0.05f);
  EXPECT_FLOAT_EQ(renderer->SharedMaterial()->color.a, 0.5f);
  Town::Frames(35);
  EXPECT_FALSE(object);
}

TEST(EffectAnimators, ARestartedEffectKeepsItsSpeed) {
  Town town;
  auto* object = new Node("glow");
  auto* renderer = object->Add<MeshRenderer>();
  renderer->SetMaterial(std::make_shared<Material>("add"));
  object->Add<VexaMaterial>()->UVSpeed = {1, 0};
  Town::Frames(1, 0);
  for (int i = 0; i < 30; ++i) {
    // Switching off and on before each frame must neither lose the offset reached so far nor add
    // to the speed: 30 frames at 1 per second still give 1.
    object->SetActive(false);
    object->SetActive(true);
    Town::Frames(1);
  }
  EXPECT_NEAR(renderer->SharedMaterial()->textureOffset.x, 1, 0.05f);
}

TEST(EffectAnimators, TheLatestRequestDecidesWhetherAnEffectShows) {
  Town town;
  auto* slot = (new Node("slot"))->Add<EffectTarget>();
  slot->setEffectId(148);
  slot->ShowEffect(1);
  slot->ShowEffect(0);
  Town::Frames(45);
  EXPECT_TRUE(slot->effect()->Active());
  slot->ShowEffectDelay(1, 2);
  // Hiding must also cancel the delayed request made just before it, or the effect would reappear
  // during the following 45 frames.
  slot->HideEffect();
  Town::Frames(45);
  EXPECT_FALSE(slot->effect()->Active());
  slot->setEffectId(137);
  Town::Frames(1);
  // A new effect replaces the old one under the slot; a second child would mean that the old one
  // had stayed.
  EXPECT_EQ(slot->node->ChildCount(), 1);
}
