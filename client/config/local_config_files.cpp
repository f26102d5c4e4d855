/*
 * Reads two kinds of CSV file into typed rows while the objects are constructed. GetCfg then
 * returns those rows, or the ones of the matching DataManager table if the file gave none, so a
 * caller need not know which source is in use.
 */
#include "client/config/local_config_files.hpp"

#include "client/core/local_csv.hpp"

RECORD(LocalConfigFile);
CONSTRUCTOR(LocalConfigFile, std::string);
RECORD(LocalDanceMovieConfigFile);
CONSTRUCTOR(LocalDanceMovieConfigFile, std::string);

namespace {
template <class Row, class Table>
std::vector<std::shared_ptr<Row>> OwnOrPackagedRows(const std::vector<std::shared_ptr<Row>>& own,
                                                    const Table& table) {
  // It is one source or the other: a single row of its own hides all the packaged ones.
  if (!own.empty()) return own;
  std::vector<std::shared_ptr<Row>> rows;
  // Copies pointers, not rows, so a change to a returned row also shows in the table.
  for (auto row : table->GetUnits()) rows.push_back(row);
  return rows;
}
}  // namespace

LocalConfigFile::LocalConfigFile(std::string filename) {
  // The callback reads the fields 0 to 11, so the 12 has to change along with it.
  ReadLocalCsv(filename, 12, [this](const std::vector<std::string_view>& field) {
    auto row = std::make_shared<Qm::WeddingPlanning>();
    row->talk = field[0];
    row->time1 = CsvNumber(field[1]);
    row->maleanim = field[2];
    row->time2 = CsvNumber(field[3]);
    row->femaleanim = field[4];
    row->time3 = CsvNumber(field[5]);
    row->witness = field[6];
    row->time4 = CsvNumber(field[7]);
    row->groomsman = field[8];
    row->time5 = CsvNumber(field[9]);
    row->bridesmaid = field[10];
    row->time6 = CsvNumber(field[11]);
    rows.push_back(std::move(row));
  });
}

std::vector<std::shared_ptr<Qm::WeddingPlanning>> LocalConfigFile::GetCfg() const {
  SCRIPTED(LocalConfigFile, GetCfg);
  return OwnOrPackagedRows(rows, DataManager::Instance()._weddingPlanningDatas);
}

LocalDanceMovieConfigFile::LocalDanceMovieConfigFile(std::string filename) {
  ReadLocalCsv(filename, 10, [this](const std::vector<std::string_view>& field) {
    auto row = std::make_shared<Qm::DanceMovie>();
    row->mode = field[0];
    row->time = CsvNumber(field[1]);
    row->timelen = CsvNumber(field[2]);
    row->uiname = field[3];
    row->movetrace = field[4];
    row->movetime = CsvNumber(field[5]);
    // The cast cuts off a fraction: 2.7 becomes 2.
    row->type = static_cast<int>(CsvNumber(field[6]));
    row->ext = field[7];
    row->size = field[8];
    row->speed = CsvNumber(field[9]);
    rows.push_back(std::move(row));
  });
}

std::vector<std::shared_ptr<Qm::DanceMovie>> LocalDanceMovieConfigFile::GetCfg() const {
  SCRIPTED(LocalDanceMovieConfigFile, GetCfg);
  // DataManager gives this table no loader, so the fallback depends on rows from the scripts.
  return OwnOrPackagedRows(rows, DataManager::Instance()._DanceMovie);
}
