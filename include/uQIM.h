/*
 * uQIM: image- and signal-processing primitives for 64-bit x86.
 *
 * Images are raw pixels in the caller's memory: a pointer to the first pixel of a region, the step in
 * bytes from one row to the next, and the size of the region in pixels. Pointers may have any alignment.
 * Functions return a status: zero for success, a negative code for an error, a positive one for a warning.
 */
#ifndef UQIM_H
#define UQIM_H

#include <stdint.h>

#include "uQIM_status.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The size of a region in pixels. */
typedef struct {
  int32_t width;
  int32_t height;
} ImageSize;

/* A pixel's place, or an offset: columns to the right, rows down. */
typedef struct {
  int32_t x;
  int32_t y;
} ImagePoint;

/* A region of an image: its first pixel's column and row, and its size in pixels. */
typedef struct {
  int32_t x;
  int32_t y;
  int32_t width;
  int32_t height;
} ImageRect;

/* What an image is mirrored about: the horizontal axis (top and bottom change places), the vertical one, or both. */
typedef enum { mirrorHorizontalAxis = 0, mirrorVerticalAxis = 1, mirrorBothAxes = 2 } MirrorAxis;

/* What matters more where a function has a fast and an accurate way. */
typedef enum { noPreference, preferSpeed, preferAccuracy } QimsHint;

/* Which build of the library runs, and for which processor class. */
typedef struct {
  int32_t major;
  int32_t minor;
  int32_t majorBuild;
  int32_t build;
  char targetCpu[4]; /* "k3", "k4", "j4", "k5", "k6" or "k7" */
  int32_t reserved;
  const char* name;
  const char* version;
  const char* buildDate;
} LibraryVersionRecord;

/* The text of a status code: its name and a sentence. Never null; constant. */
const char* qimGetStatusString(int code);

/* The version record of the image functions and of the signal functions. Never null; constant. */
const LibraryVersionRecord* qimiGetLibVersion(void);
const LibraryVersionRecord* qimsGetLibVersion(void);

/*
 * Memory. Every block starts on a 64-byte boundary, is not cleared, and belongs to the caller until either
 * free function releases it. An image's rows are padded to a multiple of 64 bytes; the distance between
 * them is written to *step. Null when a size isn't positive, when it passes 2147483647 bytes, or when the
 * heap refuses.
 */
uint8_t* qimiMalloc_8u_C1(int32_t width, int32_t height, int32_t* step);
uint8_t* qimiMalloc_8u_C3(int32_t width, int32_t height, int32_t* step);
uint16_t* qimiMalloc_16u_C1(int32_t width, int32_t height, int32_t* step);
uint16_t* qimiMalloc_16u_C3(int32_t width, int32_t height, int32_t* step);
int32_t* qimiMalloc_32s_C1(int32_t width, int32_t height, int32_t* step);
float* qimiMalloc_32f_C1(int32_t width, int32_t height, int32_t* step);
void qimiFree(void* block);

uint8_t* qimsMalloc_8u(int32_t length);
float* qimsMalloc_32f(int32_t length);
void qimsFree(void* block);

/* Copies a region. Steps may be zero or negative; the bytes between rows are left alone. */
StatusCode qimiCopy_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_32s_C1R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size);

/* Copies three channels into the first three of four and leaves the fourth, alpha, alone. */
StatusCode qimiCopy_16u_C3AC4R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);

/* Sets every pixel of a region to the value. */
StatusCode qimiSet_8u_C1R(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_16u_C1R(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_32s_C1R(int32_t value, int32_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_32f_C1R(float value, float* dst, int32_t dstStep, ImageSize size);
/* Sets one channel of a four-channel image: the one that dst points to in the first pixel. */
StatusCode qimiSet_16u_C4CR(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size);

/*
 * Mirrors a region into another, or in place when both pointers and both steps are the same. A size of one
 * pixel in a direction that changes is an error.
 */
StatusCode qimiMirror_32s_C3R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size,
                              MirrorAxis flip);

/*
 * Scales 16-bit samples to 8 bits: 0 to 0, 65535 to 255. With preferAccuracy each is rounded to nearest; with
 * any other hint, 128 of the 65536 values come out one too great. Steps must be positive.
 */
StatusCode qimiScale_16u8u_C1R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);
StatusCode qimiScale_16u8u_C3R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);

/*
 * Transposes a region: the pixel in row y, column x goes to row x, column y. The size is the source's. With the
 * same pointer and step on both sides, a square region is transposed in place.
 */
StatusCode qimiTranspose_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);

/* How pixels are taken from between others. The flag, with any of them, softens the slanted edges of the result. */
typedef enum {
  warpInterpNearest = 1,
  warpInterpLinear = 2,
  warpInterpCubic = 4,      /* a cubic through four pixels */
  warpInterpCatmullRom = 6, /* a smoother one */
  warpInterpSmoothEdgeFlag = -2147483647 - 1
} QimiWarpInterpolation;

/*
 * Rotates a region by an angle in degrees, counter-clockwise, about pixel (0, 0) and then shifts it; or rotates it
 * about a center. Pointers lead to pixel (0, 0) of whole images, in which the regions lie and which mustn't overlap.
 * Written are the pixels of the destination's region whose centers lie between the centers of the rotated region's
 * outermost pixels; a warning tells when there are none. By 90, 180 and 270 degrees and whole pixels, all are copied as
 * they are.
 */
StatusCode qimiRotate_8u_C1R(const uint8_t* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion, uint8_t* dst,
                             int32_t dstStep, ImageRect dstRegion, double angle, double xShift, double yShift,
                             int32_t interpolation);
StatusCode qimiRotate_32f_C3R(const float* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion, float* dst,
                              int32_t dstStep, ImageRect dstRegion, double angle, double xShift, double yShift,
                              int32_t interpolation);
StatusCode qimiRotateCenter_32f_C1R(const float* src, ImageSize srcSize, int32_t srcStep, ImageRect srcRegion,
                                    float* dst, int32_t dstStep, ImageRect dstRegion, double angle, double xCenter,
                                    double yCenter, int32_t interpolation);

/* Adds to a shift what makes a rotation turn about a center. */
StatusCode qimiAddRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift);

#ifdef __cplusplus
}
#endif

#endif
