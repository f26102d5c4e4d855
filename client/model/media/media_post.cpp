#include "client/model/media/media_post.hpp"

#include "client/model/media/httpconfuse.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"

RECORD(WWWForm);
METHODS(WWWForm, AddField, AddEncryptedField, AddFile);
CLASS(MediaPost, LuaBehaviour);
FIELDS(MediaPost, callback, downfinish);

namespace {
constexpr std::int64_t kLongestReply = 64 << 10;
}

void WWWForm::AddEncryptedField(std::string name, std::string value) {
  AddField(std::move(name), httpconfuse::converToRc4(std::move(value)));
}

bool WWWForm::AddFile(std::string path) {
  auto bytes = Files::Read(path);
  if (!bytes) return false;
  const auto slash = path.rfind('/');
  file = {"upfile", slash == std::string::npos ? "" : path.substr(slash + 1), "image/jpg", std::move(*bytes)};
  return true;
}

void MediaPost::Wake() {
  LuaBehaviour::Wake();
  World::KeepAcrossScenes(node);
}

MediaPost::Reply MediaPost::Read(Bytes body) {
  Json json;
  try {
    json = Json::Parse(httpconfuse::rc4converBack(std::move(body)));
  } catch (const std::exception&) {
    return {};
  }
  if (!json.Is(Json::Kind::Object)) return {};
  Reply reply;
  for (auto& [key, value] : json.AllMembers())
    if (!SameText(key, "errorno") && !SameText(key, "info"))
      reply.extra[key] = value.Is(Json::Kind::Text) ? value.Text() : "";
  if (json["errorno"].Is(Json::Kind::Missing)) return reply;
  reply.ok = SameText(json["errorno"].Text(), "true");
  reply.info = json["info"].Text();
  return reply;
}

Routine MediaPost::Post(std::string url, std::shared_ptr<WWWForm> form, Finished finished, Value job) {
  Reply reply;
  if (url.empty() || !form) {
    reply.info = Helper::GetLanguage(form ? "media_no_service" : "media_no_file");
    co_await NextFrame();  // the caller gets its object before the failure
  } else {
    LogInfo(Format("A post to {0}", url.substr(0, url.rfind('/'))));  // the rest is the player's ticket
    auto request = HttpRequest::Post(url, form->fields);
    request.file = form->file;
    www = HttpCall::Start(std::move(request));
    do {
      if (www->Received() > kLongestReply) www->Cancel();
      co_await NextFrame();
    } while (!www->IsDone());
    if (www->Error().empty())
      reply = Read(Bytes(www->Bytes()));
    else
      reply.info = Replace(www->Error(), url, Helper::GetLanguage("media_service"));
  }
  downfinish = true;
  Destroy(node);
  finished(job, reply.ok, reply.info, reply.extra);
}
