/*
 * Spreads from known codewords to their neighbours over a grid of cells. Begin puts the known ones
 * on the heap; Follow takes the plainest guess, lets Settle fit it to the image, keeps the outcome
 * if it beats what the cell holds, and then guesses the four places around it. Each guess starts
 * from a fitted neighbour, so distortion is followed step by step. Codeword, Behind and At read
 * the cells that Follow has filled.
 */
#include "scanner/stacked/codeword_trail.h"

#include <algorithm>

#include "scanner/context/work_limit.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {
namespace {

constexpr int kCodeword = symbology::kPdf417CodewordModules;
constexpr int kMostLooks = 3;  // at a codeword, from different neighbours

// By camera.
constexpr float kPlain = 0.8f, kVague = 0.3f;

// Where places lie that follow each other on a line, more or less.
class Trend {
 public:
  // Keeps running sums for a straight line fitted by weighted least squares, so the places
  // themselves need not be stored.
  void Add(double number, PointD place, double weight) {
    weights_ += weight;
    numbers_ += weight * number;
    squares_ += weight * number * number;
    places_ = places_ + place * weight;
    products_ = products_ + place * (weight * number);
  }
  double Weight() const { return weights_; }
  PointD At(double number) const {
    // Places 10 and 14 at numbers 0 and 2, with weight 1 each, have mean 1, spread 2 and a step of
    // (28 - 24) / 2 = 2, so number 3 lies at 12 + 2 * 2 = 16.
    const double mean = numbers_ / weights_, spread = squares_ - numbers_ * mean;
    const PointD step = (products_ - places_ * mean) * (1 / (spread + kLeast));
    return places_ * (1 / weights_) + step * (number - mean);
  }

 private:
  static constexpr double kLeast = 1e-6;  // so that nothing is divided by 0

  double weights_ = kLeast, numbers_ = 0, squares_ = 0;
  PointD places_, products_;
};

}  // namespace

CodewordTrail::CodewordTrail(const GrayImage& image, int blur, Size codewords)
    : image_(image), blur_(blur), size_(codewords), cells_(size_.width * size_.height) {}

void CodewordTrail::Begin(Point codeword, const CodewordPlace& place) { Add({1, codeword, place}); }

bool CodewordTrail::Follow(int mostVague) {
  int vague = 0;
  while (!guesses_.empty()) {
    auto [certainty, codeword, place] = Take();
    // A codeword may have several guesses on the heap and have become plain, or used up its looks,
    // since this one was added.
    if (!IsOpen(codeword)) continue;
    Cell& cell = cells_[codeword.y * size_.width + codeword.x];
    ++cell.looks;
    const LikelyPattern seen = Settle(place, codeword.y);
    // The first look is kept however poor it is, so that the cell has a place at all.
    const bool isPlainer = cell.looks == 1 || seen.Certainty() > cell.seen.Certainty();
    if (isPlainer) cell.place = place, cell.seen = seen;
    // Counts a codeword at its last look, hence once. With mostVague 0 the first such codeword
    // ends the search.
    if (cell.looks == kMostLooks && cell.seen.Certainty() < kVague && ++vague > mostVague) {
      return false;
    }
    // A look that was no better has nothing new to tell the neighbours. As looks are limited, the
    // loop comes to an end.
    if (isPlainer) AddNeighbours(codeword);
  }
  return true;
}

LikelyPattern CodewordTrail::Behind(Point codeword) const {
  // Reads one codeword farther along without settling there. That place needs no cell, so the last
  // column can be asked, too.
  const CodewordPlace& place = CellAt(codeword).place;
  return StackedPatterns::Codewords(blur_, codeword.y % 3)
      .Match(ReadModules({place.At(1, 0), place.along, place.down}));
}

PointD CodewordTrail::At(double column, double row) const {
  // Fits a line down each column, takes its place at `row`, then fits a line across those.
  // Certainty is the weight, so vague codewords pull little. Fractions and places outside the grid
  // work: row -0.5 is the upper edge.
  Trend columns;
  for (int x = 0; x < size_.width; ++x) {
    Trend rows;
    for (int y = 0; y < size_.height; ++y) {
      const Cell& cell = CellAt({x, y});
      rows.Add(y, cell.place.begin, cell.seen.Certainty());
    }
    columns.Add(x, rows.At(row), rows.Weight());
  }
  return columns.At(column);
}

bool CodewordTrail::IsOpen(Point codeword) const {
  if (codeword.x < 0 || codeword.x >= size_.width || codeword.y < 0 || codeword.y >= size_.height) {
    return false;
  }
  const Cell& cell = CellAt(codeword);
  return cell.looks < kMostLooks && cell.seen.Certainty() < kPlain;
}

