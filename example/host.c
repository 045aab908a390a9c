/*
 * How a program calls the library. It puts six pictures on a sheet, which it writes as a PPM file. Upper row: a
 * sensor's raw data, the colour picture made from them, and that picture rotated by 10 degrees. Lower row, in gray: a
 * detail enlarged eight times, by nearest pixels and by cubic interpolation, and the picture out of focus.
 */
#include <math.h>
#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>

#include "uQIM.h"

enum { width = 304, height = 200, margin = 24, zoom = 8, lens = 13 };

static void check(StatusCode status) {
  if (status == qimStsNoErr) return;
  fprintf(stderr, "%s\n", qimGetStatusString(status));
  exit(1);
}
static void* checked(void* block) {
  if (!block) check(qimStsMemAllocErr);
  return block;
}

/* An image of floats, or a region of one. The step is in bytes. */
typedef struct {
  float* pixels;
  int32_t step;
} Image;
static Image newImage(int columns, int rows) {
  Image image;
  image.pixels = checked(qimiMalloc_32f_C1(columns, rows, &image.step));
  return image;
}
static float* at(Image image, int x, int y) { return (float*)((char*)image.pixels + (ptrdiff_t)y * image.step) + x; }

/* The scene, an evening by the sea: how much red (0), green (1) or blue (2) light falls on a place of the sensor. */
static double light(double x, double y, int colour) {
  static const double high[] = {0.20, 0.28, 0.52}, low[] = {0.98, 0.62, 0.38}, sun[] = {1, 0.85, 0.5};
  const double horizon = 120, far = fabs(y - horizon) / horizon, sky = low[colour] + (high[colour] - low[colour]) * far;
  const double fromSun = hypot(x - 205, y - 88), beam = exp(-pow((x - 205) / (7 + 0.4 * fabs(y - horizon)), 2));
  const double ridge = horizon - 36 * exp(-pow((x - 70) / 55, 2)) - 3 * sin(x / 9) * sin(x / 23) - 4;
  if (y < ridge) return sky + sun[colour] * fmax(fmin(14 - fromSun, 0.6), 0.35 * exp(-fromSun / 30));
  if (y < horizon) return 0.45 * high[colour] + 0.12 * sky * (y - ridge) / 40;
  const double wave = sin(300 / (far + 0.12) + 1.5 * sin(x / 17 + y / 9)) * sin(x / (4 + far * 14) + y / 3);
  return 0.62 * sky + 0.05 * wave + sun[colour] * beam * fmax(wave - 0.1, 0);
}

/* Resizes a detail of a gray image to a cell of the sheet. */
static void enlarge(Image gray, ImagePoint place, int32_t interpolation, Image cell) {
  const ImageSize from = {width / zoom, height / zoom}, to = {width, height};
  const ImagePoint all = {0, 0};
  const float* detail = at(gray, place.x, place.y);
  int32_t contextSize, initSize, workSize;
  check(qimiResizeGetSize_32f(from, to, interpolation, 0, &contextSize, &initSize));
  void *context = checked(qimsMalloc_8u(contextSize)), *init = checked(qimsMalloc_8u(initSize));
  if (interpolation == resizeInterpNearest) check(qimiResizeNearestInit_8u(from, to, context));
  else check(qimiResizeCubicInit_32f(from, to, 0, 0.5f, context, init));
  check(qimiResizeGetBufferSize_32f(context, to, 1, &workSize));
  void* work = checked(qimsMalloc_8u(workSize));
  if (interpolation == resizeInterpNearest)
    check(qimiResizeNearest_32f_C1R(detail, gray.step, cell.pixels, cell.step, all, to, context, work));
  else
    check(qimiResizeCubic_32f_C1R(detail, gray.step, cell.pixels, cell.step, all, to, resizeBorderFromSource, 0,
                                  context, work));
  qimsFree(work);
  qimsFree(init);
  qimsFree(context);
}

/* Out of focus, a point becomes a disc of `lens` pixels across. The result is lens - 1 pixels wider and higher. */
static void blur(Image gray, Image result) {
  const ImageSize size = {width, height}, discSize = {lens, lens};
  float disc[lens * lens], sum;
  for (int i = 0; i < lens * lens; i++) disc[i] = hypot(i % lens - lens / 2, i / lens - lens / 2) < lens / 2 + 0.3;
  check(qimsSum_32f(disc, lens * lens, &sum, preferAccuracy));
  for (int i = 0; i < lens * lens; i++) disc[i] /= sum;
  check(qimiConvFull_32f_C1R(gray.pixels, gray.step, size, disc, lens * sizeof *disc, discSize, result.pixels,
                             result.step));
}

