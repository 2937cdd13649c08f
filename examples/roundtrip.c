/* Draws a text as a QR Code into a PNG file, reads it back and prints it: roundtrip TEXT FILE */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "korvo/korvo_barcode.h"

/* Ends the program where a call filled the error slot. Asked after every call that can fail: the
   next one would put its own message there. */
static void check(const char* error) {
  if (!error) return;
  fprintf(stderr, "%s\n", error);
  exit(1);
}

int main(int argc, char** argv) {
  if (argc != 3) {
    fprintf(stderr, "usage: %s TEXT FILE.png\n", argv[0]);
    return 2;
  }
  char* error = NULL;

  KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(&error);
  check(error);
  BarcodeSettings_set_Type(settings, KORVO_QR_CODE, &error);
  BarcodeSettings_set_Data(settings, argv[1], &error);
  check(error);

  KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, &error);
  check(error);
  IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, &error);
  check(error);

  KorvoHandle image =
      Stream_CreateByBytes((const uint8_t*)(uintptr_t)png.data[0], png.count, &error);
  check(error);
  Stream_SaveToFile(image, argv[2], &error);
  check(error);

  char* text = BarcodeScanner_ScanOne(argv[2], &error);
  check(error);
  printf("%s reads \"%s\"\n", argv[2], text);
  int isSame = strcmp(text, argv[1]) == 0;

  Korvo_FreeAllAllocated();
  return isSame ? 0 : 1;
}
