// Draws a page in printer pixels: on a PDF, or scaled down into a picture that shows how the page will look. Text stays
// text, with each character where the program measured it.
#pragma once

#include <QFont>
#include <QGlyphRun>
#include <QPainter>
#include <QRawFont>
#include <array>
#include <map>

#include "platform/draw/canvas.h"

struct PageMetrics {
  SIZE pixels;
  int dots_per_inch = 600;
};

class PageCanvas : public Canvas {
 public:
  explicit PageCanvas(const PageMetrics& metrics) : metrics_(metrics) {}
  ~PageCanvas() override { Finish(); }

  // Until the device is given, and after the end, the canvas only measures.
  bool Start(QPaintDevice* device, double scale = 1);
  void Finish();
  const PageMetrics& Metrics() const { return metrics_; }

  void SetClip(const std::optional<Region>& clip) override;
  RECT ClipBox() override;
  bool Touches(const RECT& area) override;
  void Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) override;
  void Line(POINT from, POINT to, const LOGPEN& pen) override;
  void FillPolygon(std::span<const POINT> points, const Ink& ink, const TextColors& colors) override;
  void Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
            const TextColors& colors) override;
  void Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) override;
  void Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
            std::optional<COLORREF> background) override;
  int Caps(int which) const override;

 private:
  struct Face {
    QRawFont font;
    std::array<quint32, 256> indexes;
  };
  const Face& FaceOf(const GlyphTable& glyphs);
  RECT Page() const { return {0, 0, metrics_.pixels.cx, metrics_.pixels.cy}; }

  const PageMetrics metrics_;
  QPainter painter_;
  std::optional<Region> clip_;
  std::map<const GlyphTable*, Face> faces_;
};
