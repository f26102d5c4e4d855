#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/base/held.hpp"
#include "engine/http/http.hpp"

// A form for the media service. With a file it travels as multipart.
class WWWForm : public Object {
 public:
  void AddField(std::string name, std::string value) {
    fields.emplace_back(std::move(name), std::move(value));
  }
  void AddScrambled(std::string name, std::string value);
  bool AddFile(std::string path);  // as "upfile"; false when it cannot be read

  std::vector<std::pair<std::string, std::string>> fields;
  std::optional<HttpRequest::File> file;
};

// One form on its way to the media service, on an object of its own that outlives scenes and ends with the
// reply. Destroying the object abandons the post: nobody is called back.
class MediaPost : public LuaBehaviour {
 public:
  using Keys = std::map<std::string, std::string>;  // the reply's others; "" for what is no text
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
