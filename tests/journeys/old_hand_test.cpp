// Tests that all texts stay readable for an account at its limits, among names in other alphabets.
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/label.hpp"
#include "server/core/days.hpp"
#include "server/core/names.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/playing.hpp"

namespace {

constexpr int kGold = 123'456'789, kDiamonds = 12'345'678, kSomething = 43'210, kRose = 25001;

// Mixes accented Latin letters with Korean, Cyrillic, Greek and Chinese characters and Japanese
// kana, so that the fonts have to cover all of them.
const char* const kNames[] = {"Łukasz",  "Nguyễn", "김민지",     "Šárka", "Їжачок",
                              "Γιάννης", "臺灣人", "渡邊さくら", "Oğuz"};

struct VeteranAccount : Playing {
  // Writes the large values straight into the server's state. The client doesn't notice such
  // changes by itself, so it asks for its data again at the end and waits until the gold has
  // arrived.
  VeteranAccount() {
    server.Do([&] {
      FillTheBag();
      auto& base = Server::Players::Base(server, usersn);
      base.gcash = kGold, base.mcash = kDiamonds;
      base.level = 60, base.exp = kSomething;
      base.charmlevel = base.popularlevel = base.consumelevel = 30;
      auto& character = server.store.Get<Kept::Character>(usersn);
      character.partyCoins = kGold;
      Server::Bag::Give(server, usersn, kRose, kSomething);
      auto& guild = *Server::Guilds::Find(server, Server::Guilds::Found(server, usersn, "Roof Cats", "Meow"));
      guild.level = 8, guild.exp = 31'000;
      // Comes after the guild's level and experience are set, so that the message carries the new
      // values.
      Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
      // Hands out each name once. When the names run out, the remaining inhabitants keep their
      // own.
      auto next = std::begin(kNames);
      for (auto* one : Server::Inhabitants::All(server))
        if (next != std::end(kNames))
          Server::Names::Change<Kept::Character>(
              server.store, Server::Players::Base(server, one->usersn).nick, *next++, one->usersn);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the purse", [] { return RoleManager::Instance().SelfData()->Gold == kGold; });
  }

  // Fills the bag with clothes, some of which expire within an hour.
  void FillTheBag() {
    constexpr std::size_t kClothes = 180;
    constexpr int kMinutes = 44;
    const auto all = server.catalogue.Items(static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVATAR));
    // min() is needed because first() must not be asked for more elements than the catalogue has.
    for (auto* thing : std::span(all).first(std::min(kClothes, all.size())))
      Server::Bag::Give(server, usersn, thing->id, 1);
    for (auto& item : Server::Bag::Items(server, usersn))
      if (item->expireddate)
        item->expireddate = static_cast<std::uint32_t>(Server::Now() + kMinutes * Server::kMinute);
  }

  // Returns the visible numbers that are cut off with dots.
  std::string FindCutNumbers() {
    // Collects the texts with a space after each, so an empty result means that no number is cut
    // and a failed check prints the culprits.
    std::string found;
    for (auto* label : Label::Live()) {
      if (!label->node->IsActive()) continue;
      const std::string text = label->Text();
      // The last digit, K or M must be the last character: in "12.3K" it is at 4, and the size is
      // 5. Empty text has to be ruled out first, since find_last_of() then returns npos, which
      // equals 0 - 1 in unsigned arithmetic.
      const bool endsInNumber = !text.empty() && text.find_last_of("0123456789KM") == text.size() - 1;
      // Text() is the whole text and ProcessedText() the one that is drawn, so the dots appear
      // only in the second.
      if (endsInNumber && label->ProcessedText().ends_with("...")) found += text + " ";
    }
    return found;
  }
};

}  // namespace

TEST_F(VeteranAccount, LargeNumbersFitInEveryWindow) {
  const std::pair<int, int> kSizes[] = {{960, 640}, {960, 720}, {1280, 590}};
  for (const char* window : {"BagWindow", "PartyDanceShopWindow", "RankingWindow", "PresentWindow",
                             "PersonalWindow", "ShopWindow", "FriendShipWindow", "ChatWindow",
                             "DanceHallWindow", "RechargeWindow", "GuildWindow", "GuildBattleRankWindow"}) {
    Open(window, std::string(window) == "PersonalWindow" ? Args{RoleManager::Instance().SelfData()} : Args{});
    Seconds(1);
    Qm::UIManager::CloseWindow("RoleLevelUpWindow", true);  // closes the notice of Juno's new level
    // Runs once for each window, at the screen size then in force. The loop over sizes below only
    // takes pictures, and only if there is a folder for them.
    EXPECT_EQ(FindCutNumbers(), "") << window;
    if (!PicturesFolder().empty())
      for (auto [width, height] : kSizes) {
        Screen::SetSize(width, height);
        Seconds(0.5);
        Shot(Format("{0}_{1}", window, height));
      }
    Qm::UIManager::CloseWindow(window, true);
  }
}

TEST_F(VeteranAccount, TheWishPoolShowsLongNamesInFull) {
  server.Do([&] {
    // Counts from 10 to 99, so that every new name has two digits and the same length, and stops
    // renaming after that.
    for (int number = 10; auto* one : Server::Inhabitants::All(server))
      if (number < 100)
        Server::Names::Change<Kept::Character>(server.store, Server::Players::Base(server, one->usersn).nick,
                                               Format("Małgorzata{0}", number++), one->usersn);
  });
  Open("WishPoolWindow");
  Seconds(1);
  int seen = 0;
  for (auto* label : Label::Live()) {
    if (!label->node->IsActive() || !label->Text().starts_with("Małgorzata")) continue;
    EXPECT_EQ(label->ProcessedText(), label->Text());
    ++seen;
  }
  // Without this count the test would also pass if the pool showed none of the long names.
  EXPECT_GT(seen, 2);
}
