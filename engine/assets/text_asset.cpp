#include "engine/assets/text_asset.hpp"

RECORD(TextAsset);
FIELDS(TextAsset, text, bytes);

static const bool reader = Assets::AddReader<TextAsset>([](const std::string&, std::string bytes) {
  auto asset = std::make_shared<TextAsset>();
  asset->text = RepairUtf8(bytes);
  asset->bytes = Bytes(std::move(bytes));
  return asset;
});
