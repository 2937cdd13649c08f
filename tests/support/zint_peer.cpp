/*
 * Drives zint to make symbols as module grids, EMF bytes, printed text or grey pictures. Each of
 * these paths starts in Encode, which copies the settings into a new zint symbol and encodes the
 * text; output options are set only after that, before zint prints or draws. Errors from encoding
 * and output alike become exceptions.
 */
#include "tests/support/zint_peer.h"

#include <zint.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <stdexcept>

#include "tests/support/wear.h"

namespace korvo::peers {
namespace {

struct Deleter {
  void operator()(zint_symbol* symbol) const { ZBarcode_Delete(symbol); }
};
using Symbol = std::unique_ptr<zint_symbol, Deleter>;

// Codes below ZINT_ERROR are warnings and pass, unless WARN_FAIL_ALL has made zint return them as
// errors. The exception copies the message, so it outlives the symbol.
void Check(const Symbol& symbol, int error) {
  if (error >= ZINT_ERROR) throw std::runtime_error(symbol->errtxt);
}

Symbol Encode(const ZintSettings& settings, std::string_view text) {
  Symbol symbol(ZBarcode_Create());
  symbol->symbology = settings.symbology;
  symbol->option_1 = settings.option1;
  symbol->option_2 = settings.option2;
  symbol->option_3 = settings.option3;
  symbol->input_mode = settings.inputMode;
  symbol->height = settings.height;
  symbol->eci = settings.eci;
  symbol->warn_level = settings.refusesWarnings ? WARN_FAIL_ALL : WARN_DEFAULT;
  symbol->structapp.index = settings.appendPlace;
  symbol->structapp.count = settings.appendCount;
  // At most the field's size is copied and no null is added.
  settings.appendId.copy(symbol->structapp.id, sizeof(symbol->structapp.id));
  symbol->show_hrt = 0;
  // A view need not end in a null, but this copy does; zint looks for that null when the length is
  // 0.
  const std::string source(text);
  Check(symbol, ZBarcode_Encode(symbol.get(), reinterpret_cast<const unsigned char*>(source.data()),
                                static_cast<int>(source.size())));
  return symbol;
}

}  // namespace

std::vector<std::vector<bool>> ZintModules(const ZintSettings& settings, std::string_view text) {
  const Symbol symbol = Encode(settings, text);
  std::vector<std::vector<bool>> rows(symbol->rows, std::vector<bool>(symbol->width));
  for (int y = 0; y < symbol->rows; ++y) {
    for (int x = 0; x < symbol->width; ++x) {
      // Eight modules share a byte, the leftmost in the lowest bit: x = 10 is bit 2 of byte 1.
      rows[y][x] = symbol->encoded_data[y][x / 8] >> (x % 8) & 1;
    }
  }
  return rows;
}

std::vector<uint8_t> ZintEmf(const ZintSettings& settings, std::string_view text) {
  const Symbol symbol = Encode(settings, text);
  symbol->output_options |= BARCODE_QUIET_ZONES;
  const auto path = std::filesystem::temp_directory_path() /
                    ("korvo_zint_" + std::to_string(settings.symbology) + ".emf");
  path.string().copy(symbol->outfile, sizeof(symbol->outfile) - 1);
  // Zint picks the file format by the extension of outfile, so the name must be set before this
  // call.
  Check(symbol, ZBarcode_Print(symbol.get(), 0));
  std::ifstream file(path, std::ios::binary);
  std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
  std::filesystem::remove(path);
  return bytes;
}

std::string ZintPrintedText(const ZintSettings& settings, std::string_view text) {
  // The temporary symbol lives until the returned string has copied its text.
  return reinterpret_cast<const char*>(Encode(settings, text)->text);
}

GrayPicture DrawZint(const ZintSettings& settings, std::string_view text, double moduleSize,
                     int quietZone) {
  const Symbol symbol = Encode(settings, text);
  symbol->scale = 0.5f;  // one pixel a module
  symbol->whitespace_width = symbol->whitespace_height = quietZone;
  Check(symbol, ZBarcode_Buffer(symbol.get(), 0));
  GrayPicture modules(symbol->bitmap_width, symbol->bitmap_height);
  // The bitmap has three bytes a pixel, red first, equal for black and white: pixel 4 is read from
  // byte 12.
  for (size_t i = 0; i < modules.pixels.size(); ++i) modules.pixels[i] = symbol->bitmap[3 * i];
  return Resize(modules, moduleSize);
}

}  // namespace korvo::peers
