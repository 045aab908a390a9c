/*
 * uQIM: image- and signal-processing primitives for 64-bit x86.
 *
 * Images are raw pixels in the caller's memory: a pointer to the first pixel of a region, the step in bytes from one
 * row to the next, and the size of the region in pixels. Pointers may have any alignment. Only the region's pixels are
 * read and written.
 *
 * Functions return a status: 0 for success, a negative code for an error, a positive one for a warning. They check all
 * arguments before they touch any data, and report the first that is wrong. These are the same everywhere, and others
 * are named where they belong:
 *
 *   qimStsNullPtrErr         a pointer is null
 *   qimStsSizeErr            a size isn't positive, or too small or too large for the operation
 *   qimStsStepErr            a step isn't positive, where it must be
 *   qimStsContextMatchErr    a context wasn't initialised, or for another operation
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

/* What matters more where a function has a fast and an accurate way. */
typedef enum { noPreference, preferSpeed, preferAccuracy } QimsHint;

/* ---- The library ----------------------------------------------------------------------------- */

/* The text of a status code: its name and a sentence. Never null; constant. */
const char* qimGetStatusString(int code);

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

/* The version record of the image functions and of the signal functions. Never null; constant. */
const LibraryVersionRecord* qimiGetLibVersion(void);
const LibraryVersionRecord* qimsGetLibVersion(void);

/* ---- Memory ---------------------------------------------------------------------------------- */

/*
 * Every block starts on a 64-byte boundary, is not cleared, and belongs to the caller until either free function
 * releases it. An image's rows are padded to a multiple of 64 bytes; the distance between them is written to *step.
 * Null when a size isn't positive, when it passes 2147483647 bytes, or when the heap refuses.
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

/* What an image is mirrored about: the horizontal axis (top and bottom change places), the vertical one, or both. */
typedef enum { mirrorHorizontalAxis = 0, mirrorVerticalAxis = 1, mirrorBothAxes = 2 } MirrorAxis;

/*
 * Mirrors a region into another, or in place when both pointers and both steps are the same. A size of one pixel in a
 * direction that changes is an error, and another axis is qimStsMirrorFlipErr.
 */
StatusCode qimiMirror_32s_C3R(const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, ImageSize size,
                              MirrorAxis flip);

/*
 * Transposes a region: the pixel in row y, column x goes to row x, column y. The size is the source's. With the same
 * pointer and step on both sides, a square region is transposed in place.
 */
StatusCode qimiTranspose_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_8u_C3R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C1R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);
StatusCode qimiTranspose_16u_C3R(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size);

/*
 * Scales 16-bit samples to 8 bits: 0 to 0, 65535 to 255. With preferAccuracy each is rounded to nearest; with any other
 * hint, 128 of the 65536 values come out one too great. Steps must be positive.
 */
StatusCode qimiScale_16u8u_C1R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);
StatusCode qimiScale_16u8u_C3R(const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               QimsHint hint);

/* ---- Colour ---------------------------------------------------------------------------------- */

/* Where a sensor has its colours: the rows of each cell of 2 x 2 pixels, of which the first starts at pixel (0, 0). */
typedef enum { cfaBGGR, cfaRGGB, cfaGBRG, cfaGRBG } CfaGridOrder;

/*
 * Makes red, green and blue of the one colour that a sensor has at each pixel. src is the whole image, size.width by
 * size.height pixels, at least 2 x 2. The region must begin inside it; what reaches beyond is left out. dst is the
 * region's first pixel. A grid that isn't listed is qimStsBadArgErr.
 */
StatusCode qimiCFAToRGB_16u_C1C3R(const uint16_t* src, ImageRect region, ImageSize size, int32_t srcStep, uint16_t* dst,
                                  int32_t dstStep, CfaGridOrder grid);

/* Gray levels: 0.299 red + 0.587 green + 0.114 blue. Near the end of a row, some may be one more than elsewhere. */
StatusCode qimiRGBToGray_8u_C3C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);

