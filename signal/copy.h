// Vectors copied.
#pragma once
#include "signal/run.h"

namespace qim::QIM_CLASS {

// Copies bytes, choosing by length whether to bypass the caches.
inline StatusCode qimsCopy_8u(const void* src, void* dst, int32_t length) {
  if (!src || !dst) return qimStsNullPtrErr;
  if (length <= 0) return qimStsSizeErr;
  // Widened before doubling: from 2^30 on, twice the length would overflow int32_t.
  const bool streaming = bypassesCaches(2 * int64_t(length));
  copyRun(static_cast<const uint8_t*>(src), static_cast<uint8_t*>(dst), length, streaming,
          fetchDistance(length, length, 1));
  // Streaming stores are weakly ordered; the fence keeps later stores behind them.
  if (streaming) fence();
  return qimStsNoErr;
}

}  // namespace qim::QIM_CLASS
