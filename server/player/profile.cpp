// Creating a character, editing its profile, and small requests about the account.
#include "client/protocol/head_icon.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/accounts_kept.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"
#include "server/core/names.hpp"
#include "server/core/results.hpp"
#include "server/player/expiry.hpp"
#include "server/player/listener.hpp"
#include "server/player/looks.hpp"
#include "server/player/mail_if_disconnected.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kLongestNick = 12, kLongestPlace = 40, kLongestSignature = 100;
constexpr int kStarSigns = 12, kSkin = 330, kNameCard = 100030;

// An invite code is the letter T and the inviter's number.
std::string InviteCodeOf(int usersn) { return Format("T{0}", usersn); }

// Rebuilding the code from the parsed number checks the whole text: "T42" gives 42 and matches,
// but "X42" does not. An empty code or a lone "T" gives 0 and fails against "T0".
int FindInviter(Session& player, std::string_view code) {
  code = Trim(code);
  const int usersn = code.empty() ? 0 : ToNumber<int>(code.substr(1)).value_or(0);
  Require(SameText(code, InviteCodeOf(usersn)) && usersn != player.usersn &&
              Players::Exists(player.server, usersn),
          ERROR_INVITE_MASK_NOTEXIST);
  return usersn;
}

// Shared by creating a character and editing its profile.
template <class Request>
void SetProfile(const Catalogue& catalogue, PacketBaseInfo& base, const Request& request) {
  // A birthday of 0 is none. A day's slack is for time zones; a year beyond 2038 arrives as one before 1970.
  Require(request.birthday >= -kDay && request.birthday - kDay <= Now(), kNoBirthday);
  Require(request.constellation >= 0 && request.constellation <= kStarSigns, kNoBirthday);
  // Only changed texts are checked, so that a kept one cannot block other edits.
  if (request.location != base.location) RequireReadable(request.location, kLongestPlace);
  if (request.sign != base.sign) RequireReadable(request.sign, kLongestSignature);
  const int hair = Likeness::Of(request.icon).hair;
  Require(request.icon >= 0 && (!hair || catalogue.Item(hair)), kLooksNotAllowed);
  // All checks come before the first assignment: Modify passes the stored record, which a refused
  // request must leave unchanged.
  base.icon = request.icon;
  base.birthday = request.birthday;
  base.costellation = request.constellation;
  base.location = request.location;
  base.sign = request.sign;
}

void ChooseLooks(const Catalogue& catalogue, PacketBaseInfo& base, const CS_PacketCreateCharReq& request) {
  Require(request.gender == GENDER::GENDER_MALE || request.gender == GENDER::GENDER_FEMALE, kLooksNotAllowed);
  const auto skin = catalogue.Item(request.skin);
  // Skin 0 passes; any other number must be a catalogue item of the skin kind.
  Require(!request.skin || (skin && skin->subType == kSkin), kLooksNotAllowed);
  // Allows one default item per body slot: `insert` fails for a second one with the same `site`.
  // The starter test comes first, so `site` is read only for starter items.
  std::set<int> places;
  for (int code : request.defaultavatar)
    Require(catalogue.IsStarterItem(code) && places.insert(catalogue.Item(code)->site).second,
            kLooksNotAllowed);
  base.gender = request.gender;
  base.defaultskin = request.skin;
  base.defaultavatar = request.defaultavatar;
}

void Create(Session& player, const CS_PacketCreateCharReq& request, CS_PacketCreateCharRes& answer) {
  answer.usersn = player.usersn;
  // Trimmed first, so that the tests and the stored nick use the same text.
  const std::string nick(Trim(request.nick));
  Require(IsAllowedName(nick, kLongestNick), ERROR_ITEM_CHANGE_NICK_INVALID);
  // Needed because Make would replace an existing character, its money included.
  Require(!Players::Exists(player.server, player.usersn), ERROR_OPERATE_FAILED);
  Require(!Players::Find(player.server, nick), ERROR_ITEM_CHANGE_NICK_ALREADY);
  auto& base = Players::Make(player, nick);
  ChooseLooks(player.server.catalogue, base, request);
  SetProfile(player.server.catalogue, base, request);
  if (Trim(request.invitemask).empty()) return;
  const int inviter = player.My<Kept::Character>().invitedBy = FindInviter(player, request.invitemask);
  PlayerListener::Call(&PlayerHooks::brings, player.server, inviter, player.usersn);
}