/* ---- Resize ---------------------------------------------------------------------------------- */

/*
 * A context is made once for a source's size, a destination's size and an interpolation, and serves any number of calls
 * and threads. Each call makes one tile of the destination, or all of it:
 *
 *   int32_t contextSize, initSize, workSize;
 *   qimiResizeGetSize_8u(from, to, resizeInterpLinear, 0, &contextSize, &initSize);
 *   void* context = qimsMalloc_8u(contextSize);
 *   qimiResizeLinearInit_8u(from, to, context);
 *   qimiResizeGetBufferSize_8u(context, to, 1, &workSize);
 *   void* work = qimsMalloc_8u(workSize);
 *   ImagePoint offset = {0, 0};
 *   qimiResizeLinear_8u_C1R(src, srcStep, dst, dstStep, offset, to, resizeBorderReplicate, 0, context, work);
 *
 * Tiles of one context join without seams. A context may be copied to another buffer that starts as far from a multiple
 * of 64 bytes. Calls at the same time need a work buffer each. A size of 0 gives the warning qimStsNoOperation.
 */

/* Linear interpolation needs a source of 2 x 2 pixels, cubic one of 4 x 4. */
typedef enum {
  resizeInterpNearest = 1,
  resizeInterpLinear = 2,
  resizeInterpCubic = 6,
  resizeInterpDownscaleOnly = 8, /* sizes only: nothing makes contexts of this kind or the next */
  resizeInterpSixTap = 16
} QimiResizeInterpolation;

/*
 * Where pixels are needed that lie beyond the source: its outermost ones are repeated, or the source is part of a
 * larger image and they are read from there, one row or column for linear interpolation, two for cubic. Added to
 * resizeBorderReplicate, a side's bit has only that side read from memory.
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
 * The bytes that a context takes, and those that its initialisation needs meanwhile (cubic only). The mode must be 0.
 * All three functions do the same.
 */
StatusCode qimiResizeGetSize_8u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode, int32_t* contextSize,
                                int32_t* initSize);
StatusCode qimiResizeGetSize_16u(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize);
StatusCode qimiResizeGetSize_32f(ImageSize src, ImageSize dst, int32_t interpolation, int32_t mode,
                                 int32_t* contextSize, int32_t* initSize);

/*
 * Make a context. One for nearest pixels or for linear interpolation serves images of every type. The cubic ones have
 * two parameters: b = 0 and c = 0.5 keep edges sharp, b = 1 and c = 0 give the smoothest result.
 */
StatusCode qimiResizeNearestInit_8u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_8u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_16u(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeLinearInit_32f(ImageSize src, ImageSize dst, void* context);
StatusCode qimiResizeCubicInit_32f(ImageSize src, ImageSize dst, float b, float c, void* context, void* init);

/* The bytes of work memory for tiles of up to that size. All three functions do the same. */
StatusCode qimiResizeGetBufferSize_8u(const void* context, ImageSize tile, int32_t channels, int32_t* size);
StatusCode qimiResizeGetBufferSize_16u(const void* context, ImageSize tile, int32_t channels, int32_t* size);
StatusCode qimiResizeGetBufferSize_32f(const void* context, ImageSize tile, int32_t channels, int32_t* size);

/*
 * Make the tile that lies at the offset in the destination; what would lie beyond the destination is left out, with the
 * warning qimStsSizeWrn where the tile is larger than all of it. dst points to the tile's first pixel, and src to the
 * source's pixel in column (int)((double)srcWidth / dstWidth * offset.x) and row (int)((double)srcHeight / dstHeight *
 * offset.y), computed in this order. Source steps may be negative. The border value isn't used and may be null. An
 * offset outside the destination is qimStsOutOfRangeErr, an unknown border qimStsBorderErr.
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
 * about a centre. Pointers lead to pixel (0, 0) of whole images, in which the regions lie and which mustn't overlap.
 * Written are the pixels of the destination's region whose centres lie between the centres of the rotated region's
 * outermost pixels. By 90, 180 and 270 degrees and whole pixels, all are copied as they are.
 *
 * Where there is nothing to write, the warning is qimStsWrongIntersectROI or qimStsWrongIntersectQuad. Other angles
 * than right ones need a region of at least 2 x 2 pixels: qimStsRectErr. An unknown interpolation is
 * qimStsInterpolationErr, an angle that isn't finite qimStsOutOfRangeErr.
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

/* Adds to a shift what makes the rotation turn about a centre. */
StatusCode qimiAddRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift);

