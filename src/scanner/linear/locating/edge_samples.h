#pragma once

#include <vector>

#include "common/large_memory.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/shapes/oriented_box.h"

// The edges of a part of an image, some of them for all, and which way they run.
namespace korvo::scanner {

// Places where the grey changes: how much along both axes. Numbers of one kind stand together, so
// that many are worked on at once.
struct EdgeSamples {
  UnwrittenVector<float> x, y, dx, dy;

  size_t Size() const { return x.size(); }
  void Resize(size_t size) {
    for (auto* values : {&x, &y, &dx, &dy}) values->resize(size);
  }
  // How far along an axis the place lies.
  double PlaceAlong(size_t i, PointD axis) const { return x[i] * axis.x + y[i] * axis.y; }
  // Of the change, squared: all of it, and what an axis has of that.
  float Strength(size_t i) const { return dx[i] * dx[i] + dy[i] * dy[i]; }
  double StrengthAlong(size_t i, PointD axis) const {
    const double change = dx[i] * axis.x + dy[i] * axis.y;
    return change * change;
  }
};

// Those in a box and so many pixels around it, found at about so many places.
constexpr int kFewPlaces = 700, kManyPlaces = 4000;
EdgeSamples SampleEdges(const GrayImage& image, const OrientedBox& box, int margin,
                        int places = kManyPlaces);

// A label's own edge on a dark table may be many times as strong as its bars: it counts no more.
void WeakenStrongest(EdgeSamples& edges);

// The directions that most edges have, -pi/2 to pi/2: up to three, the main one first.
std::vector<double> MainAngles(const EdgeSamples& edges);

// Which way edges run, as the sum of their squared changes: along some bars, up to 30 degrees aside
// of them, and across or nearly so.
struct Directions {
  // The part of its change that an edge along the bars has along them, too: within ten degrees.
  static constexpr double kMostChange = 0.1745 * 0.1745;  // by photographs

  Directions(const EdgeSamples& edges, PointD down);

  // Grass, hair and the grain of wood run more or less one way, bars exactly. Noise has edges in
  // all directions, and of these the ones across tell.
  // `doubt` is what few edges may be off.
  bool AreOfBars(double doubt = 0) const {
    const double noise = across / 4;  // in 10 degrees
    return along >= (0.3 - doubt) * total &&
           aside - 2 * noise <= (0.8 + 4 * doubt) * (along - noise);
  }

  // These have slanted strokes and bows, too. The ends of low bars have edges straight across.
  bool AreOfLetters() const { return along < 0.45 * total && total - along - across > 0.1 * total; }

  double total = 0, along = 0, aside = 0, across = 0;
  double changeAlong = 0;  // what of it changes along the bars
};

}  // namespace korvo::scanner
