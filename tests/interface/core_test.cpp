/*
 * Pins down the rules that hold for all exported functions: how handles, error slots, returned
 * blocks and arrays behave, also when they are misused. Objects are boxed and registered for a
 * handle, then read back through the exports as a caller would. The last tests repeat such calls
 * from eight threads, first with shared handles, then with separate generators and at last with
 * one generator for all.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <thread>
#include <vector>

#include "interface/barcode_info.h"
#include "interface/bit_array_helper.h"
#include "interface/export.h"
#include "interface/shims/geometry.h"
#include "tests/interface/caller.h"

namespace korvo {
namespace {

using interface::Box;
using interface::GetIntPtrArray;
using interface::ObjectToPtr;

TEST(Handles, StandForOneRegistrationEach) {
  const auto point = std::make_shared<Point>(Point{3, 4});
  // One point registered twice gives two handles, and freeing the first must leave the second
  // usable.
  const KorvoHandle a = ObjectToPtr(Box(point)), b = ObjectToPtr(Box(point));
  EXPECT_NE(a, b);
  Korvo_FreeHandle(a);
  // Freeing twice, or freeing 0, does nothing.
  Korvo_FreeHandle(a);
  Korvo_FreeHandle(0);
  Error error;
  EXPECT_EQ(Point_get_X(a, error), 0);  // a freed value reads as zero
  EXPECT_EQ(Point_get_X(b, error), 3);
  // A freed handle is no error, unlike handle 0, which reports a null reference. Threads that
  // still use a handle freed elsewhere depend on this.
  EXPECT_EQ(error.Text(), "none");
}

TEST(Errors, FillTheSlotOnlyOnFailure) {
  Error error;
  const KorvoHandle size = Size_CreateWH(1, 2, error);
  EXPECT_EQ(Point_get_X(size, error), 0);
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");
  EXPECT_EQ(Stream_get_Length(0, error), 0);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");
  // Both 300 and 256 are out of range. The arguments are checked in order, so the message names
  // red, with its value and its bounds.
  EXPECT_EQ(Color_FromArgbRGB(300, 256, 0, error), 0U);
  EXPECT_EQ(error.Text(), "InvalidEx2BoundArgument, red, 300, 0, 255");

  // Success leaves the slot as it was and does not clear it, so callers must set it to null
  // themselves before they test it.
  char untouched[] = "untouched";
  char* slot = untouched;
  Size_get_Width(size, &slot);
  EXPECT_EQ(slot, untouched);
  EXPECT_EQ(Point_get_X(size, nullptr), 0);  // no slot, no crash
}

TEST(Blocks, AreFreedOnceAndOnlyIfHandedOut) {
  int local = 0;
  // An address that was never handed out is ignored, as is null.
  Korvo_FreeHGlobal(&local);
  Korvo_FreeHGlobal(nullptr);
  // Handle 0 counts as a colour here, one with the name "0". The text is not passed to Taken,
  // which would free it before the two calls below.
  char* text = Color_get_Name(0, nullptr);
  EXPECT_STREQ(text, "0");
  Korvo_FreeHGlobal(text);
  Korvo_FreeHGlobal(text);
}

TEST(Arrays, StandInlineUpToTenHandles) {
  // Up to ten handles stand in the record itself. From eleven on, data[0] holds the address of a
  // block with all the handles and the next entry is 0, so callers must look at count before they
  // read data.
  const IntPtrArray ten = GetIntPtrArray(std::vector<Point>(10, {7, 0}));
  EXPECT_EQ(ten.count, 10);
  EXPECT_EQ(Point_get_X(ten.data[9], nullptr), 7);

  const IntPtrArray eleven = GetIntPtrArray(std::vector<Point>(11, {7, 0}));
  EXPECT_EQ(eleven.count, 11);
  EXPECT_EQ(Point_get_X(reinterpret_cast<const KorvoHandle*>(eleven.data[0])[10], nullptr), 7);
  EXPECT_EQ(Entry(eleven, 1), 0U);

  const IntPtrArray noTexts = GetIntPtrArray(std::vector<Text>());
  EXPECT_EQ(noTexts.count, 0);
  // An empty list of texts still has a first entry other than 0, so only count tells that it is
  // empty.
  EXPECT_NE(Entry(noTexts, 0), 0U);
}

TEST(BarcodeInfo, CarriesTheLowHalfOfTheReadType) {
  interface::BarcodeInfo info;
  info.readType = BarCodeReadType::QR;
  info.dataString = u"ABC";
  const KorvoHandle handle = ObjectToPtr(Box(info));
  Error error;
  // The function returns 32 bits, and the flag for QR has none among the lower ones, so it reads
  // as 0. Code128 is 64 and comes through whole.
  EXPECT_EQ(BarcodeInfo_get_BarCodeReadType(handle, error), 0);
  EXPECT_EQ(BarcodeInfo_get_Vertexes(handle, error).count, 0);
  EXPECT_EQ(error.Text(), "none");
  // Without corner points there is no text form, although asking for the corners themselves just
  // gives an empty array.
  EXPECT_EQ(BarcodeInfo_ToString(handle, error), nullptr);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");

  info.readType = BarCodeReadType::Code128;
  info.cornerPoints = {{1, 2}, {3, 4}, {5, 6}, {7, 8}};
  const KorvoHandle whole = ObjectToPtr(Box(info));
  EXPECT_EQ(BarcodeInfo_get_BarCodeReadType(whole, error), 64);
  const IntPtrArray corners = BarcodeInfo_get_Vertexes(whole, error);
  EXPECT_EQ(corners.count, 4);
  EXPECT_EQ(Point_get_Y(corners.data[3], error), 8);
  EXPECT_EQ(Taken(BarcodeInfo_ToString(whole, error)),
            "DataString: ABC; BarCodeReadType: Code128; "
            "Vertexes: {X=1,Y=2}, {X=3,Y=4}, {X=5,Y=6}, {X=7,Y=8}");
}

TEST(BitArrays, ComeFromTextsAndLeaveTheirMatrixAlone) {
  Error error;
  const KorvoHandle bits = BitArrayHelper_ToBitArray("0110", error);
  EXPECT_EQ(Korvo_GetIntValue(bits, "Length", ""), 4);
  // Arguments are passed as text, a type and a value. Positions count from 0, so 2 is the second 1
  // of "0110", and 4 lies past the end and reads as false.
  EXPECT_TRUE(Korvo_GetBoolValue(bits, "Get", "int : 2"));
  EXPECT_FALSE(Korvo_GetBoolValue(bits, "Get", "int : 3"));
  EXPECT_FALSE(Korvo_GetBoolValue(bits, "Get", "int : 4"));
  EXPECT_EQ(BitArrayHelper_ToBitArray("01a", error), 0U);
  EXPECT_EQ(error.Text(), "The character at position 2 of the bits is neither 0 nor 1.");

  // The rows differ in length to tell them apart. If PopBack removed the last row, the second
  // round would return the first one, of length 1.
  const KorvoHandle matrix = ObjectToPtr(Box(interface::BitMatrix{{true}, {false, true}}));
  for (int i = 0; i < 2; ++i) {
    const KorvoHandle last = BitArrayHelper_PopBack(matrix, error);
    EXPECT_EQ(Korvo_GetIntValue(last, "Length", ""), 2);
  }
  EXPECT_EQ(BitArrayHelper_PopFront(ObjectToPtr(Box(interface::BitMatrix())), error), 0U);
  EXPECT_NE(error.Text(), "none");
  EXPECT_EQ(BitArrayHelper_ToBitMatrix(nullptr, -1, error).count, 0);
  EXPECT_EQ(error.Text(), "Arg_OverflowException");
}

// These run under the thread sanitizer too.

template <typename Work>
void RunInEightThreads(Work work) {
  std::vector<std::thread> threads;
  // Each thread gets its own copy of the work and a number from 0 to 7. What the work captured by
  // reference is shared.
  for (int t = 0; t < 8; ++t) threads.emplace_back(work, t);
  // Joining here keeps the caller's captured variables alive until the last thread is done.
  for (std::thread& thread : threads) thread.join();
}

TEST(Threads, MakeUseAndFreeHandlesAtOnce) {
  const KorvoHandle shared = Color_get_Red(nullptr);
  RunInEightThreads([&](int thread) {
    for (int i = 0; i < 500; ++i) {
      Error error;
      const KorvoHandle size = Size_CreateWH(thread, i, error);
      const KorvoHandle stream = Korvo_CreateStream(reinterpret_cast<const uint8_t*>("abc"), 3);
      EXPECT_EQ(Taken(Size_ToString(size, error)),
                "{Width=" + std::to_string(thread) + ", Height=" + std::to_string(i) + "}");
      EXPECT_EQ(Korvo_GetIntValue(size, "Height", ""), i);
      EXPECT_EQ(Stream_ReadByte(stream, error), 'a');
      const KorvoHandle red = Color_FromName("red", error);
      // The result is not checked, because it depends on whether another thread has already freed
      // the shared handle.
      Color_op_Equality(shared, red, error);
      // All eight threads come to this point, so the handle is freed eight times.
      if (i == 250) Korvo_FreeHandle(shared);  // others may just be using it
      for (const KorvoHandle handle : {size, stream, red}) Korvo_FreeHandle(handle);
      EXPECT_EQ(error.Text(), "none");
    }
  });
}

TEST(Threads, DrawAndReadAtOnce) {
  RunInEightThreads([](int thread) {
    Error error;
    // Each thread has its own settings, because it changes them between drawings.
    const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
    const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error);
    for (const int32_t type : {KORVO_CODE128, KORVO_QR_CODE}) {
      const std::string text = "thread " + std::to_string(thread);
      BarcodeSettings_set_Type(settings, type, error);
      BarcodeSettings_set_Data(settings, text.c_str(), error);
      const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, error);
      const auto* bytes = reinterpret_cast<const uint8_t*>(png.data[0]);
      EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(Korvo_CreateStream(bytes, png.count), error)), text);
    }
    EXPECT_EQ(error.Text(), "none");
  });
}

TEST(Threads, ShareOneGenerator) {
  Error error;
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
  BarcodeSettings_set_Data(settings, "PARCEL-0042", error);
  BarcodeSettings_set_TopText(settings, "Handle with care", error);
  BarcodeSettings_set_ShowTopText(settings, 1, error);
  const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error);
  const auto draw = [generator] {
    // No error slot is passed, since one shared by eight threads would itself be a data race.
    const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, nullptr);
    return std::string(reinterpret_cast<const char*>(png.data[0]), png.count);
  };
  // Drawn before the threads start, as the image that all 200 later drawings must match byte for
  // byte.
  const std::string expected = draw();
  RunInEightThreads([&](int) {
    for (int i = 0; i < 25; ++i) EXPECT_EQ(draw(), expected);
  });
  EXPECT_EQ(error.Text(), "none");
}

}  // namespace
}  // namespace korvo