/* ---- Filter ---------------------------------------------------------------------------------- */

/*
 * Makes each pixel the greatest under a mask whose anchor, counted from its upper left pixel, lies over it. src is the
 * pixel under the anchor of the first mask: the image must reach beyond the region wherever the masks do. Steps must be
 * positive. Works in place when both steps are the same. A mask without pixels is qimStsMaskSizeErr, an anchor outside
 * it qimStsAnchorErr.
 */
StatusCode qimiFilterMax_8u_C1R(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                ImageSize mask, ImagePoint anchor);

/*
 * The full convolution of two images, which is as wide as both together but for one pixel, and as high. The destination
 * must not overlap them. Steps must be positive.
 */
StatusCode qimiConvFull_32f_C1R(const float* src1, int32_t src1Step, ImageSize src1Size, const float* src2,
                                int32_t src2Step, ImageSize src2Size, float* dst, int32_t dstStep);

/* ---- Fourier transforms ---------------------------------------------------------------------- */

/*
 * Transforms of images: the discrete transform of every row, then of every column. A context is built for an image
 * size, and then only read: threads may share it. It belongs to the caller until the function that frees its kind takes
 * it. The hint makes no difference.
 */

/* What divides the results by the number of pixels N. Any other value is qimStsFftFlagErr. */
typedef enum {
  scaleForwardByN = 1,  /* the forward transform */
  scaleInverseByN = 2,  /* its inverse */
  scaleBothBySqrtN = 4, /* either, by the square root of N */
  scaleNeither = 8
} QimsFftScale;

/* A complex number. */
typedef struct {
  float re;
  float im;
} ComplexFloat;

typedef struct QimiDFTContext_C_32fc QimiDFTContext_C_32fc; /* complex images of any size */
typedef struct QimiDFTContext_R_32f QimiDFTContext_R_32f;   /* real images of any size */
typedef struct QimiFFTContext_R_32f QimiFFTContext_R_32f;   /* real images whose sides are powers of two */

StatusCode qimiDFTInitAlloc_C_32fc(QimiDFTContext_C_32fc** context, ImageSize size, QimsFftScale flag, QimsHint hint);
StatusCode qimiDFTInitAlloc_R_32f(QimiDFTContext_R_32f** context, ImageSize size, QimsFftScale flag, QimsHint hint);
/* The sides are 2 to the power of their orders, of which too great ones are qimStsFftOrderErr. */
StatusCode qimiFFTInitAlloc_R_32f(QimiFFTContext_R_32f** context, int32_t widthOrder, int32_t heightOrder,
                                  QimsFftScale flag, QimsHint hint);
StatusCode qimiDFTFree_C_32fc(QimiDFTContext_C_32fc* context);
StatusCode qimiDFTFree_R_32f(QimiDFTContext_R_32f* context);
StatusCode qimiFFTFree_R_32f(QimiFFTContext_R_32f* context);

/*
 * The transforms. Steps must be positive; an image may be transformed in place. They find work memory by themselves,
 * but for small images use the buffer: it may be null, else it must have 64 bytes for each row of the image, and 15
 * more.
 */
