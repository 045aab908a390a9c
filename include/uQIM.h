/*
 * uQIM: image- and signal-processing primitives for 64-bit x86.
 *
 * A name says what a function does, on which samples and in which layout. qimiCopy_16u_C3R copies a region (R) of an
 * image (qimi) of unsigned 16-bit samples (16u) in three channels (C3). Signals have qims, floats 32f, complex numbers
 * 32fc. AC4 stands for four channels of which the last is left alone, C4C for one of four, and I for "in place".
 *
 * An image, or any region of one, is given by a pointer to its first pixel, the step in bytes from one row to the next,
 * and its size in pixels. Pixel (x, y) of a float image is
 *
 *   *((float*)((char*)image + (int64_t)y * step) + x)
 *
 * Pointers may have any alignment. Steps may be negative, for images stored bottom up. Only the region's pixels are
 * read and written, and source and destination mustn't overlap. Where a function differs, its description says so.
 *
 * Threads may call any functions at the same time, on different destinations. A call takes at most 128 KiB of stack,
 * and keeps no pointer to the caller's memory.
 *
 * Functions return a status: 0 for success, a negative code for an error, a positive one for a warning. They check all
 * arguments before they touch any data. These codes mean the same everywhere; others are named beside the functions
 * that return them:
 *
 *   qimStsNullPtrErr         a pointer is null
 *   qimStsSizeErr            a size isn't positive, or too small or too large for the operation
 *   qimStsStepErr            a step must be positive, and isn't
 *   qimStsContextMatchErr    a context wasn't initialised, or was made for another operation
 *   qimStsMemAllocErr        work memory can't be had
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

/* Which way to take where a function has a fast and an accurate one. */
typedef enum { noPreference, preferSpeed, preferAccuracy } QimsHint;

/* ---- The library ----------------------------------------------------------------------------- */

/* The text of a status code: its name and a sentence. Never null; constant. */
const char* qimGetStatusString(int code);

/*
 * Tells which processor class's code runs: k3 (SSE3), k4 (SSSE3), k5 (SSE4.1), k6 (AVX) or k7 (AVX2, FMA, BMI1, BMI2).
 * j4 is k4's code as well, on a processor that has MOVBE. Numbers, version and date are the same in every build.
 */
typedef struct {
  int32_t major;
  int32_t minor;
  int32_t majorBuild;
  int32_t build;
  char targetCpu[4]; /* "k3", "k4", "j4", "k5", "k6" or "k7" */
  int32_t reserved;
  const char* name; /* with the class */
  const char* version;
  const char* buildDate;
} LibraryVersionRecord;

/* The records of the image functions and of the signal functions: only their names differ. Never null; constant. */
const LibraryVersionRecord* qimiGetLibVersion(void);
const LibraryVersionRecord* qimsGetLibVersion(void);

/* ---- Memory ---------------------------------------------------------------------------------- */

/*
 * Blocks start on a 64-byte boundary and aren't cleared. Either free function releases any of them. The rows of an
 * image start on 64-byte boundaries, too: *step receives the bytes from one to the next. The result is null when a size
 * isn't positive, when the block would be larger than 2147483647 bytes, or when the heap refuses.
 *
 * On Windows, freed memory doesn't all go back to the system: up to 128 MiB stay for the next calls, until the library
 * is unloaded.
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

/* ---- Copy, set, mirror, transpose, scale ----------------------------------------------------- */

/* Copies a region. Floats are copied by qimiCopy_32s_C1R. A source step of 0 repeats one row. */
StatusCode qimiCopy_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiCopy_32s_C1R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size);

/* Copies three channels into the first three of four and leaves the fourth, alpha, alone. */
StatusCode qimiCopy_16u_C3AC4R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);

