// The length of control bars.
#pragma once

// CalcFixedLayout returns this length for a bar that stretches along its whole frame.
constexpr int kStretchedBar = 32767;
