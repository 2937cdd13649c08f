#pragma once

#include <functional>
#include <string>
#include <vector>

#include "bench/dice.h"
#include "bench/photograph_index.h"
#include "bench/sharp_scenes.h"
#include "tests/support/gray_picture.h"

// Pictures that nobody chose, to be shown to several libraries.
namespace korvo::bench {

// What one library made of a picture.
struct Outcome {
  std::vector<std::string> lost;   // in order
  std::vector<std::string> wrong;  // with their types
  int twice = 0;
  double milliseconds = 0;
  std::string fault = {};  // what became of its process
};

struct Exhibit {
  peers::GrayPicture page;
  std::string scene, widths, story = {};
  int texts = 0;     // that it shows
  int32_t type = 0;  // to ask for
  std::function<Outcome(std::vector<Found>)> judge = {};
};

// What a result says, with its type.
std::string Told(const Found& found);

// What to draw; empty stands for any.
struct Choice {
  std::string setting = {}, surrounding = {}, type = {};

  // Throws where the word names none of them, or a second one of a kind.
  void Add(const std::string& word);
};

// Symbols of all types with modules of 1 to 60 pixels, in up to 50 megapixels: as a computer draws
// them, crossed by lines, as the dots of an office's pages, and as telephones see them.
Exhibit Draw(const Choice& choice, Dice& dice);

// More pictures of the same thing: turned, and with new noise where a camera saw it.
std::vector<peers::GrayPicture> ShowAgain(const Exhibit& exhibit);

// One of a folder's photographs, at any size.
Exhibit Show(const std::string& folder, const std::vector<Photograph>& photographs, Dice& dice);

}  // namespace korvo::bench
