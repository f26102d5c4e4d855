/*
 * Checks how the replies of the GM service are read when their JSON is broken, incomplete or oddly
 * typed.
 */
#include "client/model/service/gm_data.hpp"

#include <gtest/gtest.h>

#include "tests/errors.hpp"

TEST(FeedbackReplies, InvalidRepliesAreRejectedOrPartlyRead) {
  ExpectErrors("GMGetType Parse fail!");
  for (const char* text : {"", "[]", "5", "{"}) EXPECT_EQ(GMGetType(text).status, "ffffff") << text;
  EXPECT_TRUE(GMGetType(R"({"status":"002001","data":[{"id":1}]})").typeList.empty());
  for (const char* data : {"null", "[5]", R"([{"id":"1"}])"})
    EXPECT_ANY_THROW(GMGetType(std::string(R"({"status":"000000","data":)") + data + "}")) << data;

  // The number 2.9 is cut down to 2; in "3,x, 5" the unreadable x is skipped and the blank before
  // 5 does no harm.
  const GMGetUnreadStatus unread(
      R"({"status":"000000","isUnRead":true,"unReadNum":2.9,"unReadIds":"3,x, 5"})");
  EXPECT_EQ(unread.unReadNum, 2);
  EXPECT_EQ(unread.unReadIds, (std::vector{3, 5}));
}
