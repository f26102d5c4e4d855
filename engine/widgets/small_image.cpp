/*
 * Draws small pictures from one sheet of 8 by 8 cells, where images with the same picture and mask
 * share a cell. OnFill asks CellOf for a cell, which finds, adds or reuses one and has Draw copy
 * the masked picture into it. Images own their cells jointly with the list, and a cell owned by
 * the list alone may be taken for another picture.
 */
#include "engine/widgets/small_image.hpp"

CLASS(SmallImage, Image);

namespace {

constexpr int kColumns = 8, kGap = 1;
// Pixels: shown 32 layout units large, on screens with up to 2 pixels per unit.
constexpr int kCell = 64;

std::vector<std::shared_ptr<SmallImage::Cell>> cells;

const std::shared_ptr<Texture>& Sheet() {
  static auto* sheet =  // never freed
      new std::shared_ptr<Texture>(std::make_shared<Texture>(kColumns * kCell, kColumns * kCell));
  return *sheet;
}

// Compares owners, not addresses: this still works when the texture is gone, and two empty
// pointers, as for no mask, count as the same.
bool IsSame(const std::weak_ptr<Texture>& known, const std::shared_ptr<Texture>& texture) {
  return !known.owner_before(texture) && !texture.owner_before(known);
}

void Draw(SmallImage::Cell& cell) {
  const auto texture = cell.picture.lock(), mask = cell.mask.lock();
  if (!texture) return;
  Picture picture = texture->Read();
  if (mask && mask->Width() == picture.width && mask->Height() == picture.height) {
    const Picture opacity = mask->Read();
    for (std::size_t i = 3; i < picture.pixels.size(); i += 4)
      picture.pixels[i] = static_cast<std::uint8_t>(picture.pixels[i] * opacity.pixels[i] / 255);
  }
  picture = picture.Scaled(kCell - 2 * kGap);
  // Cell 10 has its corner at (128, 64), and its uv starts at 129 / 512, inside the gap.
  const int left = cell.number % kColumns * kCell, top = cell.number / kColumns * kCell;
  Picture whole(kCell, kCell);
  for (int y = 0; y < picture.height; ++y)
    std::copy_n(picture.At(0, y), picture.width * 4, whole.At(kGap, y + kGap));
  Sheet()->Write(left, top, kCell, kCell, whole.pixels.data());
  constexpr float kSide = kColumns * kCell;
  cell.uv = {static_cast<float>(left + kGap) / kSide, static_cast<float>(top + kGap) / kSide,
             static_cast<float>(picture.width) / kSide, static_cast<float>(picture.height) / kSide};
}

// Returns null if all cells are in use.
std::shared_ptr<SmallImage::Cell> CellOf(const std::shared_ptr<Texture>& picture,
                                         const std::shared_ptr<Texture>& mask) {
  for (auto& cell : cells)
    if (IsSame(cell->picture, picture) && IsSame(cell->mask, mask)) return cell;
  if (std::ssize(cells) < kColumns * kColumns) {
    cells.push_back(std::make_shared<SmallImage::Cell>());
    cells.back()->number = static_cast<int>(cells.size()) - 1;
  } else {
    auto unused = std::ranges::find(cells, 1, &std::shared_ptr<SmallImage::Cell>::use_count);
    if (unused == cells.end()) return nullptr;
    std::rotate(unused, unused + 1, cells.end());  // keeps the oldest first
  }
  // Either branch has left the cell to fill at the back. Its `number` stays the same when the list
  // is reordered, so it keeps its place on the sheet.
  cells.back()->picture = picture;
  cells.back()->mask = mask;
  Draw(*cells.back());
  return cells.back();
}

}  // namespace

void SmallImage::SetMaterial(std::shared_ptr<Material>) { MarkChanged(); }

void SmallImage::OnFill(Geometry& geometry) {
  if (!GetTexture()) return;
  // Gives up its own cell first, so that the search may reuse it if no other image holds it.
  cell = nullptr;
  cell = CellOf(GetTexture(), GetMask());
  if (!cell) return Image::OnFill(geometry);
  geometry.AddQuad(LocalRect(), cell->uv, GetColor(), geometry.Page(Sheet()));
}

void SmallImage::Refresh(const std::shared_ptr<Texture>& picture) {
  for (auto& cell : cells)
    if (IsSame(cell->picture, picture) || IsSame(cell->mask, picture)) Draw(*cell);
}
