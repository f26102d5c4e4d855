#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/base/held.hpp"
#include "engine/http/http.hpp"

// A form for the media service. With a file it is sent as multipart.
class WWWForm : public Object {
 public:
  void AddField(std::string name, std::string value) {
    fields.emplace_back(std::move(name), std::move(value));
  }
  void AddEncryptedField(std::string name, std::string value);
  bool AddFile(std::string path);  // as "upfile"; false when it cannot be read

  std::vector<std::pair<std::string, std::string>> fields;
  std::optional<HttpRequest::File> file;
};

// One post to the media service, on a separate object that outlives scenes until the reply. Destroying the
// object cancels the post without a callback.
class MediaPost : public LuaBehaviour {
 public:
  using Keys = std::map<std::string, std::string>;  // other reply members; "" for non-texts
  using Finished = Callback<void(Value job, bool ok, std::string info, Keys extra)>;
  struct Reply {
    bool ok = false;
    std::string info;
    Keys extra;
  };
  static Reply Read(Bytes body);

  Finished callback;
  bool downfinish = false;
  void Wake() override;

 protected:
  Routine Post(std::string url, std::shared_ptr<WWWForm> form, Finished finished, Value job);
  Held<HttpCall> www;
};
