/*
 * Checks that a price's wording follows its amount, while gold reads the same in the singular.
 */
#include "client/pieces/prices.hpp"

#include "tests/client/ui/stage.hpp"

TEST_F(Stage, APriceOfOneIsNamedInTheSingular) {
  EXPECT_EQ(Prices::PriceText(CostType::Diamond, 1), "1 diamond");
  EXPECT_EQ(Prices::PriceText(CostType::Diamond, 40), "40 diamonds");
  EXPECT_EQ(Prices::PriceText(CostType::Gold, 1), "1 gold");
}