/* Sets every pixel of a region to a value. */
StatusCode qimiSet_8u_C1R(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_16u_C1R(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_32s_C1R(int32_t value, int32_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiSet_32f_C1R(float value, float* dst, int32_t dstStep, ImageSize size);
/* Sets one channel of a four-channel image. dst points to that channel in the first pixel. */
StatusCode qimiSet_16u_C4CR(uint16_t value, uint16_t* dst, int32_t dstStep, ImageSize size);

/* Mirrored about the horizontal axis, top and bottom change places; about the vertical one, left and right. */
typedef enum { mirrorHorizontalAxis = 0, mirrorVerticalAxis = 1, mirrorBothAxes = 2 } MirrorAxis;

/*
 * Mirrors a region, of floats, too. Works in place when both pointers and both steps are the same. The region needs at
 * least two pixels in each direction that is reversed. An unknown axis is qimStsMirrorFlipErr.
 */
StatusCode qimiMirror_32s_C3R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size,
                              MirrorAxis flip);

/*
 * Transposes a region: the pixel in row y, column x goes to row x, column y. The size is the source's. Square regions,
 * and no others (qimStsSizeErr), are transposed in place when both pointers and both steps are the same.
 */
StatusCode qimiTranspose_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);

/*
 * Scales 16-bit samples to 8 bits: 0 to 0, 65535 to 255. With preferAccuracy, results are rounded to nearest; with any
 * other hint, 128 of the 65536 values come out one too great. Steps must be positive.
 */
StatusCode qimiScale_16u8u_C1R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);
StatusCode qimiScale_16u8u_C3R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);

/* ---- Colour ---------------------------------------------------------------------------------- */

/* The colours of a sensor's first two pixels in row 0, then in row 1. The pattern repeats every 2 x 2 pixels. */
typedef enum { cfaBGGR, cfaRGGB, cfaGBRG, cfaGRBG } CfaGridOrder;

/*
 * Makes red, green and blue from a sensor's raw data, which have one colour at each pixel. The other two are means of
 * the nearest pixels that have them. For green, these are the ones above and below or those to the left and right: the
 * pair in whose direction the pixels two places away differ less from each other. Near the image's edges, and where
 * neither direction differs less, all four are taken.
 *
 * src and size are those of the whole image, of at least 2 x 2 pixels; dst points to the region's first pixel. The
 * region must begin inside the image; any part of it beyond the image is left out. An odd step counts as the even one
 * below it. An unknown grid is qimStsBadArgErr.
 */
StatusCode qimiCFAToRGB_16u_C1C3R(const uint16_t* src, ImageRect region, ImageSize size, int32_t srcStep, uint16_t* dst,
                                  int32_t dstStep, CfaGridOrder grid);

/*
 * Gray levels: 0.299 red + 0.587 green + 0.114 blue. Some come out one too small or too great, and the last pixels of a
 * row may differ by one from others of the same colour.
 */
StatusCode qimiRGBToGray_8u_C3C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);

/* ---- Resize ---------------------------------------------------------------------------------- */

/*
 * A context is made once for a source's size, a destination's size and an interpolation:
 *
 *   int32_t contextSize, initSize, workSize;
 *   qimiResizeGetSize_8u(from, to, resizeInterpLinear, 0, &contextSize, &initSize);
 *   void* context = qimsMalloc_8u(contextSize);
 *   qimiResizeLinearInit_8u(from, to, context);
 *
 * It then serves any number of calls. Each makes a tile of the destination, here all of it:
 *
 *   qimiResizeGetBufferSize_8u(context, to, 1, &workSize);
 *   void* work = qimsMalloc_8u(workSize);
 *   ImagePoint offset = {0, 0};
 *   qimiResizeLinear_8u_C1R(src, srcStep, dst, dstStep, offset, to, resizeBorderReplicate, 0, context, work);
 *
 * For a tile elsewhere, src points to the source's pixel that belongs to the offset. Compute it exactly as below, and
 * without -ffast-math; offset.x * from.width / to.width, for one, is sometimes a pixel off:
 *
 *   int64_t x = (int64_t)((double)from.width / to.width * offset.x);
 *   int64_t y = (int64_t)((double)from.height / to.height * offset.y);
 *   qimiResizeLinear_8u_C1R(src + y * srcStep + x, srcStep, dst + (int64_t)offset.y * dstStep + offset.x, dstStep,
 *                           offset, tile, resizeBorderReplicate, 0, context, work);
 *
 * Steps are in bytes: with samples of other types, add them to byte pointers. Tiles join without seams.
 *
 * With r = from.width / to.width, a tile of columns x to x + n - 1 reads columns floor(r * x) to ceil(r * (x + n)) - 1
 * of the source. Linear interpolation reads one more on each side, cubic interpolation two. Rows likewise.
 *
 * Threads may share a context, but each needs its own work buffer. A context may be stored, and copied between buffers
 * that start on 64-byte boundaries. The library trusts what stands in it: take none from strangers.
 *
 * Linear and cubic interpolation take one channel: resize a colour image as three gray ones. They don't average: below
 * half the size, thin lines break up. Only linear interpolation to exactly half gives the means of 2 x 2 pixels. So
 * first make such an image 2, 4, 8 ... times as large as the result, the least of these sizes that isn't smaller than
 * the source. Then halve it until it is the result. To halve a picture itself again and again, as for a viewer, first
 * repeat its last column or row where a side is odd.
 */