StatusCode qimiDFTFwd_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer);
StatusCode qimiDFTInv_CToC_32fc_C1R(const ComplexFloat* src, int32_t srcStep, ComplexFloat* dst, int32_t dstStep,
                                    const QimiDFTContext_C_32fc* context, uint8_t* buffer);
/*
 * A real image's spectrum is packed into an image of the same size, F(u, v) being its number in column u, row v:
 * columns 2u - 1 and 2u hold the real and the imaginary part of F(u, v) in row v. Column 0, and for an even width the
 * last one, hold F(0, v) and F(width / 2, v) from top to bottom: the real number for v = 0, the real and the imaginary
 * part for v = 1, 2 and so on, and for an even height the real number for v = height / 2.
 */
StatusCode qimiDFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiDFTContext_R_32f* context, uint8_t* buffer);
StatusCode qimiFFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer);
StatusCode qimiFFTInv_PackToR_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                      const QimiFFTContext_R_32f* context, uint8_t* buffer);

/*
 * Multiplies every number of a packed spectrum by the conjugate of the second spectrum's. The inverse transform of the
 * result is the correlation of the two images: its greatest value lies where the first is shifted to against the
 * second. The destination may be one of the sources. Steps must be positive.
 */
StatusCode qimiMulPackConj_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
                                   int32_t dstStep, ImageSize size);

/* ---- Statistics ------------------------------------------------------------------------------ */

/*
 * The L1 norm of the difference of two images: the sum of |src1 - src2|. In double precision with preferAccuracy; with
 * any other hint, faster, in single precision within a row. Steps must be positive.
 */
StatusCode qimiNormDiff_L1_32f_C1R(const float* src1, int32_t src1Step, const float* src2, int32_t src2Step,
                                   ImageSize size, double* norm, QimsHint hint);

/* The moments of an image, up to the third order. */
typedef struct MomentState MomentState;

/*
 * Moments: the sums of x^mOrd * y^nOrd * pixel, where mOrd + nOrd is at most 3. InitAlloc creates a state, Moments
 * fills it from an image, GetSpatialMoment reads one moment from it, Free releases it. The hint changes nothing. A step
 * that doesn't hold a whole row is qimStsStrideErr. offset is where the region's first pixel lies in your coordinates;
 * channel is 0, and qimStsChannelErr before the first image.
 */
StatusCode qimiMomentInitAlloc_64f(MomentState** state, QimsHint hint);
StatusCode qimiMomentFree_64f(MomentState* state);
StatusCode qimiMoments64f_32f_C1R(const float* src, int32_t srcStep, ImageSize size, MomentState* state);
StatusCode qimiGetSpatialMoment_64f(const MomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                    ImagePoint offset, double* value);

/* ---- Signals --------------------------------------------------------------------------------- */

/* The sum of a vector. In double precision, unless the hint is preferSpeed: then in single precision within blocks. */
StatusCode qimsSum_32f(const float* src, int32_t length, float* sum, QimsHint hint);

/* Which elements a threshold changes: those below the level, or those above it. */
typedef enum { relationLess = 0, relationGreater = 4 } ThresholdRelation;

/*
 * Raises the elements below the level to it (relationLess), or lowers those above it (relationGreater). A NaN becomes
 * the level on processors without AVX, and stays on those with it.
 */
StatusCode qimsThreshold_32f_I(float* srcDst, int32_t length, float level, ThresholdRelation relation);

/* ---- JPEG ------------------------------------------------------------------------------------ */

/*
 * A block of 8 x 8 samples at a time. Coefficients and the tables that belong to them are in natural order, row by row;
 * rawTable alone is in the zigzag order of the JPEG stream. Steps must be positive.
 *
 * The forward transform takes 128 from the samples and divides the coefficients by the quantisers, of which
 * QuantFwdTableInit has prepared the reciprocals. A quantiser of 0 gives the warning qimStsDivByZero. The inverse
 * transform takes the quantisers themselves, and clamps the samples to 0 ... 255.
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
