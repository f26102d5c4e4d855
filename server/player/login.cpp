// Making an account, and signing in to it.
#include "client/protocol/messages/account.hpp"
#include "server/core/results.hpp"
#include "server/player/platform_kept.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kFirstWorld = 1;
constexpr std::size_t kShortestDevice = 16;

// Tries at a password. One counts from the moment it is made, so that many lines at once get no more.
class Tries {
 public:
  bool Begin(int usersn, const std::string& address) {
    std::erase_if(counts, [](auto& each) { return each.second.until <= Time::Real(); });
    auto spent = [&](const std::string& key, int most) {
      return counts.contains(key) && counts[key].tries >= most;
    };
    const std::string account = std::to_string(usersn);
    if ((usersn && spent(account, kMostForAccount)) || spent(address, kMostFromAddress)) return false;
    for (auto& key : {account, address}) counts[key] = {counts[key].tries + 1, Time::Real() + kRemembered};
    return true;
  }
  void Succeeded(int usersn, const std::string& address) {
    counts.erase(std::to_string(usersn));
    if (counts.contains(address)) --counts[address].tries;
  }

 private:
  static constexpr int kMostForAccount = 5, kMostFromAddress = 20;
  static constexpr double kRemembered = 60;  // seconds from the latest
  struct Count {
    int tries = 0;
    double until = 0;
  };
  std::map<std::string, Count> counts;
};

template <class Reply>
void Refuse(Session& session, ret_error_code why) {
  session.Send<Reply>([&](auto& answer) { answer.res = why; });
}

void Welcome(Session& session, const std::string& name, const std::string& password) {
  session.Send<CS_PacketLoginRegisterRes>(
      [&](auto& answer) { answer.username = name, answer.passwd = password; });
}

void Register(Session& session, const CS_PacketLoginRegisterReq& request) {
  constexpr auto refuse = Refuse<CS_PacketLoginRegisterRes>;
  const std::string name = request.username, password = request.passwd;
  if (!Accounts::IsName(name)) return refuse(session, kNameNotAllowed);
  if (!Accounts::IsPassword(password)) return refuse(session, kPasswordNotAllowed);
  if (session.server.accounts.Find(name)) return refuse(session, kNameTaken);
  auto digest = std::make_shared<std::string>();
  session.Aside([=] { *digest = Accounts::Digest(password); },
                [=](Session& session) {
                  if (!session.server.accounts.Add(name, *digest)) return refuse(session, kNameTaken);
                  Welcome(session, name, password);
                });
}

// A guest: the device stands for the player, who signs in with what comes back.
void RegisterGuest(Session& session, const CS_PacketLoginAutoRegisterReq& request) {
  if (request.mac.size() < kShortestDevice)
    return Refuse<CS_PacketLoginRegisterRes>(session, kNameNotAllowed);
  std::string password;
  const int usersn = session.server.accounts.Guest(request.mac, password);
  Welcome(session, session.server.store.Get<Kept::Login>(usersn).name, password);
}

void LetIn(Session& session, int usersn) {
  auto& login = session.server.store.Get<Kept::Login>(usersn);
  if (login.bannedUntil > Now())
    return session.Send<CS_PacketLoginLoginRes>([&](auto& answer) {
      answer.res = ERROR_LOGIN_BANID;
      answer.reason = login.banReason;
      answer.remainsec = static_cast<int>(login.bannedUntil - Now());
    });
  for (Session* other : session.server.Sessions())  // one player, one place
    if (other != &session && other->usersn == usersn) session.server.Kick(*other);
  session.usersn = usersn;
  session.Send<CS_PacketLoginLoginRes>([&](auto& answer) {
    answer.username = login.name;
    answer.gslist = login.servers;
    answer.lastgsid = login.servers.empty() ? kFirstWorld : login.servers[0];
    answer.time = static_cast<std::uint32_t>(Now());
    answer.ontime = -1;  // nobody's play time is limited here
  });
}

// The only platform that this server knows is the desktop's, which has nobody to ask. So a name's first
// sign-in makes its account, and each later one must bring the same secret.
void SignInByPlatform(Session& session, const std::string& name, const std::string& secret) {
  constexpr auto refuse = Refuse<CS_PacketLoginLoginRes>;
  if (!Accounts::IsName(name) || !Accounts::IsPassword(secret)) return refuse(session, kWrongPassword);
  const int known = session.server.store.Named<Kept::PlatformAccount>(name);
  auto digest = std::make_shared<std::string>(session.server.store.Get<Kept::PlatformAccount>(known).secret);
  auto matches = std::make_shared<bool>();
  session.Aside(
      [=] {
        if (!known) *digest = Accounts::Digest(secret);
        *matches = !known || Accounts::Matches(secret, *digest);
      },
      [=](Session& session) {
        auto& store = session.server.store;
        if (!*matches || store.Named<Kept::PlatformAccount>(name) != known)
          return refuse(session, kWrongPassword);
        int usersn = known;
        for (int number = store.Highest<Kept::Login>() + 1; !usersn; ++number)
          usersn = session.server.accounts.Add("Player" + std::to_string(number));
        store.Get<Kept::PlatformAccount>(usersn).secret = *digest;
        store.Name<Kept::PlatformAccount>(name, usersn);
        session.server.notes.Of<Tries>().Succeeded(usersn, session.Address());
        LetIn(session, usersn);
      });
}

void SignIn(Session& session, const CS_PacketLoginLoginReq& request) {
  constexpr auto refuse = Refuse<CS_PacketLoginLoginRes>;
  if (session.gameServer) return refuse(session, ERROR_LOGIN_ALREADY_LOGIN);
  const bool byPlatform = !request.json.empty();
  const int usersn = byPlatform ? session.server.store.Named<Kept::PlatformAccount>(request.username)
                                : session.server.accounts.Find(request.username);
  if (!session.server.notes.Of<Tries>().Begin(usersn, session.Address())) {
    refuse(session, kTooManyTries);
    return session.Close();
  }
  if (byPlatform) return SignInByPlatform(session, request.username, request.passwd);
  auto matches = std::make_shared<bool>();
  session.Aside(
      [matches, password = request.passwd, digest = session.server.store.Get<Kept::Login>(usersn).password] {
        *matches = Accounts::Matches(password, digest);
      },
      [=](Session& session) {
        if (!*matches) return refuse(session, kWrongPassword);
        session.server.notes.Of<Tries>().Succeeded(usersn, session.Address());
        LetIn(session, usersn);
      });
}

// The platform keeps the number; this server only says that it has heard.
void BindPhone(Session&, const CS_PacketBindMobileReq&, CS_PacketBindMobileRes&) {}

void Ping(Session&, const CS_PacketLoginPingReq&, CS_PacketLoginPingRes&) {}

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