/* Linear interpolation needs a source of at least 2 x 2 pixels, cubic interpolation one of 4 x 4. */
typedef enum {
  resizeInterpNearest = 1, /* the pixel that holds the new one's centre; between two, the left or upper one */
  resizeInterpLinear = 2,
  resizeInterpCubic = 6,
  resizeInterpDownscaleOnly = 8, /* no function makes a context for this one or the next */
  resizeInterpSixTap = 16
} QimiResizeInterpolation;

/*
 * What stands for pixels beyond the edges of the whole source. resizeBorderReplicate repeats the outermost pixels.
 * resizeBorderFromSource reads them from memory, where the source is part of a larger image: one row or column on each
 * side for linear interpolation, two for cubic. To read only some sides from memory, add their bits to
 * resizeBorderReplicate. Any other value is qimStsBorderErr or qimStsNotSupportedModeErr.
 */
typedef enum {
  resizeBorderReplicate = 1,
  resizeBorderFromSource = 6,
  resizeBorderSourceTop = 0x10,
  resizeBorderSourceBottom = 0x20,
  resizeBorderSourceLeft = 0x40,
  resizeBorderSourceRight = 0x80
} ResizeBorderType;

/*
 * The bytes of a context, and of the buffer `init` that qimiResizeCubicInit_32f uses while it runs. All three functions
 * do the same. An unknown interpolation is qimStsInterpolationErr; the mode must be 0 (qimStsNotSupportedModeErr).
 *
 * A width or height of 0 gives the warning qimStsNoOperation, here and in all other functions for resizing. Nothing is
 * written then, not even these sizes.
 */
StatusCode qimiResizeGetSize_8u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode, int32_t* contextSize,
                                int32_t* initSize);
StatusCode qimiResizeGetSize_16u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize);
StatusCode qimiResizeGetSize_32f(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize);

/*
 * Make a context. Those for nearest pixels and for linear interpolation serve images of every type. Cubic interpolation
 * has two parameters: b = 0 and c = 0.5 keep edges sharp, b = 1 and c = 0 give the smoothest result.
 */
StatusCode qimiResizeNearestInit_8u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_8u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_16u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_32f(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeCubicInit_32f(ImageSize src, ImageSize dst, float b, float c, void* context, void* init);

/*
 * The bytes of work memory for tiles up to a size, of 1, 3 or 4 channels (qimStsNumChannelsErr). A tile that is larger
 * than the destination needs no more than that, and gives the warning qimStsSizeWrn. All three functions do the same.
 */
StatusCode qimiResizeGetBufferSize_8u(const void* context, ImageSize tile, int32_t channels, int32_t* size);
StatusCode qimiResizeGetBufferSize_16u(const void* context, ImageSize tile, int32_t channels, int32_t* size);
StatusCode qimiResizeGetBufferSize_32f(const void* context, ImageSize tile, int32_t channels, int32_t* size);

/*
 * Make the tile of the destination that begins at the offset; the example above shows how src and dst follow from it.
 * Any part of the tile beyond the destination is left out, with the same warning if the tile is wider or higher than
 * the whole destination. An offset outside the destination is qimStsOutOfRangeErr. Steps must be multiples of a
 * sample's size (qimStsStepErr). The border value isn't used: pass null.
 */
StatusCode qimiResizeNearest_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, const void* context, void* work);
StatusCode qimiResizeNearest_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, const void* context, void* work);
StatusCode qimiResizeNearest_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                     ImageSize size, const void* context, void* work);
StatusCode qimiResizeNearest_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                     ImageSize size, const void* context, void* work);
StatusCode qimiResizeLinear_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                   ImagePoint offset, ImageSize size, int32_t border, const uint8_t* borderValue,
                                   const void* context, void* work);
