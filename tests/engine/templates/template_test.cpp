/*
 * Checks how markup templates become node trees and how mistakes in them are reported. The fixture
 * serves markup from a map, a test fills that map and loads by path, and a small component records
 * what it held when it woke. Assets and World are shared between tests, so TearDown removes the
 * source and clears the world, even after a failed assertion.
 */
#include "engine/templates/template.hpp"

#include <gtest/gtest.h>

#include "engine/objects/world.hpp"

class TemplateTestSlot : public Component {
 public:
  int width = 0;
  std::string text;
  std::vector<Ref<TemplateTestSlot>> others;
  Ref<Node> target;
  std::shared_ptr<Template> cell;
  // Not listed in FIELDS below, so markup cannot set it. If text were filled in after waking, this
  // would stay empty.
  std::string seen;
  void Wake() override { seen = text; }
};
CLASS(TemplateTestSlot, Component);
FIELDS(TemplateTestSlot, width, text, others, target, cell);

struct TemplateTest : testing::Test {
  void SetUp() override {
    // The lambda looks into files at each request, so a test can add markup after SetUp. It
    // captures this, so the source must be removed before the fixture is destroyed.
    Assets::AddSource("template test", [this](std::string_view path) -> std::optional<std::string> {
      auto found = files.find(path);
      return found == files.end() ? std::nullopt : std::optional(found->second);
    });
    // With the default width of 100 the component gets 100 - 2 * 10 = 80. Objects nested in a use
    // of the piece land at the slot element, here below Inner.
    files["UI/Shared/slot.tmpl"] = R"(<piece text="" width="100">
      <TemplateTestSlot name="Slot" text="{text}" width="{width - 2 * 10}" target="/Inner">
        <object name="Inner" at="1 2"><slot/></object>
      </TemplateTestSlot>
    </piece>)";
  }
  void TearDown() override {
    Assets::RemoveSource("template test");
    World::Clear();
  }
  // std::less<> lets find take the string_view directly, without building a string.
  std::map<std::string, std::string, std::less<>> files;
};

TEST_F(TemplateTest, SetsAllFieldsBeforeComponentsWake) {
  files["UI/cell.tmpl"] = "<object/>";
  // The repeat runs i = 1 and 2, so Slot2 sits at y = 2 * -50 = -100. The paths in others point at
  // objects further down in the markup, so they can be resolved only after those exist.
  files["UI/Window.tmpl"] = R"(<object layer="5">
    <TemplateTestSlot text="a {0} b" others="List/Slot1,List/Slot2" target="." cell="UI/cell.tmpl"/>
    <object name="List" active="false">
      <repeat count="2" from="1">
        <use piece="slot" name="Slot{i}" at="0 {i * -50}" text="no. {i}"><object name="Extra"/></use>
      </repeat>
    </object>
  </object>)";
  auto window = Assets::Load<Template>("UI/Window.tmpl");
  ASSERT_TRUE(window);
  EXPECT_FALSE(window->root->IsActive());
  Ref<Node> copy = window->Instantiate();
  const auto slot = copy->Get<TemplateTestSlot>();
  EXPECT_EQ(slot->seen, "a {0} b");
  EXPECT_EQ(slot->target.get(), copy.get());
  ASSERT_EQ(slot->others.size(), 2u);
  EXPECT_EQ(slot->others[1].get(), copy->Find("List/Slot2")->Get<TemplateTestSlot>());
  EXPECT_EQ(slot->others[1]->text, "no. 2");
  EXPECT_EQ(slot->others[1]->width, 80);
  EXPECT_EQ(slot->others[1]->target.get(), copy->Find("List/Slot2/Inner"));
  EXPECT_TRUE(copy->Find("List/Slot1/Inner/Extra"));
  EXPECT_EQ(copy->Find("List/Slot2")->LocalPosition().y, -100);
  EXPECT_EQ(copy->Find("List")->layer, 5);

  // The weak pointer watches without owning. Once window is reset the copy has to keep the
  // template alive, and its expiry after the copy is gone shows that Assets holds no owning
  // reference either.
  std::weak_ptr<Template> known = window;
  window = nullptr;
  EXPECT_FALSE(known.expired()) << "the copy keeps its template";
  DestroyNow(copy.get());
  FinishDestroyed();
  EXPECT_TRUE(known.expired());
}

TEST_F(TemplateTest, ErrorsNameFileAndLine) {
  // Markup, then how the message must go on after the file name. Only the start is compared, so
  // the unclosed tag fixes the line but not the parser's wording. A mistake that shows up inside a
  // piece names both the line using it and the line in the piece's file.
  const std::pair<const char*, const char*> cases[] = {
      {"<object>\n<Nobody/></object>", "line 2: there is no component Nobody"},
      {"<object>\n\n<TemplateTestSlot widht='3'/></object>", "line 3: TemplateTestSlot has no field widht"},
      {"<object><TemplateTestSlot width='wide'/></object>", "line 1: width cannot be \"wide\""},
      {"<object>\n<TemplateTestSlot target='../There'/></object>", "line 2: there is no object ../There"},
      {"<object><TemplateTestSlot others='.'/>\n<use piece='slto' name='a'/></object>",
       "line 2: there is no piece slto"},
      {"<object>\n<use piece='slot' colour='a'/></object>", "line 2: the piece has no parameter colour"},
      {"<object>\n<use piece='slot' width='a'/></object>",
       "line 2: UI/Shared/slot.tmpl: line 2: cannot calculate {width - 2 * 10}"},
      {"<object at='1 2 3 4'/>", "line 1: at cannot be \"1 2 3 4\""},
      {"<object>\n<open></object>", "line 2: "},
      {"", ""}};
  for (auto& [xml, expected] : cases) {
    files["UI/Bad.tmpl"] = xml;
    try {
      Assets::Load<Template>("UI/Bad.tmpl");
      ADD_FAILURE() << xml;
    } catch (const std::exception& error) {
      EXPECT_TRUE(std::string_view(error.what()).starts_with(std::string("UI/Bad.tmpl: ") + expected))
          << error.what();
    }
  }
}
