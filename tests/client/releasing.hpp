#pragma once
#include "client/config/rows/catalogue.hpp"
#include "tests/client/playing.hpp"
#include "tests/editable_content.hpp"

// Releases new content while the client runs: the server has its own content folder, the client keeps the old
// data.
template <class Game = Playing>
struct Releasing : Game {
  Releasing() : Game(CopyContentForEdits()) {}

  void Release(const std::function<void(Qm::Catalogue&)>& change) {
    const std::string file = this->server.options.content + "/catalogue.bytes";
    auto all = Message::Read<Qm::Catalogue>(*Files::Read(file));
    change(*all);
    Files::Write(file, all->Encode());
  }
  template <class Row>
  void ReleaseEachRow(const std::string& name, const std::function<void(Row&)>& change) {
    ReleaseRows(name, [&](auto& rows) {
      for (auto& row : rows) change(static_cast<Row&>(*row));
    });
  }
  void ReleaseRows(const std::string& name, const std::function<void(TableRows&)>& change) {
    EditTable(this->server.options.content, name, change);
  }
};
