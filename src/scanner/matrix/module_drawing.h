#pragma once

#include <array>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner {

// Modules that are too small, blurred or noisy to be told one by one: they are changed until a
// drawing of all of them, as blurred as the picture, looks like it. The place of the symbol and the
// degree of blur are found on the way.
//
//   ModuleDrawing drawing(image, corners, fixed);
//   for (int round = 0; round < 4 && !text; ++round) {
//     drawing.Improve();
//     text = Decode(drawing.Modules());
//   }
class ModuleDrawing {
 public:
  // The corners as ModuleGrid takes them, about half a module off at most. `fixed` holds what every
  // such symbol has in the same place, as ModuleGrid::Fit takes it. Paper surrounds the symbol,
  // unknown modules a part of one.
  ModuleDrawing(const GrayImage& image, const PointQuad& corners, const GrayImage& fixed,
                ModuleGrid::Module around = ModuleGrid::kLight);

  // Moves the corners by the fixed modules alone, however little is known of the others.
  void Settle(int rounds);
  // The same for what may be no such symbol: stops after one round where the drawing is too little
  // like the picture by then. Returns whether it is enough like it in the end.
  bool SettleIfAlike(int rounds, float leastAtFirst, float least);
  // Finds the modules where the corners are.
  void Fill();
  // Does both, by all modules. One round is mostly enough, and each costs as much.
  void Improve();

  // Dark below 128, light from there on, and the further from it the plainer.
  GrayImage Modules() const;
  // The same once each module was made dark or light, whichever the picture is more like. That
  // tells blurred ones better, and worse those that dirt or a printer changed.
  GrayImage DecidedModules();
  // How much of the picture's contrast the drawing has, up to 1.
  float Likeness() const { return 1 - levels_.unexplained; }
  const PointQuad& Corners() const { return corners_; }

 private:
  // Samples are taken on a grid within each module: kSide in a row. Each shows modules up to kReach
  // away. One module of paper around the symbol is compared, too.
  static constexpr int kSide = 3, kReach = 4, kMargin = kReach + 1;
  using Taps = std::array<float, 2 * kReach + 1>;
  struct Blur;
  static const std::array<Blur, 10>& Blurs();
  const Blur& ThisBlur() const;

  struct Levels {
    float light, contrast;  // of paper, and from there to ink
    float unexplained;      // the share of the picture's contrast that the drawing does not have
  };

  template <typename Visit>
  void ForEachSampleGrid(Visit visit) const;
  // All but the places from where a module would reach beyond the images.
  Rectangle Whole() const;
  // Takes samples of a part, which is all that is drawn and compared from now on.
  void Look(const Rectangle& part);
  // Shows the part's dark modules blurred along rows, for the samples of each column in a module;
  // then one of these along columns, too, in one of the images that are kept for it.
  using Across = std::array<FloatImage, kSide>;
  void BlurAcross(const std::array<Taps, kSide>& taps, Across& across);
  const FloatImage& BlurDown(const FloatImage& across, const Taps& taps, int number = 0);
  Levels Compare(const Blur& blur);

  void FindBlur();
  void FindRest();
  // Makes each module dark or light, whichever is more like the picture.
  void Decide();
  // What the drawing would lose with another colour of a module, as a share of what it would if
  // nothing else stood there.
  float Loss(int x, int y) const;
  void Change(int x, int y, float by);
  void Align();

  const GrayImage& image_;
  PointQuad corners_;
  const Size modules_;
  // All of these have kMargin modules of paper on each side.
  GrayImage fixed_;
  FloatImage dark_;                                // from 0 for light modules to 1 for dark ones
  std::array<FloatImage, kSide * kSide> samples_;  // grey values, one of each module
  Rectangle part_;                                 // where they were taken; none after a move
  FloatImage weights_;                             // of the samples there, in what is compared
  FloatImage rest_;                                // how much darker the picture is around each
  Across shades_, slopes_;
  std::array<FloatImage, 3> drawn_;
  size_t blur_ = 4;
  Levels levels_{};
};

}  // namespace korvo::scanner
