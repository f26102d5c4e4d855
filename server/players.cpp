// The making of a character, its record, what it wears, and the account's small questions.
#include "server/players.hpp"

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"

using namespace Qm;

namespace {

constexpr std::size_t kLongestNick = 12;
// Gold and diamonds are written into the record when a character is made, so new values affect new
// characters only. Stamina is not stored: Base sends this number for each character, so a change
// reaches existing ones too.
constexpr int kStartGold = 2000, kStartDiamonds = 100, kStartStamina = 10;
// What everybody finds in the bag: two sets of clothes, shoes, a cap, wings, a scooter.
constexpr int kStartBag[] = {20420, 20446, 20700, 20764, 20846, 20880, 21125, 21026, 20003, 23001, 23002};

// Turns a stored list into a vector for searching and changing; ToJson is the way back.
std::vector<int> Numbers(const Json& list) {
  std::vector<int> numbers;
  for (std::size_t i = 0; i < list.size(); ++i) numbers.push_back(list[i].Int());
  return numbers;
}
Json ToJson(const std::vector<int>& numbers) { return Json::Array(numbers.begin(), numbers.end()); }

// Replaces the whole character record and saves the accounts at once. Callers must pass a complete
// record, as a field left out would be lost.
void Keep(Session& player, Json character) {
  player.account->data.Set("character", std::move(character));
  player.server.accounts.Save();
}

// Goes through the accounts one by one, so the cost grows with their number. Names are compared by
// SameText, and the asker's own account is included; Create has made sure by then that it holds no
// character.
bool IsTaken(const GameServer& server, const std::string& nick) {
  for (auto& [name, account] : server.accounts.All())
    if (SameText(account->data["character"]["nick"].Text(), nick)) return true;
  return false;
}

// Checks run in order and the first failure decides the answer; nothing is stored until they have
// passed. The trimmed name is the one that is measured, compared and kept.
ret_error_code Create(Session& player, const CS_PacketCreateCharReq& request) {
  std::string nick(Trim(request.nick));
  // Trimming affects the ends only, so a tab or line break inside the name is caught here, as are
  // brackets and braces.
  if (nick.empty() || Units(nick) > kLongestNick || nick.find_first_of("[]{}\n\r\t") != std::string::npos)
    return ret_error_code::ERROR_ITEM_CHANGE_NICK_INVALID;
  // Without this check a second request would replace the existing character, with its gold,
  // diamonds and bag.
  if (Players::Has(*player.account)) return ret_error_code::ERROR_OPERATE_FAILED;
  if (IsTaken(player.server, nick)) return ret_error_code::ERROR_ITEM_CHANGE_NICK_ALREADY;
  std::vector<int> bag(std::begin(kStartBag), std::end(kStartBag));
  // The keys must match those that Base and Items read. `sign` is absent until the player first
  // changes the profile, and `worn` starts empty, so the starting clothes are in the bag but not
  // marked as in use.
  Keep(player, Json::Object({{"nick", nick},
                             {"gender", static_cast<int>(request.gender)},
                             {"icon", request.icon},
                             {"looks", ToJson(request.defaultavatar)},
                             {"skin", request.skin},
                             {"birthday", request.birthday},
                             {"constellation", request.constellation},
                             {"location", request.location},
                             {"made", Time::Utc() / 1000},
                             {"gold", kStartGold},
                             {"diamonds", kStartDiamonds},
                             {"bag", ToJson(bag)},
                             {"worn", Json::Array()}}));
  return ret_error_code::ERROR_NONE;
}

// Each handler works on the account of the asking session. Those that change something save before
// they send their answer, so a client that hears of success has its change already handed to the
// accounts for saving.
const Handlers kPlayers{
    On<CS_PacketCreateCharReq>([](Session& player, const auto& request) {
      player.Send<CS_PacketCreateCharRes>([&](auto& answer) {
        answer.res = Create(player, request);
        // The number is sent on refusal as well; `res` tells whether the character was made.
        answer.usersn = player.account->usersn;
      });
    }),

    On<CS_PacketUserinfoSelfReq>([](Session& player, const auto&) {
      // Without a character there is nothing to describe, and the request gets no answer at all.
      if (!Players::Has(*player.account)) return;
      player.Send<CS_PacketUserinfoSelfRes>([&](auto& answer) {
        answer.userinfo = std::make_shared<PacketUserInfo>();
        answer.userinfo->baseinfo = Players::Base(*player.account);
        answer.userinfo->iteminfo = Players::Items(*player.account);
      });
    }),

    // Puts a thing of the bag on, or takes it off.
    On<CS_PacketItemEquipReq>([](Session& player, const auto& request) {
      Json character = player.account->data["character"];
      auto bag = Numbers(character["bag"]), worn = Numbers(character["worn"]);
      // The code comes from the client, so it must be in the bag before it can enter `worn`.
      // Otherwise the record stays as it was and the answer is a failure.
      bool isOwned = std::find(bag.begin(), bag.end(), request.itemcode) != bag.end();
      if (isOwned) {
        // Removing the code first serves both directions and prevents duplicates. With 20420 and
        // 20700 worn, putting on 20420 gives 20700, 20420; taking it off leaves 20700.
        std::erase(worn, request.itemcode);
        if (request.inuse) worn.push_back(request.itemcode);
        character.Set("worn", ToJson(worn));
        Keep(player, character);
      }
      player.Send<CS_PacketItemEquipRes>([&](auto& answer) {
        answer.res = isOwned ? ret_error_code::ERROR_NONE : ret_error_code::ERROR_OPERATE_FAILED;
        answer.itemcode = request.itemcode;
        answer.inuse = request.inuse;
      });
    }),

    On<CS_PacketModifyUserReq>([](Session& player, const auto& request) {
      // Without this check, Keep would store a character made of these five fields alone, with no
      // name or bag.
      if (!Players::Has(*player.account))
        return player.Send<CS_PacketModifyUserRes>(
            [](auto& answer) { answer.res = ret_error_code::ERROR_OPERATE_FAILED; });
      // Starts from the stored record, since Keep replaces it whole: name, money, bag and clothes
      // carry over, and just the five fields below change.
      Json character = player.account->data["character"];
      character.Set("icon", request.icon);
      character.Set("birthday", request.birthday);
      character.Set("constellation", request.constellation);
      character.Set("location", request.location);
      character.Set("sign", request.sign);
      Keep(player, character);
      player.Send<CS_PacketModifyUserRes>();
    }),

    On<CS_PacketIntroInfoReq>([](Session& player, const auto&) {
      player.Send<CS_PacketIntroInfoRes>(
          [&](auto& answer) { answer.introlist = Numbers(player.account->data["guides"]); });
    }),
    On<CS_PacketIntroUpdateReq>([](Session& player, const auto& request) {
      // The guides are kept beside the character in the account's data, so these two requests need
      // no character. A guide reported twice is listed once, yet is still answered.
      auto guides = Numbers(player.account->data["guides"]);
      if (std::find(guides.begin(), guides.end(), request.intro) == guides.end())
        guides.push_back(request.intro);
      player.account->data.Set("guides", ToJson(guides));
      player.server.accounts.Save();
      player.Send<CS_PacketIntroUpdateRes>();
    }),

    On<CS_PacketAmIZhuboReq>([](Session& player, const auto&) { player.Send<CS_PacketAmIZhuboRes>(); }),
};

}  // namespace