StatusCode qimiResizeLinear_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                    ImagePoint offset, ImageSize size, int32_t border, const uint16_t* borderValue,
                                    const void* context, void* work);
StatusCode qimiResizeLinear_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                    ImageSize size, int32_t border, const float* borderValue, const void* context,
                                    void* work);
StatusCode qimiResizeCubic_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImagePoint offset,
                                   ImageSize size, int32_t border, const float* borderValue, const void* context,
                                   void* work);

/* ---- Rotate ---------------------------------------------------------------------------------- */

/* How a pixel is made from those around its place in the source. */
typedef enum {
  warpInterpNearest = 1,
  warpInterpLinear = 2,
  warpInterpCubic = 4,                       /* the cubic polynomial through four pixels */
  warpInterpCatmullRom = 6,                  /* a cubic spline, mostly the most accurate */
  warpInterpSmoothEdgeFlag = -2147483647 - 1 /* added to any of these, blends slanted edges with the destination */
} QimiWarpInterpolation;

/*
 * qimiRotate rotates a region counter-clockwise about pixel (0, 0), by an angle in degrees, then shifts it by pixels.
 * qimiRotateCenter rotates it about a centre: that of a whole image is ((width - 1) / 2.0, (height - 1) / 2.0).
 *
 * src and dst point to pixel (0, 0) of whole images, in which the regions lie. Only pixels under the rotated region are
 * written: those of the destination's region whose centres lie between the centres of the rotated region's outermost
 * pixels. All others keep their values: fill the destination first. Interpolation also reads the pixels of the source
 * around its region. What of that region lies beyond the source is left out, but neither region may begin at a negative
 * place (qimStsSizeErr).
 *
 * Smooth edges blend the pixels just outside the rotated region with their neighbours inside, where both lie in the
 * destination's region. So make such a destination in one call: in bands, its edges get holes.
 *
 * An angle of 0 only shifts, by parts of a pixel, too. With an angle of 90, 180 or 270 degrees and a shift by whole
 * pixels, pixels are copied as they are. Round computed angles first: 90.00000000000001 leaves a border. These turn a
 * whole image of w x h pixels:
 *
 *   angle   xShift   yShift   result
 *      90        0    w - 1   h x w pixels
 *     180    w - 1    h - 1   w x h
 *     270    h - 1        0   h x w
 *
 * All other rotations need a region of at least 2 x 2 pixels (qimStsRectErr) and a known interpolation
 * (qimStsInterpolationErr). Where nothing is to be written, the warning is mostly qimStsWrongIntersectROI or
 * qimStsWrongIntersectQuad. An angle that isn't finite is qimStsOutOfRangeErr, a shift beyond 1e16 may be
 * qimStsCoeffErr.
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

/*
 * Makes the shifts with which qimiRotate rotates about a centre. Before the call, set *xShift and *yShift to how far
 * the centre is to move: 0 keeps it in its place, half the difference of two sizes takes it to the middle of a larger
 * image.
 */
StatusCode qimiAddRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift);

/* ---- Filter ---------------------------------------------------------------------------------- */

/*
 * Makes each pixel the greatest under a mask. The mask is a rectangle that lies with its pixel `anchor` over the pixel
 * that is made; its upper left pixel is (0, 0).
 *
 * So pixels around the region are read, too: anchor.x columns to its left, mask.width - 1 - anchor.x to its right, and
 * rows likewise. They must exist. To filter a whole image, copy it into a larger one that has zeros there.
 *
 * Steps must be positive. Works in place when both pointers and both steps are the same. A mask without pixels is
 * qimStsMaskSizeErr, an anchor outside it qimStsAnchorErr.
 */
StatusCode qimiFilterMax_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                ImageSize mask, ImagePoint anchor);

/*
 * The full convolution of two images: dst(x, y) is the sum of src1(i, j) * src2(x - i, y - j). It has src1Size.width +
 * src2Size.width - 1 columns, and rows likewise. Steps must be positive.
 *
 * To blur an image by a kernel of n x n pixels, n odd, take the result from pixel (n / 2, n / 2) on. It darkens towards
 * its edges, since pixels beyond them count as 0. Against that, put n / 2 pixels around the image first that repeat its
 * outermost ones, and take the result from pixel (n - 1, n - 1) on.
 *
 * Where both images have at least 121 pixels and the result has 2961, it is made by Fourier transforms. Errors are then
 * relative to the greatest values anywhere near, and an infinity or a NaN spreads far. All other results are sums of
 * products, and exact for whole numbers up to 2^24. There, an infinity or a NaN in the smaller image spoils all results
 * at the edges.
 */
