#pragma once
#include "client/config/rows/catalogue.hpp"
#include "engine/device/files.hpp"
#include "tests/client/playing.hpp"
#include "tools/tables/table_text.hpp"

// The town's content changes while people play: the server has a folder of its own, and the game has what was
// there before.
template <class Game = Playing>
struct Releasing : Game {
  Releasing() : Game(OwnContent()) {}

  void Release(const std::function<void(Qm::Catalogue&)>& change) {
    const std::string file = this->server.options.content + "/catalogue.bytes";
    auto all = Message::Read<Qm::Catalogue>(*Files::Read(file));
    change(*all);
    Files::Write(file, all->Encode());
  }
  template <class Row>
  void ReleaseTable(const std::string& name, const std::function<void(Row&)>& change) {
    ReleaseRows(name, [&](auto& rows) {
      for (auto& row : rows) change(static_cast<Row&>(*row));
    });
  }
  // Always from the table as it is in the repository.
  void ReleaseRows(const std::string& name,
                   const std::function<void(std::vector<std::shared_ptr<Message>>&)>& change) {
    auto table = TableText::Read(*Files::Read("content/tables/server/" + name + ".table"), name);
    change(table.rows);
    Files::Write(this->server.options.tables + "/" + name + ".bytes", table.Encode());
  }

 private:
  static std::string OwnContent() {
    const std::string own = Device::persistentPath + "/content";
    std::filesystem::create_directories(own);
    for (auto& part : std::filesystem::directory_iterator(Server::ServerOptions().content)) {
      const auto place = own / part.path().filename();
      if (part.is_directory() && part.path().filename() != "tables")
        std::filesystem::create_directory_symlink(std::filesystem::absolute(part.path()), place);
      else
        std::filesystem::copy(part.path(), place);
    }
    return own;
  }
};
