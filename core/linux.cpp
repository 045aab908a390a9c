#include <sys/mman.h>

#include "core/cpu.h"
#include "core/round.h"
#include "core/system.h"

namespace qim {

__attribute__((constructor)) static void libraryLoaded() { initLibrary(); }

// The heap keeps the pages of smaller blocks for the next ones: to touch new pages takes as long as most of the work
// done in them. Larger blocks it would map anew each time, too. They are mapped here instead, in large pages, which
// take less time to touch. The heap might keep the wish for such pages when a block is freed: a few small blocks of the
// host's would then take up 2 MiB each.
const int64_t largeBlock = 32 << 20;
constexpr int64_t largePage = 2 << 20;

void* mapBlock(int64_t size) {
  const size_t bytes = size_t(int64_t(sizeof(Origin)) + largePage + roundUp(size, largePage));
  void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) return nullptr;
  Origin* const block = alignUp(static_cast<Origin*>(memory) + 1, largePage);
  block[-1] = {memory, bytes};
  // An end that fills less than half a large page stays in small ones: the page would take up the rest of its memory,
  // too. Where the system ignores the wish, only time is lost.
  madvise(block, size_t((size + largePage / 2) / largePage * largePage), MADV_HUGEPAGE);
  return block;
}

void unmapBlock(const Origin& origin) { munmap(origin.memory, origin.mapped); }

}  // namespace qim
