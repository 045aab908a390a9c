/*
 * Compares the texts of status codes with what callers expect, for known codes, for gaps between
 * them and for numbers far outside.
 */
#include "tests/frame.h"

namespace qim::QIM_CLASS {

TEST(Status, Texts) {
  const struct {
    int code;
    const char* text;
  } cases[] = {
      {0, "qimStsNoErr: No errors."},
      {-8, "qimStsNullPtrErr: Null pointer error."},
      {-9999, "qimStsNotSupportedModeErr: The requested mode is currently not supported."},
      {48, "qimStsSizeWrn: The size does not allow to perform full operation."},
      {-9700, "Error at loading of %s library"},
      {-216, "qimStsUnknownStatusCodeErr: Unknown status code."},
      {49, "qimStsUnknownStatusCodeErr: Unknown status code."},
      {-165, "qimStsUnknownStatusCodeErr: Unknown status code."},
      {INT32_MIN, "qimStsUnknownStatusCodeErr: Unknown status code."},
  };
  // The %s of -9700 comes back as it is: nothing is filled in.
  for (const auto& c : cases) EXPECT_STREQ(qimGetStatusString(c.code), c.text);

  // All but nine codes of this range have a text of their own.
  int without = 0;
  // Code 49 is unknown, so its text marks the gaps, -216 and -165 among them.
  for (int code = -227; code <= 48; code++) without += !strcmp(qimGetStatusString(code), qimGetStatusString(49));
  EXPECT_EQ(without, 9);
}

}  // namespace qim::QIM_CLASS