StatusCode qimiConvFull_32f_C1R(const float* src1, int32_t src1Step, ImageSize src1Size, const float* src2,
                                int32_t src2Step, ImageSize src2Size, float* dst, int32_t dstStep);

/* ---- Fourier transforms ---------------------------------------------------------------------- */

/*
 * Discrete Fourier transforms of images: of every row, then of every column. A line of numbers is an image of one row
 * or one column. A context is made for an image's size, and afterwards only read: threads may share it. The hint makes
 * no difference.
 *
 * Real images have an inverse transform only where both sides are powers of two. To come back from the spectrum of any
 * other image, take a complex one from the start.
 */

/* Which transform divides its results, N being the number of pixels. Any other value is qimStsFftFlagErr. */
typedef enum {
  scaleForwardByN = 1,  /* the forward one, by N */
  scaleInverseByN = 2,  /* the inverse one, by N */
  scaleBothBySqrtN = 4, /* both, by the square root of N */
  scaleNeither = 8      /* none: there and back multiplies an image by N */
} QimsFftScale;

/* A complex number. */
typedef struct {
  float re;
  float im;
} ComplexFloat;

typedef struct QimiDFTContext_C_32fc QimiDFTContext_C_32fc; /* complex images of any size */
typedef struct QimiDFTContext_R_32f QimiDFTContext_R_32f;   /* real images of any size, forward only */
typedef struct QimiFFTContext_R_32f QimiFFTContext_R_32f;   /* real images whose sides are powers of two */

StatusCode qimiDFTInitAlloc_C_32fc(QimiDFTContext_C_32fc** context, ImageSize size, QimsFftScale flag, QimsHint hint);
StatusCode qimiDFTInitAlloc_R_32f(QimiDFTContext_R_32f** context, ImageSize size, QimsFftScale flag, QimsHint hint);
/* For images 2^widthOrder pixels wide and 2^heightOrder high. Too great an order is qimStsFftOrderErr. */
StatusCode qimiFFTInitAlloc_R_32f(QimiFFTContext_R_32f** context, int32_t widthOrder, int32_t heightOrder,
                                  QimsFftScale flag, QimsHint hint);
StatusCode qimiDFTFree_C_32fc(QimiDFTContext_C_32fc* context);
StatusCode qimiDFTFree_R_32f(QimiDFTContext_R_32f* context);
StatusCode qimiFFTFree_R_32f(QimiFFTContext_R_32f* context);

/* The transforms. Steps must be positive. An image may be transformed in place. The buffer isn't used: pass null. */
StatusCode qimiDFTFwd_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer);
StatusCode qimiDFTInv_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer);
/*
 * The spectrum of a real image is packed into an image of the same size. F(u, v), its number in column u and row v, has
 * the parts Re(u, v) and Im(u, v). This is where they lie for 6 x 4 pixels:
 *
 *   Re(0, 0)   Re(1, 0)   Im(1, 0)   Re(2, 0)   Im(2, 0)   Re(3, 0)
 *   Re(0, 1)   Re(1, 1)   Im(1, 1)   Re(2, 1)   Im(2, 1)   Re(3, 1)
 *   Im(0, 1)   Re(1, 2)   Im(1, 2)   Re(2, 2)   Im(2, 2)   Im(3, 1)
 *   Re(0, 2)   Re(1, 3)   Im(1, 3)   Re(2, 3)   Im(2, 3)   Re(3, 2)
 *
 * Without its last column, this is the layout for 5 x 4 pixels; without its last row, the one for 6 x 3. All other
 * numbers are conjugates of stored ones: F(u, v) is that of F(width - u, height - v), where column `width` means column
 * 0, and row `height` row 0.
 */
StatusCode qimiDFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiDFTContext_R_32f* context, uint8_t* buffer);
StatusCode qimiFFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer);
StatusCode qimiFFTInv_PackToR_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer);