static int writePicture(Image paper, ImageSize sheet, const char* name) {
  FILE* file = fopen(name, "wb");
  if (file) {
    fprintf(file, "P6\n%d %d\n255\n", sheet.width, sheet.height);
    for (int y = 0; y < sheet.height; y++)
      for (int i = 0; i < 3 * sheet.width; i++) putc((int)(255 * fmin(fmax(*at(paper, i, y), 0), 1) + 0.5), file);
  }
  if (!file || fclose(file)) {
    perror(name);
    return 1;
  }
  printf("wrote %s\n", name);
  return 0;
}

int main(int argc, char** argv) {
  const LibraryVersionRecord* library = qimiGetLibVersion();
  printf("%s %s\n", library->name, library->version);

  /* Functions for one channel can treat three alike: the image then has three times as many pixels in a row. */
  const ImageSize size = {width, height}, samples = {3 * width, height};
  const ImageSize sheet = {3 * width + 4 * margin, 2 * height + 3 * margin};
  const ImageSize sheetSamples = {3 * sheet.width, sheet.height};
  const Image paper = newImage(sheetSamples.width, sheet.height), picture = newImage(samples.width, height);
  check(qimiSet_32f_C1R(0.94f, paper.pixels, paper.step, sheetSamples));
  Image cell[6];
  for (int i = 0; i < 6; i++) {
    cell[i].pixels = at(paper, 3 * (margin + i % 3 * (width + margin)), margin + i / 3 * (height + margin));
    cell[i].step = paper.step;
  }

  /* The sensor sees red and green in even rows, green and blue in odd rows. */
  int32_t rawStep, deepStep, colourStep, grayStep;
  uint16_t* raw = checked(qimiMalloc_16u_C1(width, height, &rawStep));
  uint16_t* deep = checked(qimiMalloc_16u_C3(width, height, &deepStep));
  const ImageRect all = {0, 0, width, height};
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      const int colour = x % 2 + y % 2;
      const double seen = fmin(light(x, y, colour), 1);
      raw[y * (rawStep / 2) + x] = (uint16_t)(65535 * seen);
      for (int c = 0; c < 3; c++) *at(cell[0], 3 * x + c, y) = c == colour ? (float)seen : 0;
    }
  check(qimiCFAToRGB_16u_C1C3R(raw, all, size, rawStep, deep, deepStep, cfaRGGB));
  for (int y = 0; y < height; y++)
    for (int i = 0; i < 3 * width; i++) *at(picture, i, y) = deep[y * (deepStep / 2) + i] / 65535.f;
  check(qimiCopy_32s_C1R((int32_t*)picture.pixels, picture.step, (int32_t*)cell[1].pixels, paper.step, samples));

  /* Rotated about its centre, with edges that blend with the paper. */
  const ImageRect everywhere = {0, 0, sheet.width, sheet.height}, inner = {30, 24, width - 60, height - 48};
  double x = margin + 2 * (width + margin), y = margin;
  check(qimiAddRotateShift((width - 1) / 2.0, (height - 1) / 2.0, 10, &x, &y));
  check(qimiRotate_32f_C3R(picture.pixels, size, picture.step, inner, paper.pixels, paper.step, everywhere, 10, x, y,
                           warpInterpCubic | warpInterpSmoothEdgeFlag));

  /* To gray levels, which are made from 8 bits a channel. */
  uint8_t* colours = checked(qimiMalloc_8u_C3(width, height, &colourStep));
  uint8_t* levels = checked(qimiMalloc_8u_C1(width, height, &grayStep));
  check(qimiScale_16u8u_C3R(deep, deepStep, colours, colourStep, size, preferAccuracy));
  check(qimiRGBToGray_8u_C3C1R(colours, colourStep, levels, grayStep, size));
  const Image gray = newImage(width, height), result[3] = {newImage(width, height), newImage(width, height),
                                                           newImage(width + lens - 1, height + lens - 1)};
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) *at(gray, x, y) = levels[y * grayStep + x] / 255.f;

  const ImagePoint place = {190, 108};
  enlarge(gray, place, resizeInterpNearest, result[0]);
  enlarge(gray, place, resizeInterpCubic, result[1]);

  blur(gray, result[2]);
  for (int i = 0; i < 3; i++)
    for (int y = 0; y < height; y++)
      for (int x = 0; x < 3 * width; x++)
        *at(cell[3 + i], x, y) = *at(result[i], x / 3 + (i == 2) * lens / 2, y + (i == 2) * lens / 2);

  const int failed = writePicture(paper, sheet, argc > 1 ? argv[1] : "picture.ppm");

  void* const blocks[] = {raw, deep, colours, levels, paper.pixels, picture.pixels, gray.pixels};
  for (size_t i = 0; i < sizeof blocks / sizeof *blocks; i++) qimiFree(blocks[i]);
  for (int i = 0; i < 3; i++) qimiFree(result[i].pixels);
  return failed;
}
