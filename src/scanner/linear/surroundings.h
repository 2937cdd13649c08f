#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// What the picture shows around the bars of a linear result. Widths are in pixels.
class Surroundings {
 public:
  Surroundings(const GrayImage& image, const DecodeResult& result);

  // The widest stroke that runs along the bars and past both of their ends, as the ink of a line
  // across it. It hides what is below. How much narrower than `narrowest` it is may be wrong.
  double WidestStroke(double narrowest) const;
  // Whether most of what stands beside the bars is as light as the spaces between them. A label or
  // a shadow that hides the rest of a symbol has another shade.
  bool IsPaperBeside(double width) const;
  // Whether all bars end at one height there, above at 0 or below at 1, and nothing is left of them
  // for so far. The edge of a scratch or a tape runs askew, or is torn; a printer may leave out
  // rows. Where the outer bars are longer than the others they alone tell it: `guards` is how wide
  // they are at each end, and else 0.
  bool EndAtPaper(double end, double width, double guards) const;
  // Whether something as dark as bars stands so near behind them.
  bool IsDarkBehind(double width) const;
  // How many other bars as high as these stand before them, and how many behind.
  std::array<int, 2> CountBarsBeside(double width) const;
  // Whether the first bars or the last, of so much of their width, are far fainter than others, as
  // where they are worn or lie under a reflection: more may have stood there.
  bool FadeAway(double width) const;
  // A strip as high as this part of the bars, from them on to one side or the other, as far as the
  // image goes or so many times their width.
  std::array<PointD, 4> StripBeside(bool isBefore, double height, double widths) const;

  // The next ones are for symbols of a few bars, which must stand alone.

  // A strip across them, with so much on both sides as the image shows of it.
  std::array<PointD, 4> StripAcross(double from, double to, double margin) const;

  // Whether the image shows so much on both sides.
  bool Shows(double width) const;
  // Whether the spaces between them are as light as what stands on both sides. Those of a piece of
  // another picture are not.
  bool StandOnPaper(double width) const;
  // Whether so many bars run all the way down: those of a grid do not.
  bool HasBarsEverywhere(size_t bars) const;
  // Whether the bars between these heights look like all of them.
  bool ShowsSameBars(double from, double to) const;
  // Whether the bars end at one height, with nothing dark right behind.
  bool HasEnds() const;

 private:
  // The grey values of a line.
  using Profile = std::vector<int32_t>;

  // Places are told as parts of the bars: `down` their height, `across` from the first to the last,
  // all 0 and 1 at the outermost ones.
  PointD At(double down, double across) const;
  // How far lines go across from right beside the bars, at 0 or 1, to a place beyond them or to the
  // border: in whole pixels.
  double Reach(double end, double farthest) const;
  // With all pixels around it: beyond the border everything is white.
  bool IsInImage(PointD p) const;
  // Of one line, or of several, which quiets noise and rows that a printer left out.
  Profile Mean(std::span<const double> heights, double from, double to, int perPixel = 1) const;
  Profile Line(double down, double from, double to) const { return Mean({&down, 1}, from, to); }
  // How much darker each place of a line is than some on both sides of it, 1 being the contrast of
  // the bars. The light may change along the line.
  std::vector<double> Darkness(const Profile& line) const;
  // Of all lines beyond one end of the bars, the least ink at each place across. False where that
  // end is not to be seen.
  bool KeepLeastInk(double step, double end, double narrowest, std::vector<double>& least) const;
  // A grey beside the first bars, at 0, or the last, at 1: from dark, 0, to paper, 1.
  int32_t GreyBeside(double end, double part) const;
  // The last height at which all bars are dark, and the first with nothing but paper behind them.
  struct End {
    double dark, light;
  };
  End EndOfBars(int end) const;
  int CountBars(double from, double to) const;

  const GrayImage& image_;
  const std::vector<Point>& corners_;
  const double width_, height_;
  const double edge_;  // what the corners may be off
  int32_t middle_ = 0, contrast_ = 0;
};

}  // namespace korvo::scanner
