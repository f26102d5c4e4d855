// Account creation and sign-in.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/wall_clocks.hpp"
#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/core/results.hpp"
#include "server/player/bans.hpp"
#include "server/player/channels.hpp"
#include "server/player/mail_if_disconnected.hpp"
#include "server/player/platform_kept.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kShortestDevice = 16;

// Counts wrong passwords per address, so that strangers elsewhere cannot lock a player out: each new address
// gets a try, however many others guess. From a known address, guesses block for seconds only.
class PasswordGuesses {
 public:
  // A known address is judged only by its own wrong guesses for this player, 5 in a row. Any other
  // address is also blocked after 40 wrong guesses over all names, and once the account has
  // collected 25 from everywhere, a single wrong guess from that address is enough. For an unknown
  // name, where `usersn` is 0, only the limit per address applies.
  bool AreTooMany(Session& session, int usersn) const {
    const std::string address = session.Address(), here = KeyFor(usersn, address);
    if (session.server.accounts.IsKnownAddress(usersn, address)) return counts.IsLimitReached(here, kInARow);
    const bool areMany = counts.IsLimitReached(std::to_string(usersn), kAtAccount);
    return counts.IsLimitReached(address, kFromAddress) ||
           (usersn && counts.IsLimitReached(here, areMany ? 1 : kInARow));
  }
  // One wrong password counts three times: for this player at this address, for the account, and
  // for the address. The checks in `AreTooMany` read the same three keys.
  void Add(Session& session, int usersn) {
    const std::string address = session.Address();
    const bool isAtHome = session.server.accounts.IsKnownAddress(usersn, address);
    counts.Take(KeyFor(usersn, address), kInARow, isAtHome ? kSoonForgotten : kRemembered);
    counts.Take(std::to_string(usersn), kAtAccount, kRemembered);
    counts.Take(address, kFromAddress, kRemembered);
  }
  // Clears only the count for this player at this address. The totals stay, so signing in to one
  // account does not wipe out guesses made at others.
  void Forget(Session& session, int usersn) { counts.Reset(KeyFor(usersn, session.Address())); }

 private:
  static constexpr int kInARow = 5, kAtAccount = 25, kFromAddress = 40;
  static constexpr double kRemembered = 60, kSoonForgotten = 10;  // seconds
  // The blank between both parts keeps this key apart from the plain number and the plain address,
  // which are counted in the same table.
  static std::string KeyFor(int usersn, const std::string& address) {
    return Format("{0} {1}", usersn, address);
  }
  RateLimits counts;
};

template <class Reply>
void Refuse(Session& session, ret_error_code why) {
  session.Send<Reply>([&](auto& answer) { answer.res = why; });
}

void SendAccount(Session& session, const std::string& name, const std::string& password) {
  session.Send<CS_PacketLoginRegisterRes>(
      [&](auto& answer) { answer.username = name, answer.passwd = password; });
}

bool MayAddAccount(Session& session) {
  // Asking also uses up one of the hourly accounts, so callers first rule out their other reasons
  // to refuse.
  return session.server.notes.Of<RateLimits>().Take("accounts from " + session.Address(),
                                                    session.server.options.mostFromOneAddress, kHour);
}

void Register(Session& session, const CS_PacketLoginRegisterReq& request) {
  constexpr auto refuse = Refuse<CS_PacketLoginRegisterRes>;
  const std::string name = request.username, password = request.passwd;
  if (!Accounts::IsValidName(name)) return refuse(session, kNameNotAllowed);
  if (!Accounts::IsValidPassword(password)) return refuse(session, kPasswordNotAllowed);
  if (session.server.accounts.Find(name)) return refuse(session, kNameTaken);
  if (!MayAddAccount(session)) return refuse(session, kTooManyAccounts);
  // Shared by both steps below: the background step writes the digest, and the step after it reads
  // it.
  auto digest = std::make_shared<std::string>();
  session.RunInBackground([=] { *digest = Accounts::Digest(password); },
                          [=](Session& session) {
                            // Someone else may have taken the name while the digest was computed,
                            // so the result of `Add` is checked although `Find` saw the name free
                            // before.
                            const int usersn = session.server.accounts.Add(name, *digest);
                            if (!usersn) return refuse(session, kNameTaken);
                            session.server.accounts.RememberAddress(usersn, session.Address());
                            SendAccount(session, name, password);
                          });
}