void ChangeNick(Session& player, const CS_PacketChangeNickReq& request, CS_PacketChangeNickRes& answer) {
  auto& base = Players::Base(player.server, player.usersn);
  // Holds the old nick until the change is done, so a refusal below leaves it in the answer.
  answer.newnick = base.nick;
  const std::string nick(Trim(request.newnick));
  Require(IsAllowedName(nick, kLongestNick), ERROR_ITEM_CHANGE_NICK_INVALID);
  const int owner = Players::Find(player.server, nick);
  // Find may name the player as the owner of a nick that differs from the current one; that change
  // is allowed.
  Require(nick != base.nick && (!owner || owner == player.usersn), ERROR_ITEM_CHANGE_NICK_ALREADY);
  // Taken after the checks of the nick, so that a refused one costs no card; without a card, Take
  // refuses before the nick changes.
  Bag::Take(player, kNameCard, 1, ERROR_ITEM_CHANGE_NICK_NOMONEY);
  Names::Change<Kept::Character>(player.server.store, base.nick, nick, player.usersn);
  answer.newnick = nick;
  Raise(player, LooksChanged{});
}

void Modify(Session& player, const CS_PacketModifyUserReq& request, CS_PacketModifyUserRes&) {
  // Looks::Update then works out the icon again, so the requested one lasts only if the player has
  // no hair item and the icon shows no hair.
  SetProfile(player.server.catalogue, Players::Base(player.server, player.usersn), request);
  Looks::Update(player);  // shows others the new profile
}

// Sends its own message rather than filling an answer, so that it can stay silent while there is
// no character and send the values after the info.
void SendOwnInfo(Session& player, const CS_PacketUserinfoSelfReq&) {
  if (!Players::Exists(player.server, player.usersn)) return;
  // Also makes DropPendingLetters discard the letters that wait for this proof. Hearts and
  // portrait are brought up to date next, before the message copies them.
  Raise(player, SignOfLife{});                  // proves that the client is there
  Hearts::Count(player.server, player.usersn);  // adds hearts that have grown since
  Bag::WatchExpiry(player);
  Looks::RenewPortrait(player.server, player.usersn);
  player.Send<CS_PacketUserinfoSelfRes>([&](auto& answer) {
    // Info is made for others: its money is zero and its items are only the worn ones, so both
    // parts are replaced.
    answer.userinfo = Players::Info(player.server, player.usersn);
    answer.userinfo->baseinfo = Message::Copy(Players::Base(player.server, player.usersn));  // with money
    answer.userinfo->iteminfo = Bag::Items(player.server, player.usersn);
    answer.granted = player.My<Kept::Granted>().numbers;
  });
  Players::SendPlayerValues(player.server, player.usersn);  // some values are in no other message
}

void SendInviteCode(Session& player, const CS_PacketInviteMaskReq&, CS_PacketInviteMaskRes& answer) {
  answer.mask = InviteCodeOf(player.usersn);
}

void CheckInviteCode(Session& player, const CS_PacketInviteMaskCheckReq& request,
                     CS_PacketInviteMaskCheckRes& answer) {
  answer.mask = Cut(request.mask, 0, kLongestPlace);
  // Only the refusal matters here; the number found is not used.
  FindInviter(player, request.mask);
}

// Players may refuse payment requests and love letters.
void SetRefusedLetters(Session& player, const CS_PacketAcceptBillReq& request, CS_PacketAcceptBillRes&) {
  Require(Players::Exists(player.server, player.usersn), ERROR_OPERATE_FAILED);
  auto& character = player.My<Kept::Character>();
  // The request says what is accepted, the record what is refused.
  character.refusesBills = !request.acceptbill;
  character.refusesLoveLetters = !request.acceptconfess;
  Players::SendPlayerValues(player.server, player.usersn);
}

const Handlers kProfile{Answer(Create),           Answer(Modify),
                        Answer(ChangeNick),       On<CS_PacketUserinfoSelfReq>(SendOwnInfo),
                        Answer(SendInviteCode),   Answer(CheckInviteCode),
                        Answer(SetRefusedLetters)};

}  // namespace

}  // namespace Server
