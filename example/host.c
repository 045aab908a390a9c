/*
 * How a program calls the library: paints a small 16-bit picture, makes an 8-bit one of it, and lays that, upright
 * and on its side, on a larger sheet, which it writes as a PPM file.
 */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include "uQIM.h"

enum { width = 240, height = 160, margin = 16 };

static void check(StatusCode status) {
  if (status == qimStsNoErr) return;
  fprintf(stderr, "%s\n", qimGetStatusString(status));
  exit(1);
}

/* Steps are in bytes; rows of 16-bit samples start at even ones. */
static void paint(uint16_t* picture, int32_t step) {
  for (int y = 0; y < height; y++) {
    uint16_t* row = picture + y * (step / 2);
    for (int x = 0; x < width; x++) {
      const double sun = exp(-((x - 170) * (x - 170) + (y - 50) * (y - 50)) / 900.0);
      const int sea = y > 105 + 8 * sin(x / 17.0);
      row[3 * x] = (uint16_t)(65535 * (sea ? 0.1 : 0.45 + 0.55 * sun));
      row[3 * x + 1] = (uint16_t)(65535 * (sea ? 0.35 : 0.4 + 0.5 * sun));
      row[3 * x + 2] = (uint16_t)(65535 * (sea ? 0.55 : 0.7 - 0.4 * sun));
    }
  }
}

int main(int argc, char** argv) {
  const LibraryVersionRecord* library = qimiGetLibVersion();
  printf("%s %s\n", library->name, library->version);

  const ImageSize picture = {width, height};
  const ImageSize sheet = {width + height + 3 * margin, width + 2 * margin};
  int32_t deepStep, step, sheetStep;
  uint16_t* deep = qimiMalloc_16u_C3(width, height, &deepStep);
  uint8_t* pixels = qimiMalloc_8u_C3(width, height, &step);
  uint8_t* paper = qimiMalloc_8u_C3(sheet.width, sheet.height, &sheetStep);
  if (!deep || !pixels || !paper) check(qimStsMemAllocErr);

  paint(deep, deepStep);
  check(qimiScale_16u8u_C3R(deep, deepStep, pixels, step, picture, preferAccuracy));

  /* Three equal channels are three times as many pixels of one. */
  const ImageSize samples = {3 * sheet.width, sheet.height};
  check(qimiSet_8u_C1R(240, paper, sheetStep, samples));

  /* A region starts wherever its first pixel is. */
  uint8_t* left = paper + margin * sheetStep + 3 * margin;
  uint8_t* right = left + 3 * (width + margin);
  check(qimiCopy_8u_C3R(pixels, step, left, sheetStep, picture));
  check(qimiTranspose_8u_C3R(pixels, step, right, sheetStep, picture));

  const char* name = argc > 1 ? argv[1] : "picture.ppm";
  FILE* file = fopen(name, "wb");
  if (!file) {
    perror(name);
    return 1;
  }
  fprintf(file, "P6\n%d %d\n255\n", sheet.width, sheet.height);
  for (int y = 0; y < sheet.height; y++) fwrite(paper + y * sheetStep, 3, sheet.width, file);
  if (fclose(file)) {
    perror(name);
    return 1;
  }
  printf("wrote %s\n", name);

  qimiFree(deep);
  qimiFree(pixels);
  qimiFree(paper);
  return 0;
}
