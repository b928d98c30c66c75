/*
 * Turns the bytes of a PNG or SVG file into rows of unpremultiplied ARGB pixels; RenderFinePicture
 * calls RenderPicture with the size multiplied by the screen's fineness.
 */
#include "platform/draw/picture.h"

#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include "platform/draw/screen.h"

Picture RenderPicture(std::string_view file, SIZE size) {
  QByteArray bytes = QByteArray::fromRawData(file.data(), qsizetype(file.size()));
  const QSize wanted(size.cx, size.cy);
  QImage image;
  if (!image.loadFromData(bytes, "PNG")) {
    QSvgRenderer renderer(bytes);
    if (!renderer.isValid()) return {};
    // An SVG is drawn at the wanted size straight away and stays sharp, while a PNG has to be
    // scaled.
    image = QImage(wanted.isEmpty() ? renderer.defaultSize() : wanted, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
  } else if (!wanted.isEmpty() && image.size() != wanted) {
    image = image.scaled(wanted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  }
  // An SVG was painted premultiplied, so this has to come before the rows are copied.
  image = image.convertToFormat(QImage::Format_ARGB32);
  Picture picture{image.width(), image.height(), {}};
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<const std::uint32_t*>(image.constScanLine(y));
    picture.argb.insert(picture.argb.end(), row, row + image.width());
  }
  return picture;
}

Picture RenderFinePicture(std::string_view file, SIZE size) {
  const int fineness = GetScreen().fineness;
  if (fineness == 1) return RenderPicture(file, size);
  // Drawn once only to learn its size: a 16 x 16 picture at fineness 2 is then drawn again at 32 x
  // 32.
  if (size.cx == 0 || size.cy == 0) {
    const Picture plain = RenderPicture(file);
    size = {plain.width, plain.height};
  }
  Picture picture = RenderPicture(file, {size.cx * fineness, size.cy * fineness});
  picture.fineness = fineness;
  return picture;
}
