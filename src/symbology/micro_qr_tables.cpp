/*
 * Looks up what differs between the Micro QR versions and calculates their format information,
 * with the remainder function shared with QR Code.
 */
#include "symbology/micro_qr_tables.h"

#include "symbology/qr_tables.h"

namespace korvo::symbology {
namespace {

constexpr MicroQrRecord kRecords[] = {
    {1, 0, 20, 2, 0}, {2, 0, 40, 5, 1},  {2, 1, 32, 6, 2},   {3, 0, 84, 6, 2},
    {3, 1, 68, 8, 4}, {4, 0, 128, 8, 3}, {4, 1, 112, 10, 5}, {4, 2, 80, 14, 7},
};

constexpr int kCharCountBits[][4] = {{3, -1, -1, -1}, {4, 3, -1, -1}, {5, 4, 4, 3}, {6, 5, 5, 4}};

}  // namespace

int MicroQrCharCountBits(int version, int mode) { return kCharCountBits[version - 1][mode]; }

std::span<const MicroQrRecord> MicroQrTable::Records() { return kRecords; }

// Symbol number 0 with mask 0 has the remainder 0, so the XOR alone gives 0x4445 and the area is
// not blank.
int MicroQrTable::FormatInfo(int symbolNumber, int mask) {
  const int data = symbolNumber << 2 | mask;
  return (data << 10 | BchRemainder(data, 0x537)) ^ 0x4445;
}

}  // namespace korvo::symbology
