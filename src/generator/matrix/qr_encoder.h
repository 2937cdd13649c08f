#pragma once

#include <cstdint>
#include <vector>

#include "common/text.h"
#include "symbology/qr_layout.h"
#include "symbology/types.h"

namespace korvo::generator {

// The steps from a text to a QR Code (ISO/IEC 18004). A symbol holds one segment in one mode, and
// every character stands for a byte: what lies above 255 was converted before.
struct QrEncoderCore {
  // The mode that was asked for where it holds the text, else the most compact one that does.
  static QRCodeDataMode ChooseMode(TextView text, QRCodeDataMode asked);

  // Characters that the largest version takes. GS1 data tells in four bits that it is.
  static int Capacity(QRCodeDataMode mode, QRCodeECL level, bool isGs1 = false);
  // Throws InvalidCodeException for a text that is longer.
  static void CheckCapacity(QRCodeDataMode mode, QRCodeECL level, TextView text,
                            bool isGs1 = false);
  // The smallest version for a text that passed CheckCapacity.
  static int ChooseVersion(QRCodeDataMode mode, size_t length, QRCodeECL level, bool isGs1 = false);

  // The data codewords, padded to what the version holds.
  static std::vector<uint16_t> BuildBitStream(QRCodeDataMode mode, int version, QRCodeECL level,
                                              TextView text, bool isGs1 = false);
  // Divides them into blocks, and takes turns between the blocks and their check codewords.
  static std::vector<uint16_t> Interleave(const std::vector<uint16_t>& data, int version,
                                          QRCodeECL level);

  // The data mask, 0 to 7, with which the symbol reads best; of equals the first.
  static int ChooseMask(const std::vector<uint16_t>& codewords, QRCodeECL level, int version);
  static symbology::QrMatrix PlaceSymbol(const std::vector<uint16_t>& codewords, QRCodeECL level,
                                         int version, int mask);

  // How badly a symbol reads, by the rules of clause 7.8.3.1: runs of one colour, squares of one
  // colour, patterns like a finder's with a light side, and too many dark or light modules.
  static int PenaltyRule1(const symbology::QrMatrix& modules);
  static int PenaltyRule2(const symbology::QrMatrix& modules);
  static int PenaltyRule3(const symbology::QrMatrix& modules);
  static int PenaltyRule4(const symbology::QrMatrix& modules);
};

}  // namespace korvo::generator