void CodewordTrail::Add(const Guess& guess) {
  if (!IsOpen(guess.codeword)) return;
  guesses_.push_back(guess);
  std::ranges::push_heap(guesses_, {}, &Guess::certainty);
}

CodewordTrail::Guess CodewordTrail::Take() {
  // Needs a guess on the heap. pop_heap moves the plainest to the back, where it can be removed.
  std::ranges::pop_heap(guesses_, {}, &Guess::certainty);
  const Guess guess = guesses_.back();
  guesses_.pop_back();
  return guess;
}

void CodewordTrail::AddNeighbours(Point codeword) {
  // These refer into cells_, which Add leaves alone. The neighbour inherits width and slant, and
  // its turn depends on how plain this codeword is.
  const auto& [place, seen, looks] = CellAt(codeword);
  for (const Point way : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}}) {
    Add({seen.Certainty(), codeword + way, {place.At(way.x, way.y), place.along, place.down}});
  }
}

Modules CodewordTrail::ReadModules(const CodewordPlace& place) const {
  Modules modules{};
  WorkLimit::Count(24 * kCodeword);
  const PointD half = place.along * (0.5 / kCodeword);  // a module
  for (const double aside : {-0.2, 0.2}) {
    // Starts a quarter into the first module and goes on by halves, so samples stay off the
    // borders between modules. Each module sums four of them, from 0 for white to 1020 for black.
    const PointD from = place.At(0, aside) + half * 0.5;
    for (int i = 0; i < 2 * kCodeword; ++i) {
      modules[i / 2] += 255 - image_.Bilinear(from + half * i);
    }
  }
  return modules;
}

// Moves both ends to where a codeword is plainest: at first any of them, then the one that is seen.
LikelyPattern CodewordTrail::Settle(CodewordPlace& place, int row) const {
  const PatternSet& codewords = StackedPatterns::Codewords(blur_, row % 3);
  LikelyPattern seen = codewords.Match(ReadModules(place));
  const auto move = [&](double step, auto match) {
    const auto attempt = [&](PointD begin, PointD along) {
      const CodewordPlace before = place;
      // Tries one way, then the other, and keeps the first that scores higher. `place` and `seen`
      // change together, so later attempts build on it.
      for (const double way : {step, -step}) {
        const CodewordPlace next{before.begin + begin * way, before.along + along * way,
                                 before.down};
        const LikelyPattern other = match(ReadModules(next));
        if (other.score <= seen.score) continue;
        seen = other;
        place = next;
        break;
      }
    };
    // With step 0.5 the begin moves by half a module or 0.35 of a row; the second round halves
    // that.
    const PointD module = place.along * (1.0 / kCodeword), height = place.down * 0.7;
    attempt({}, module * 2);  // seen from aside, each may be a module longer than the one before
    attempt(module, {});
    attempt({}, module);
    attempt(height, {});
    attempt({}, height);
  };
  move(0.5, [&](const Modules& modules) { return codewords.Match(modules); });
  if (seen.pattern < 0) return seen;
  // The pattern is now fixed, so that finer steps cannot drift to a lookalike. Its scores are
  // compared with those of Match and must be on the same scale.
  move(0.25, [&](const Modules& modules) {
    return LikelyPattern{seen.pattern, codewords.Score(seen.pattern, modules)};
  });
  // The round before filled in just pattern and score, so all patterns are compared again at the
  // final place.
  seen = codewords.Match(ReadModules(place));
  if (seen.pattern >= 0) MoveToMiddle(place, codewords, seen.pattern);
  return seen;
}

// A codeword looks alike from near the upper end of its row to near the lower one.
void CodewordTrail::MoveToMiddle(CodewordPlace& place, const PatternSet& codewords,
                                 int pattern) const {
  const auto inkAt = [&](double aside) {
    return codewords.Ink(pattern, ReadModules({place.At(0, aside), place.along, place.down}));
  };
  // The peak of a parabola through three readings half a row apart. Ink of 2 above, 6 here and 4
  // below gives a loss of 6 and a move of 2 / 6 / 4 = 0.08 rows down. Without a loss there is no
  // peak, and the place stays.
  const float above = inkAt(-0.5), below = inkAt(0.5), loss = 2 * inkAt(0) - above - below;
  if (loss > 0) place.begin = place.At(0, std::clamp((below - above) / loss / 4, -0.25f, 0.25f));
}

}  // namespace korvo::scanner
