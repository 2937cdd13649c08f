#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"
#include "scanner/stacked/pattern_matcher.h"

namespace korvo::scanner {

struct CodewordPlace {
  PointD begin;        // on the middle line of its row
  PointD along, down;  // from there to the next codeword, and to the next row

  PointD At(double codewords, double rows) const { return begin + along * codewords + down * rows; }
};

// Reads the codewords of a PDF417 symbol of which one edge is known: each tells where its
// neighbours lie, the plainest first. So rows need not be straight, nor modules equally wide.
class CodewordTrail {
 public:
  CodewordTrail(const GrayImage& image, int blur, Size codewords);

  // One that is there. Row indicators are codewords, too.
  void Begin(Point codeword, const CodewordPlace& place);
  // Goes on from those to all others. False where more than some cannot be told apart.
  bool Follow(int mostVague);

  const LikelyPattern& Codeword(Point codeword) const { return CellAt(codeword).seen; }
  // What stands right of it.
  LikelyPattern Behind(Point codeword) const;
  // A place in the symbol, as all of it shows. Rows count from the middle of the first one.
  PointD At(double column, double row) const;

 private:
  struct Cell {
    CodewordPlace place;
    LikelyPattern seen;
    int looks = 0;
  };
  // A codeword to look at, and how plain the one is that tells where.
  struct Guess {
    float certainty;
    Point codeword;
    CodewordPlace place;
  };

  const Cell& CellAt(Point codeword) const { return cells_[codeword.y * size_.width + codeword.x]; }
  bool IsOpen(Point codeword) const;
  void Add(const Guess& guess);
  Guess Take();
  void AddNeighbours(Point codeword);
  Modules ReadModules(const CodewordPlace& place) const;
  LikelyPattern Settle(CodewordPlace& place, int row) const;
  void MoveToMiddle(CodewordPlace& place, const PatternSet& codewords, int pattern) const;

  const GrayImage& image_;
  const int blur_;
  const Size size_;
  std::vector<Cell> cells_;     // row by row
  std::vector<Guess> guesses_;  // a heap
};

}  // namespace korvo::scanner
