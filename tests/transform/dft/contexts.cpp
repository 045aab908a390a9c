/*
 * Checks how contexts for complex and real transforms are sized, built, used and freed, mostly by
 * the status a call returns. Several wrong arguments are often passed at once, so the wanted
 * status tells which check comes first. Other tests hand a context to functions of another kind,
 * refuse memory, place contexts in the caller's memory or measure the scale a flag gives. A
 * context has to be initialised before it can report its buffer size or transform, and the
 * function of its own kind frees it.
 */
#include "tests/transform/frame.h"
#include "transform/dft/dft.h"
#include "transform/fft/fft.h"

namespace qim::QIM_CLASS {

// Order 7 means 2^7 = 128 numbers, so FFT contexts of this order and DFT contexts of this length
// transform lines of the same size.
constexpr int32_t order = 7, length = 1 << order;

static Image<float> randomLine(int count) {
  Image<float> line({count, 1}, {0, false, 0, false});
  for (int x = 0; x < count; x++) line.set(x, 0, float(randomNumber()));
  return line;
}

TEST(Contexts, AreCheckedInOrder) {
  QimsFFTContext_C_32fc* fft = nullptr;
  QimsFFTContext_R_32f* realFft = nullptr;
  QimsDFTContext_C_32fc* dft = nullptr;
  QimsDFTContext_R_32f* realDft = nullptr;
  int32_t a, b, c;
  // The Init cases that get this memory all want a refusal, so its size isn't one that GetSize
  // reported.
  std::vector<uint8_t> memory(20000);
  // The calls run while the array is initialised, from top to bottom. In GetSize, order 31 with a
  // null pointer wants the order error, but order 30 with one wants the pointer error: the range
  // comes before the pointers, then the flag, then the limit on size that refuses order 29. Init
  // differs: after a null handle it refuses order 29 before it looks at the memory or the flag.
  const struct {
    StatusCode is, wanted;
  } cases[] = {
      {qimsFFTGetSize_C_32fc(31, 3, 0, nullptr, &b, &c), qimStsFftOrderErr},
      {qimsFFTGetSize_C_32fc(-1, 1, 0, &a, &b, &c), qimStsFftOrderErr},
      {qimsFFTGetSize_C_32fc(30, 3, 0, nullptr, &b, &c), qimStsNullPtrErr},
      {qimsFFTGetSize_C_32fc(30, 3, 0, &a, nullptr, &c), qimStsNullPtrErr},
      {qimsFFTGetSize_C_32fc(30, 3, 0, &a, &b, nullptr), qimStsNullPtrErr},
      {qimsFFTGetSize_C_32fc(30, 3, 0, &a, &b, &c), qimStsFftFlagErr},
      {qimsFFTGetSize_C_32fc(29, 1, 0, &a, &b, &c), qimStsFftOrderErr},
      {qimsFFTGetSize_R_32f(30, 1, 0, &a, &b, &c), qimStsFftOrderErr},
      {qimsFFTGetSize_C_32fc(28, 1, 0, &a, &b, &c), qimStsFftOrderErr},  // 2 GiB of work memory, and a margin
      {qimsFFTInit_C_32fc(nullptr, -1, 3, 0, nullptr, nullptr), qimStsNullPtrErr},
      {qimsFFTInit_C_32fc(&fft, 29, 3, 0, nullptr, nullptr), qimStsFftOrderErr},
      {qimsFFTInit_C_32fc(&fft, -1, 1, 0, memory.data(), nullptr), qimStsFftOrderErr},
      {qimsFFTInit_R_32f(&realFft, 30, 3, 0, memory.data(), nullptr), qimStsFftOrderErr},
      {qimsFFTInit_R_32f(&realFft, 4, 3, 0, nullptr, nullptr), qimStsNullPtrErr},
      {qimsFFTInit_R_32f(&realFft, 4, 3, 0, memory.data(), nullptr), qimStsFftFlagErr},
      {qimsFFTInitAlloc_C_32fc(nullptr, 31, 3, 0), qimStsNullPtrErr},
      {qimsFFTInitAlloc_C_32fc(&fft, 31, 3, 0), qimStsFftOrderErr},
      {qimsFFTInitAlloc_C_32fc(&fft, -1, 1, 0), qimStsFftOrderErr},
      {qimsFFTInitAlloc_C_32fc(&fft, 30, 3, 0), qimStsFftFlagErr},
      {qimsFFTInitAlloc_C_32fc(&fft, 29, 1, 0), qimStsFftOrderErr},
      {qimsFFTInitAlloc_R_32f(&realFft, 30, 1, 0), qimStsFftOrderErr},
      {qimsDFTInitAlloc_C_32fc(nullptr, 0, 3, 0), qimStsNullPtrErr},
      {qimsDFTInitAlloc_C_32fc(&dft, 0, 3, 0), qimStsSizeErr},
      {qimsDFTInitAlloc_C_32fc(&dft, 12, 3, 0), qimStsFftFlagErr},
      {qimsDFTInitAlloc_C_32fc(&dft, 1 << 29, 1, 0), qimStsFftOrderErr},
      {qimsDFTInitAlloc_R_32f(&realDft, 1 << 30, 1, 0), qimStsFftOrderErr},
      {qimsDFTInitAlloc_C_32fc(&dft, -1, 3, 0), qimStsSizeErr},
      {qimsDFTInitAlloc_R_32f(&realDft, (1 << 27) + 2, 1, 0), qimStsSizeErr},
      {qimsDFTInitAlloc_C_32fc(&dft, 67108879, 1, 0), qimStsSizeErr},  // a prime above 2^26
      {qimsDFTInitAlloc_R_32f(&realDft, 67108879, 1, 0), qimStsSizeErr},
      {qimsFFTGetBufSize_C_32fc(nullptr, &a), qimStsNullPtrErr},
      {qimsDFTGetBufSize_R_32f(nullptr, &a), qimStsNullPtrErr},
      {qimsFFTFree_R_32f(nullptr), qimStsNullPtrErr},
      {qimsDFTFree_C_32fc(nullptr), qimStsNullPtrErr},
      {qimsFFTFwd_CToC_32fc(nullptr, nullptr, nullptr, nullptr), qimStsNullPtrErr},
  };
  // The index counts from 0: case 8 is the complex order 28, whose 2^28 numbers of 8 bytes make
  // 2^31 bytes, one more than an int32_t can tell.
  for (const auto& one : cases) EXPECT_EQ(one.is, one.wanted) << "case " << &one - cases;
  // A refused Init or InitAlloc must leave the caller's handle as it was, here null.
  EXPECT_TRUE(!fft && !realFft && !dft && !realDft);

  Complex32f numbers[length] = {};
  float* const floats = &numbers[0].re;
  ASSERT_EQ(qimsDFTInitAlloc_C_32fc(&dft, length, 1, 0), qimStsNoErr);
  ASSERT_EQ(qimsFFTInitAlloc_R_32f(&realFft, order, 1, 0), qimStsNoErr);
  // Both are contexts for complex numbers of the same length, so nothing but their kind tells them
  // apart.
  auto* const wrong = reinterpret_cast<QimsFFTContext_C_32fc*>(dft);
  // The data pointers are null too, yet the mismatch is wanted: the kind of a context is checked
  // before the data. A null context gave the null pointer error in the table above.
  EXPECT_EQ(qimsFFTFwd_CToC_32fc(nullptr, nullptr, wrong, nullptr), qimStsContextMatchErr);
  EXPECT_EQ(qimsFFTGetBufSize_C_32fc(wrong, &a), qimStsContextMatchErr);
  // This must leave the context whole, since it is used and freed by its own function below.
  EXPECT_EQ(qimsFFTFree_C_32fc(wrong), qimStsContextMatchErr);
  EXPECT_EQ(qimsFFTGetBufSize_R_32f(realFft, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimsFFTFwd_RToPack_32f(floats, nullptr, realFft, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimsDFTInv_CToC_32fc(nullptr, numbers, dft, nullptr), qimStsNullPtrErr);
  EXPECT_EQ(qimsDFTFree_C_32fc(dft), qimStsNoErr);
  EXPECT_EQ(qimsFFTFree_R_32f(realFft), qimStsNoErr);
}

// Lengths around and above 2^26 = 67108864, where the factors decide. The even 2 * 53 * 649539 =
// 68851134 is wanted for real numbers alone: its half, 34425567, is below 2^26. The same holds for
// 151 << 19, with half 39583744. 59049 * 47 * 47 = 130439241 is odd and far above the bound, but
// has no prime factor over 47, and both kinds take it.
TEST(Contexts, TakeLongLinesOfSmallFactors) {
  const struct {
    int32_t length;
    bool complex, real;
  } cases[] = {{67108859, true, true},          // the last prime below 2^26
               {2 * 53 * 649539, false, true},  // an even number of real ones may have any factor
               {101 << 20, true, true},         // a multiple of 4
               {101 * 1048575, false, false},  {151 << 19, false, true}, {59049 * 47 * 47, true, true}};
  for (const auto& one : cases) {
    EXPECT_EQ(isTaken<QimsDFTContext_C_32fc>(one.length), one.complex) << one.length;
    EXPECT_EQ(isTaken<QimsDFTContext_R_32f>(one.length), one.real) << one.length;
  }
  // Its buffer would have more than 2 GiB. Nothing is allocated before tables are laid out.
  const QimsFFTContext_C_32fc context(int64_t(1) << 28, {}, 0, false);
  // The size is told in an int32_t, which ends at 2^31 - 1, so a greater one has to be an error
  // and not a wrapped number.
  int32_t size;
  EXPECT_EQ(getBufferSize(&context, &size), qimStsSizeErr);
}

TEST(Contexts, TellTheirKinds) {
  QimsFFTContext_C_32fc* fft = nullptr;
  QimsFFTContext_R_32f* realFft = nullptr;
  QimsDFTContext_C_32fc* dft = nullptr;
  QimsDFTContext_R_32f* realDft = nullptr;
  qimsFFTInitAlloc_C_32fc(&fft, order, 1, 0);
  qimsFFTInitAlloc_R_32f(&realFft, order, 1, 0);
  qimsDFTInitAlloc_C_32fc(&dft, length, 1, 0);
  qimsDFTInitAlloc_R_32f(&realDft, length, 1, 0);
  // A cast from void* compiles for any context, so the kind has to be told from the object at run
  // time. The refused calls must release nothing, because the same contexts are freed properly at
  // the end.
  for (void* other : {(void*)realFft, (void*)dft, (void*)realDft})
    EXPECT_EQ(qimsFFTFree_C_32fc(static_cast<QimsFFTContext_C_32fc*>(other)), qimStsContextMatchErr);
  for (void* other : {(void*)dft, (void*)realDft})
    EXPECT_EQ(qimsFFTFree_R_32f(static_cast<QimsFFTContext_R_32f*>(other)), qimStsContextMatchErr);
  EXPECT_EQ(qimsDFTFree_C_32fc(reinterpret_cast<QimsDFTContext_C_32fc*>(realDft)), qimStsContextMatchErr);
  qimsFFTFree_C_32fc(fft);
  qimsFFTFree_R_32f(realFft);
  qimsDFTFree_C_32fc(dft);
  qimsDFTFree_R_32f(realDft);
}

TEST(Contexts, MayBeRefusedMemory) {
  std::vector<Complex32f> line(4099);  // a large prime: its tables take memory while they are filled
  QimsDFTContext_C_32fc* context = nullptr;
  // An attempt that succeeds frees its context at once, so that it leaves nothing behind. One that
  // fails just hands on its status.
  refuseMemory([&] {
    const StatusCode status = qimsDFTInitAlloc_C_32fc(&context, 4099, 1, 0);
    if (status == qimStsNoErr) qimsDFTFree_C_32fc(context);
    return status;
  });
  ASSERT_EQ(qimsDFTInitAlloc_C_32fc(&context, 4099, 1, 0), qimStsNoErr);
  // Without a buffer from the caller, the transform needs work memory of its own, which can be
  // refused as well. The context must survive that: it is freed normally afterwards.
  refuseMemory([&] { return qimsDFTFwd_CToC_32fc(line.data(), line.data(), context, nullptr); });
  EXPECT_EQ(qimsDFTFree_C_32fc(context), qimStsNoErr);
}

// In the caller's memory and with the caller's buffer, both of exactly the reported size. Neither begins on a 64-byte
// boundary: what needs one must not write behind the end. With one byte there, any smaller margin is too small.
TEST(Contexts, LieInTheCallersMemory) {
  int32_t contextBytes = 0, initBytes, workBytes = 0, reported;
  ASSERT_EQ(qimsFFTGetSize_C_32fc(order, 4, 0, &contextBytes, &initBytes, &workBytes), qimStsNoErr);
  // Nothing is needed for initialising, which is why Init gets null as its last argument below.
  EXPECT_EQ(initBytes, 0);
  const Layout atEnd = {0, false, 0, false}, odd = {0, false, 1, false};
  const Image<uint8_t> memory({contextBytes, 1}, odd), buffer({workBytes, 1}, odd);
  // Copies the bytes just behind the reported size. They are taken before Init and compared after
  // the transforms, so a write past either block shows up.
  const auto behind = [odd](const Image<uint8_t>& block, int bytes) {
    return std::string(block.data<char>() + bytes, size_t(odd.slack));
  };
  const std::string behindMemory = behind(memory, contextBytes), behindBuffer = behind(buffer, workBytes);
  QimsFFTContext_C_32fc* context = nullptr;
  ASSERT_EQ(qimsFFTInit_C_32fc(&context, order, 4, 0, memory.data<uint8_t>(), nullptr), qimStsNoErr);
  EXPECT_EQ(qimsFFTGetBufSize_C_32fc(context, &reported), qimStsNoErr);
  // GetSize and the context must agree, since a caller may allocate the buffer by either.
  EXPECT_EQ(reported, workBytes);

  const Numbers numbers = randomNumbers(length), result = expectedTransform(numbers, -1);
  Image<Complex32f> line({length, 1}, atEnd), expected = line;
  for (int i = 0; i < length; i++) {
    line.set(i, 0, {float(numbers[size_t(i)].real()), float(numbers[size_t(i)].imag())});
    // Flag 4 divides by sqrt(128), about 11.3, in both directions. Together that is 1 / 128, which
    // cancels the factor 128 of an unscaled transform and its inverse, so the line comes back as
    // it was.
    expected.set(i, 0,
                 {float(result[size_t(i)].real() / sqrt(length)), float(result[size_t(i)].imag() / sqrt(length))});
  }
  // The transforms work in place, so the input has to be kept for the comparison.
  const Image<Complex32f> before = line;
  Complex32f* const data = line.data<Complex32f>();
  EXPECT_EQ(qimsFFTFwd_CToC_32fc(data, data, context, buffer.data<uint8_t>()), qimStsNoErr);
  EXPECT_TRUE(near(line, expected, tolerance(result)));
  // A null buffer is allowed here too, even though the context itself lies in the caller's memory.
  EXPECT_EQ(qimsFFTInv_CToC_32fc(data, data, context, nullptr), qimStsNoErr);
  EXPECT_TRUE(near(line, before, 1e-6));
  EXPECT_EQ(behind(memory, contextBytes), behindMemory);
  EXPECT_EQ(behind(buffer, workBytes), behindBuffer);

  // A refused Init also ends the context that was in this memory: freeing it is then a mismatch,
  // until another Init succeeds.
  EXPECT_EQ(qimsFFTInit_C_32fc(&context, order, 3, 0, memory.data(), nullptr), qimStsFftFlagErr);
  EXPECT_EQ(qimsFFTFree_C_32fc(context), qimStsContextMatchErr);
  ASSERT_EQ(qimsFFTInit_C_32fc(&context, order, 4, 0, memory.data(), nullptr), qimStsNoErr);
  EXPECT_EQ(qimsFFTFree_C_32fc(context), qimStsNoErr);
  // The memory is still the caller's after the first Free, so it can be looked at again, but no
  // longer counts as a context.
  EXPECT_EQ(qimsFFTFree_C_32fc(context), qimStsContextMatchErr);
}

TEST(Contexts, OfRealNumbersLieInTheCallersMemory) {
  // This order hides the constant above. The lines have 1, 8, 32, 128 and 4096 numbers.
  for (int32_t order : {0, 3, 5, 7, 12}) {
    SCOPED_TRACE(order);
    int32_t contextBytes = 0, initBytes, workBytes = 0, reported;
    ASSERT_EQ(qimsFFTGetSize_R_32f(order, 2, 0, &contextBytes, &initBytes, &workBytes), qimStsNoErr);
    uint8_t* const memory = qimsMalloc_8u(contextBytes);
    // The reported size may be 0, but the image gets at least one byte.
    const Image<uint8_t> buffer({std::max(workBytes, 1), 1}, {0, false, 0, false});
    const Image<float> line = randomLine(1 << order);
    const Image<float> spectrum = line;
    QimsFFTContext_R_32f* context = nullptr;
    ASSERT_EQ(qimsFFTInit_R_32f(&context, order, 2, 0, memory, nullptr), qimStsNoErr);
    EXPECT_EQ(qimsFFTGetBufSize_R_32f(context, &reported), qimStsNoErr);
    EXPECT_EQ(reported, workBytes);
    qimsFFTFwd_RToPack_32f(line.data(), spectrum.data(), context, buffer.data<uint8_t>());
    // The way back runs in place, after a forward transform between separate lines.
    qimsFFTInv_PackToR_32f(spectrum.data(), spectrum.data(), context, buffer.data<uint8_t>());
    EXPECT_TRUE(near(spectrum, line, 1e-6));
    EXPECT_EQ(qimsFFTFree_R_32f(context), qimStsNoErr);
    qimsFree(memory);  // still the caller's
  }
}

// What each flag does to a transform and back.
TEST(Contexts, Scale) {
  // With 128 numbers, flag 1 divides the forward transform by 128, flag 2 the inverse, flag 4 both
  // by sqrt(128), and flag 8 neither, so that 1 comes back as 128.
  const struct {
    int32_t flag;
    float forward, back;
  } cases[] = {{1, 1.f / length, 1}, {2, 1, 1}, {4, 1 / sqrtf(length), 1}, {8, 1, length}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.flag);
    // Of an impulse, every number of the spectrum is the factor.
    float impulse[length] = {1}, spectrum[length], back[length];
    QimsFFTContext_R_32f* fft = nullptr;
    ASSERT_EQ(qimsFFTInitAlloc_R_32f(&fft, order, one.flag, 0), qimStsNoErr);
    EXPECT_EQ(qimsFFTFwd_RToPack_32f(impulse, spectrum, fft, nullptr), qimStsNoErr);
    // Place 127 of the packed spectrum holds the real part of number 64, the last one.
    EXPECT_NEAR(spectrum[length - 1], one.forward, 1e-6);
    EXPECT_EQ(qimsFFTInv_PackToR_32f(spectrum, back, fft, nullptr), qimStsNoErr);
    EXPECT_NEAR(back[0], one.back, 1e-5);
    EXPECT_EQ(qimsFFTFree_R_32f(fft), qimStsNoErr);

    QimsDFTContext_R_32f* dft = nullptr;
    // One number less gives the odd length 127, which has no unpaired number at the end of its
    // spectrum.
    ASSERT_EQ(qimsDFTInitAlloc_R_32f(&dft, length - 1, one.flag, 0), qimStsNoErr);
    EXPECT_EQ(qimsDFTFwd_RToPack_32f(impulse, spectrum, dft, nullptr), qimStsNoErr);
    // Place 125 is the real part of number 63; place 126, its imaginary part, would be 0. The
    // factor is of 127 numbers and the wanted one of 128, so for flag 1 the quotient is 128 / 127,
    // about 1.008, within the 0.01.
    EXPECT_NEAR(spectrum[length - 3] / one.forward, 1, 0.01);
    EXPECT_EQ(qimsDFTFree_R_32f(dft), qimStsNoErr);

    QimsDFTContext_C_32fc* complex = nullptr;
    // The 1 stands at place 1, not 0, so the direction matters: two forward transforms would bring
    // it to place 2.
    Complex32f numbers[3] = {{}, {1, 0}, {}};
    ASSERT_EQ(qimsDFTInitAlloc_C_32fc(&complex, 3, one.flag, 0), qimStsNoErr);
    EXPECT_EQ(qimsDFTFwd_CToC_32fc(numbers, numbers, complex, nullptr), qimStsNoErr);
    EXPECT_EQ(qimsDFTInv_CToC_32fc(numbers, numbers, complex, nullptr), qimStsNoErr);
    EXPECT_NEAR(numbers[1].re, one.flag == 8 ? 3 : 1, 1e-6);
    EXPECT_EQ(qimsDFTFree_C_32fc(complex), qimStsNoErr);
  }
}

}  // namespace qim::QIM_CLASS
