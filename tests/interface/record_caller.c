/* The array record as a C caller sees it: 88 bytes, its first entry at byte 4. */
#include <stddef.h>
#include <stdio.h>
#include <string.h>

#include "korvo/korvo_barcode.h"

/* Checked while compiling, so a changed layout stops the build. */
_Static_assert(sizeof(IntPtrArray) == 88, "size of the record");
_Static_assert(offsetof(IntPtrArray, data) == 4, "first entry of the record");

int main(void) {
  /* The size includes the closing zero, 8 bytes in all, which lets strcmp read the copy as a
     string. */
  const uint8_t bytes[] = "barcode";
  char* error = NULL;
  KorvoHandle stream = Stream_CreateByBytes(bytes, sizeof bytes, &error);
  IntPtrArray record = Stream_ToArray(stream, &error);
  const char* copy = (const char*)(uintptr_t)record.data[0];
  int good = !error && record.count == sizeof bytes && strcmp(copy, "barcode") == 0;
  /* Releases handles along with memory, so the copy is compared before and the stream is unknown
     afterwards. */
  Korvo_FreeAllAllocated();
  Stream_get_Length(stream, &error);
  good = good && error && strcmp(error, "Arg_NullReferenceException:") == 0;
  if (!good) printf("count %d, error %s\n", record.count, error ? error : "none");
  return good ? 0 : 1;
}
