#include "outside/skin/controls/frame.h"

#include "outside/skin/drawing.h"

void CTSFrame::Paint(HDC dc) { skin::FillFramed(dc, GetClientRect(), skin::color::kPanel, skin::color::kButton); }