// Registers a guest by device; the client signs in with the answer.
void RegisterGuest(Session& session, const CS_PacketLoginAutoRegisterReq& request) {
  if (request.mac.size() < kShortestDevice)
    return Refuse<CS_PacketLoginRegisterRes>(session, kNameNotAllowed);
  std::string password;
  // Must be read before `Guest`, which may add an account.
  const int latest = session.server.store.Highest<Kept::Login>();
  const int usersn = session.server.accounts.Guest(request.mac, password);
  // A number above the former highest means that the device is new. If the highest was 41, a new
  // guest gets a number above it and counts against the limit, while a returning one has 41 or
  // less and does not.
  if (usersn > latest && !MayAddAccount(session)) {
    // Undoes the account that `Guest` has just added.
    session.RollBack();
    return Refuse<CS_PacketLoginRegisterRes>(session, kTooManyAccounts);
  }
  SendAccount(session, session.server.store.Get<Kept::Login>(usersn).name, password);
}

// The last step of every kind of sign-in. The ban is checked before anything changes, so a refused
// sign-in neither disconnects the player's other session nor marks this one as signed in.
void LetIn(Session& session, int usersn) {
  auto& login = session.server.store.Get<Kept::Login>(usersn);
  // Indexing adds an empty ban for a player without one; its `until` of 0 lies in the past and
  // lets the player through.
  if (const auto& ban = session.server.notes.Of<Bans>().players[usersn]; ban.until > Now())
    return session.Send<CS_PacketLoginLoginRes>([&](auto& answer) {
      answer.res = ERROR_LOGIN_BANID;
      answer.reason = ban.reason;
      // Capped because the field is an int, while a ban may end more than INT32_MAX seconds from
      // now, which is about 68 years.
      answer.remainsec = static_cast<int>(std::min<std::int64_t>(ban.until - Now(), INT32_MAX));
    });
  for (Session* other : session.server.Sessions())  // a player has only one session
    if (other != &session && other->usersn == usersn) session.server.Kick(*other);
  session.usersn = usersn;
  session.server.accounts.RememberAddress(usersn, session.Address());
  session.Send<CS_PacketLoginLoginRes>([&](auto& answer) {
    answer.username = login.name;
    answer.gslist = login.servers;
    // The first server in the list counts as the last one used. With an empty list, 0 asks for the
    // pick made for newcomers.
    answer.lastgsid = Channels::PickGameServer(session, login.servers.empty() ? 0 : login.servers[0]);
    answer.time = static_cast<std::uint32_t>(Now());
    const auto clocks = WallClocks::Here(Now());
    answer.clocks = std::make_shared<PacketServerClocks>();
    answer.clocks->ahead = clocks.ahead;
    answer.clocks->change = static_cast<std::uint32_t>(clocks.change);
    answer.clocks->aheadlater = clocks.aheadLater;
    answer.ontime = -1;  // no limit on play time
  });
}

void RefuseMoreTries(Session& session) {
  Refuse<CS_PacketLoginLoginRes>(session, kTooManyTries);
  session.Close();
}

// Counts wrong passwords. After too many, pending tries are refused too, whether right or wrong.
bool CheckPassword(Session& session, int usersn, bool matches) {
  auto& guesses = session.server.notes.Of<PasswordGuesses>();
  // Asked again although `SignIn` has asked already: other tries may have failed while this
  // password was being compared in the background.
  if (guesses.AreTooMany(session, usersn)) {
    RefuseMoreTries(session);
    return false;
  }
  if (matches) return true;
  guesses.Add(session, usersn);
  Refuse<CS_PacketLoginLoginRes>(session, kWrongPassword);
  return false;
}

void FinishSignIn(Session& session, int usersn) {
  session.server.notes.Of<PasswordGuesses>().Forget(session, usersn);
  LetIn(session, usersn);
}

