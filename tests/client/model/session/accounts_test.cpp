// What belongs to an account, and not to the device or to the evening.
#include "client/model/songs/music_manager.hpp"
#include "engine/widgets/sprite.hpp"
#include "server/pay/pay_kept.hpp"
#include "tests/client/signing_in.hpp"

TEST_F(Playing, EachSignInBringsWhatThatAccountHasPaidAndSung) {
  constexpr int kSong = 20021;
  Guest ada(server, "Ada");
  MusicManager::Instance().AddHasSingSongs(kSong);
  server.Do([&] { server.store.Get<Kept::Payments>(usersn).total = 60; });
  for (auto& [player, songs, sign] :
       {std::tuple{ada.usersn, 0u, "sq_btn_shouchong"}, {usersn, 1u, "sq_btn_chongzhi"}}) {
    SignInAs(*this, player);
    Until(sign, [&] {
      return Sees("CommunityWindow/TopRight/TopUp/Icon") &&
             WaitFor("CommunityWindow/TopRight/TopUp/Icon")->Get<Sprite>()->SpriteName() == sign;
    });
    EXPECT_EQ(MusicManager::Instance().GetHasSingSongs().size(), songs);
  }
}
