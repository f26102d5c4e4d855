#include "tests/engine/widgets/interface_fixture.hpp"

struct ScrollTest : InterfaceTest {
  void SetUp() override {
    InterfaceTest::SetUp();
    auto* node = new Node("list", camera);
    panel = node->Add<Panel>();
    panel->SetDepth(1);
    panel->SetClipping(Clipping::Hard);
    panel->SetBaseClip({0, 0, 400, 300});
    view = node->Add<ScrollView>();
    for (int i = 0; i < 20; ++i)
      rows.push_back(Make<HoleMask>(node, std::to_string(i), {0, 125 - i * 50}, 400, 50, true));
    Frame(2);
  }
  static std::size_t Drawn() {
    std::size_t vertices = 0;
    for (auto* batch : Batch::All())
      if (batch->shown) vertices += batch->vertices.size();
    return vertices / 4;
  }
  Panel* panel;
  ScrollView* view;
  std::vector<HoleMask*> rows;
};

TEST_F(ScrollTest, DrawsOnlyWhatIsInView) { EXPECT_EQ(Drawn(), 7u); }