// Rests on the presence of the record that Create stores. Handlers that need a character ask this
// first.
bool Players::Has(const Account& account) { return static_cast<bool>(account.data["character"]); }

std::shared_ptr<PacketItemInfo> Players::Item(int code, int count, bool inUse) {
  auto info = std::make_shared<PacketItemInfo>();
  info->itemcode = code;
  info->itemcnt = count;
  info->inuse = inUse;
  return info;
}

// Gives one entry of count 1 for each code in the bag, in the bag's order. With 20420 and 20446 in
// the bag and 20446 worn, two entries come back and the second is marked. A worn code that is not
// in the bag would not appear.
std::vector<std::shared_ptr<PacketItemInfo>> Players::Items(const Account& account) {
  const Json& character = account.data["character"];
  auto worn = Numbers(character["worn"]);
  std::vector<std::shared_ptr<PacketItemInfo>> items;
  for (int code : Numbers(character["bag"]))
    items.push_back(Item(code, 1, std::find(worn.begin(), worn.end(), code) != worn.end()));
  return items;
}

// Builds a new message from the record on each call, so changing the result does not change the
// account. Callers should check Has first.
std::shared_ptr<PacketBaseInfo> Players::Base(const Account& account) {
  const Json& character = account.data["character"];
  auto base = std::make_shared<PacketBaseInfo>();
  base->usersn = account.usersn;
  base->nick = character["nick"].Text();
  base->gender = static_cast<GENDER>(character["gender"].Int());
  base->icon = character["icon"].Int();
  base->gcash = character["gold"].Int();
  base->mcash = character["diamonds"].Int();
  base->tili = kStartStamina;
  base->birthday = character["birthday"].Int();
  base->costellation = character["constellation"].Int();
  base->location = character["location"].Text();
  base->sign = character["sign"].Text();
  base->defaultavatar = Numbers(character["looks"]);
  base->defaultskin = character["skin"].Int();
  base->buildsec = static_cast<std::uint32_t>(character["made"].Int64());
  return base;
}
