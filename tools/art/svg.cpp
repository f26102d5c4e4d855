/*
 * Reads a drawing's size and attributes by searching its text, and draws it with librsvg and
 * Cairo. The constructor keeps the text, then takes width and height from the root tag through
 * Attribute. Draw multiplies them by its scale to size the picture, and throws what librsvg
 * reports as an error.
 */
#include "tools/art/svg.hpp"

#include <librsvg/rsvg.h>

#include <cmath>
#include <stdexcept>

#include "engine/base/text.hpp"

Svg::Svg(std::string source) : text(std::move(source)) {
  // A size must be from 1 to 4096, with or without px: "12.6px" gives 13.
  auto size = [&](std::string_view name) {
    std::string_view written = Attribute(name);
    if (written.ends_with("px")) written.remove_suffix(2);
    auto number = ToNumber<double>(written);
    if (!number || *number < 1 || *number > 4096)
      throw std::runtime_error("the drawing has no " + std::string(name));
    return static_cast<int>(std::lround(*number));
  };
  width = size("width");
  height = size("height");
}

std::string_view Svg::Attribute(std::string_view name) const {
  std::string_view root = text;
  std::size_t start = root.find("<svg");
  if (start == root.npos) throw std::runtime_error("this is no drawing");
  root = root.substr(start, root.find('>', start) - start);
  // The blank before the name keeps `width` from matching stroke-width; the value must stand in
  // double quotes.
  std::size_t at = root.find(" " + std::string(name) + "=\"");
  if (at == root.npos) return {};
  at += name.size() + 3;
  return root.substr(at, root.find('"', at) - at);
}

Picture Svg::Draw(double scale) const {
  Picture picture(static_cast<int>(std::lround(width * scale)),
                  static_cast<int>(std::lround(height * scale)));
  GError* error = nullptr;
  RsvgHandle* drawing =
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error);
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, picture.width, picture.height);
  if (drawing) {
    cairo_t* brush = cairo_create(surface);
    RsvgRectangle room{0, 0, static_cast<double>(picture.width), static_cast<double>(picture.height)};
    rsvg_handle_render_document(drawing, brush, &room, &error);
    cairo_destroy(brush);
    g_object_unref(drawing);
  }
  // Cairo may hold drawing back, so it must be flushed before the bytes are read directly.
  cairo_surface_flush(surface);
  const std::uint8_t* rows = cairo_image_surface_get_data(surface);
  int stride = cairo_image_surface_get_stride(surface);
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) {  // from premultiplied BGRA
      const std::uint8_t* from = rows + y * stride + x * 4;
      std::uint8_t* to = picture.At(x, y);
      to[3] = from[3];
      // from[2 - i] turns BGR into RGB, and the division undoes the premultiplying, rounded: 64 at
      // opacity 128 gives (64 * 255 + 64) / 128 = 128. Opacity 0 cannot be divided by, so it gives
      // black.
      for (int i = 0; i < 3; ++i)
        to[i] = from[3]
                    ? static_cast<std::uint8_t>(std::min(255, (from[2 - i] * 255 + from[3] / 2) / from[3]))
                    : 0;
    }
  cairo_surface_destroy(surface);
  if (!error) return picture;
  // Copied first, because g_error_free frees the message too.
  std::string reason = error->message;
  g_error_free(error);
  throw std::runtime_error(reason);
}