/*
 * Multiplies every number of a packed spectrum by the conjugate of the second spectrum's. The destination may be one of
 * the sources. Steps must be positive.
 *
 * The inverse transform of the result is the correlation of the two images. Its greatest value lies in column x, row y
 * if the first image shows everything x pixels further right and y further down than the second. Shifts to the left and
 * upwards count from the far end: column width - 3 means 3 to the left.
 *
 * That inverse transform exists only where both sides are powers of two. For images of other sizes, transform complex
 * ones from the start. With their spectra a and b, each product is
 *
 *   float re = a[i].re * b[i].re + a[i].im * b[i].im, im = a[i].im * b[i].re - a[i].re * b[i].im;
 *
 * In photos, large bright areas may bring the greatest value elsewhere. Against that, divide each product by its
 * magnitude:
 *
 *   float magnitude = fmaxf(hypotf(re, im), FLT_MIN);
 *   product[i].re = re / magnitude;
 *   product[i].im = im / magnitude;
 */
StatusCode qimiMulPackConj_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
                                   int32_t dstStep, ImageSize size);

/* ---- Statistics ------------------------------------------------------------------------------ */

/*
 * The L1 norm of the difference of two images: the sum of |src1 - src2|. With preferAccuracy it is added up in double
 * precision; with any other hint, which is faster in small images, in single precision within blocks. Steps must be
 * positive.
 */
StatusCode qimiNormDiff_L1_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step,
                                   ImageSize size, double* norm, QimsHint hint);

/* The moments of an image, up to the third order. */
typedef struct MomentState MomentState;

/*
 * A moment is the sum of x^mOrd * y^nOrd * pixel, where mOrd + nOrd is at most 3 (else qimStsSizeErr). Moments fills a
 * state from an image, GetSpatialMoment reads one moment from it. The image's first pixel has the coordinates `offset`.
 * The channel is 0; any other is qimStsChannelErr, and so is a state without an image. Steps must be positive, and at
 * least as large as a row (qimStsStrideErr). The hint makes no difference.
 *
 * With m10 for mOrd = 1 and nOrd = 0, the centre of mass is x = m10 / m00, y = m01 / m00.
 */
StatusCode qimiMomentInitAlloc_64f(MomentState** state, QimsHint hint);
StatusCode qimiMomentFree_64f(MomentState* state);
StatusCode qimiMoments64f_32f_C1R(const float* src, int32_t srcStep, ImageSize size, MomentState* state);
StatusCode qimiGetSpatialMoment_64f(const MomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                    ImagePoint offset, double* value);

/* ---- Signals --------------------------------------------------------------------------------- */

/* The sum of a vector, added up in double precision; with preferSpeed, in single precision within blocks. */
StatusCode qimsSum_32f(const float* src, int32_t length, float* sum, QimsHint hint);

typedef enum { relationLess = 0, relationGreater = 4 } ThresholdRelation;

/*
 * Raises the elements below the level to it (relationLess), or lowers those above it (relationGreater). Any other
 * relation is qimStsBadArgErr. A NaN becomes the level on processors without AVX, and stays a NaN on all others.
 */
StatusCode qimsThreshold_32f_I(float* srcDst, int32_t length, float level, ThresholdRelation relation);

/* ---- JPEG ------------------------------------------------------------------------------------ */

/*
 * Each call takes one block of 8 x 8 samples. Coefficients and tables are in natural order, row by row; only rawTable
 * is in the zigzag order of a JPEG file. Coefficients are scaled as in such files. Steps must be positive.
 *
 * The forward transform subtracts 128 from the samples, and divides the coefficients, already rounded, by the
 * quantisers. It needs their reciprocals, 32768 / quantiser rounded to nearest. QuantFwdTableInit computes them from
 * quantisers of 8 bits; a quantiser of 0 gives the warning qimStsDivByZero.
 *
 * The inverse transform takes the quantisers themselves, adds 128 and clamps the samples to 0 ... 255. A coefficient
 * times its quantiser must fit in 16 bits, as it does in all blocks from the forward transform: else it wraps.
 */
StatusCode qimiQuantFwdTableInit_JPEG_8u16u(const uint8_t* rawTable, uint16_t* fwdTable);
StatusCode qimiDCTQuantFwd8x8LS_JPEG_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                               const uint16_t* fwdTable);
StatusCode qimiDCTQuantInv8x8LS_JPEG_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep,
                                               const uint16_t* table);

#ifdef __cplusplus
}
#endif

#endif