// The desktop, the only platform supported, has no service to verify accounts. So a name's first sign-in
// creates its account, and later ones must bring the same secret.
void SignInByPlatform(Session& session, const std::string& name, const std::string& secret) {
  constexpr auto refuse = Refuse<CS_PacketLoginLoginRes>;
  if (!Accounts::IsValidName(name) || !Accounts::IsValidPassword(secret))
    return refuse(session, kWrongPassword);
  // 0 marks a name that signs in for the first time; the steps below branch on it.
  const int known = session.server.store.FindByName<Kept::PlatformAccount>(name);
  if (!known && !MayAddAccount(session)) return refuse(session, kTooManyAccounts);
  // For a new name this value does not matter, since the background step overwrites it with the
  // digest of the given secret.
  auto digest = std::make_shared<std::string>(session.server.store.Get<Kept::PlatformAccount>(known).secret);
  auto matches = std::make_shared<bool>();
  session.RunInBackground(
      [=] {
        if (!known) *digest = Accounts::Digest(secret);
        *matches = !known || Accounts::Matches(secret, *digest);
      },
      [=](Session& session) {
        auto& store = session.server.store;
        // The name is looked up again because its owner may have changed during the background
        // step. If two sessions bring the same new name at once, the second finds it registered
        // and is refused.
        const bool isSame = store.FindByName<Kept::PlatformAccount>(name) == known;
        if (!known && !isSame) return refuse(session, kWrongPassword);  // another session was first
        if (known && !CheckPassword(session, known, *matches && isSame)) return;
        int usersn = known;
        // The number is only a first guess, as a registered player may already use such a name. If
        // the highest is 41, it tries Player42, then Player43, until `Add` returns an account.
        for (int number = store.Highest<Kept::Login>() + 1; !usersn; ++number)
          usersn = session.server.accounts.Add("Player" + std::to_string(number));
        // For a known account this writes back the digest it already had.
        store.Get<Kept::PlatformAccount>(usersn).secret = *digest;
        store.SetName<Kept::PlatformAccount>(name, usersn);
        FinishSignIn(session, usersn);
      });
}

// Splits sign-ins into three kinds: guests are checked at once, while platform accounts and
// ordinary passwords are checked in the background. All of them end in `LetIn`.
void SignIn(Session& session, const CS_PacketLoginLoginReq& request) {
  if (session.gameServer) return Refuse<CS_PacketLoginLoginRes>(session, ERROR_LOGIN_ALREADY_LOGIN);
  // A malformed host is ignored, and the sign-in goes on with the session's former value.
  if (IsHostName(request.host)) session.host = request.host;
  // The `json` field marks a platform sign-in by being filled, and its content is not read here.
  const bool byPlatform = !request.json.empty();
  const int usersn = byPlatform ? session.server.store.FindByName<Kept::PlatformAccount>(request.username)
                                : session.server.accounts.Find(request.username);
  // Copied rather than referenced, because the background step uses it after this function has
  // returned.
  const std::string digest = session.server.store.Get<Kept::Login>(usersn).password;
  if (!byPlatform && Accounts::IsGuestDigest(digest))  // a guest's digest is quick to check: on this thread
    return Accounts::Matches(request.passwd, digest)
               ? LetIn(session, usersn)
               : Refuse<CS_PacketLoginLoginRes>(session, kWrongPassword);
  // A new platform name skips the guess limits; `SignInByPlatform` holds it to the hourly limit on
  // new accounts instead.
  const bool isNew = byPlatform && !usersn;  // no password to guess yet
  // Checked before the slow comparison, so a blocked client causes no background work.
  if (!isNew && session.server.notes.Of<PasswordGuesses>().AreTooMany(session, usersn))
    return RefuseMoreTries(session);
  if (byPlatform) return SignInByPlatform(session, request.username, request.passwd);
  auto matches = std::make_shared<bool>();
  // The password is copied into the task, since the request need not outlive this call.
  session.RunInBackground([=, password = request.passwd] { *matches = Accounts::Matches(password, digest); },
                          [=](Session& session) {
                            if (CheckPassword(session, usersn, *matches)) FinishSignIn(session, usersn);
                          });
}

// The platform keeps the phone number; this server only confirms.
void BindPhone(Session&, const CS_PacketBindMobileReq&, CS_PacketBindMobileRes&) {}

void Ping(Session& session, const CS_PacketLoginPingReq& request, CS_PacketLoginPingRes& answer) {
  Raise(session, SignOfLife{request.untouched});
  answer.time = static_cast<std::uint32_t>(Now());
}

const Handlers kLogin{
    On<CS_PacketLoginKeyReq>([](Session& session, const auto&) { session.ChangeKeys(); }),
    On<CS_PacketLoginRegisterReq>(Register),
    On<CS_PacketLoginAutoRegisterReq>(RegisterGuest),
    On<CS_PacketLoginLoginReq>(SignIn),
    Answer(BindPhone),
    Answer(Ping),
};

}  // namespace

}  // namespace Server
