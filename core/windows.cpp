#include <windows.h>

#include <atomic>

#include "core/cpu.h"
#include "core/round.h"
#include "core/system.h"

namespace qim {

// The heap gives the pages of larger blocks back to the system when they are freed. To touch new ones for each call
// takes longer than most of the work done in them. So these blocks are mapped here, and the last ones that were
// released are kept for the next calls.
const int64_t largeBlock = 128 << 10;

// The kept blocks, the one that was released last first. Each is one number, so that threads need no lock: the address
// of its memory, a multiple of 64 KiB, plus its size in units of 64 KiB. 0 is an empty place.
constexpr size_t unit = 64 << 10, places = 32, mostKept = 128 << 20;
static_assert(mostKept / unit < unit, "sizes would change addresses");
static std::atomic<uint64_t> kept[places];
static std::atomic<size_t> keptBytes;

static uint64_t pack(const Origin& origin) { return uint64_t(origin.memory) + origin.mapped / unit; }
static Origin unpack(uint64_t block) { return {reinterpret_cast<void*>(block / unit * unit), block % unit * unit}; }

static void unmap(const Origin& origin) {
  if (origin.memory) VirtualFree(origin.memory, 0, MEM_RELEASE);
}

static void forget(std::atomic<uint64_t>& place) {
  const Origin origin = unpack(place.exchange(0));
  keptBytes -= origin.mapped;
  unmap(origin);
}

static void forgetAll() {
  for (auto& place : kept) forget(place);
}

// A kept block of at least `bytes`, and at most twice as many, or else a new one.
static Origin map(size_t bytes) {
  for (auto& place : kept) {
    uint64_t block = place;
    const Origin origin = unpack(block);
    if (origin.mapped < bytes || origin.mapped / 2 > bytes || !place.compare_exchange_strong(block, 0)) continue;
    keptBytes -= origin.mapped;
    return origin;
  }
  const auto mapNew = [=] { return VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE); };
  void* memory = mapNew();
  if (!memory) {  // the kept blocks may hold what is missing
    forgetAll();
    memory = mapNew();
  }
  return {memory, bytes};
}

void* mapBlock(int64_t size) {
  const Origin origin = map(size_t(roundUp(int64_t(sizeof(Origin)) + size, unit)));
  if (!origin.memory) return nullptr;
  Origin* const block = static_cast<Origin*>(origin.memory) + 1;
  block[-1] = origin;
  return block;
}

void unmapBlock(const Origin& released) {
  if (released.mapped > mostKept) return unmap(released);
  keptBytes += released.mapped;
  Origin origin = released;
  for (auto& place : kept) {  // the older blocks move on by a place, up to the first empty one
    origin = unpack(place.exchange(pack(origin)));
    if (!origin.memory) break;
  }
  keptBytes -= origin.mapped;
  unmap(origin);
  for (size_t i = places; keptBytes > mostKept && i--;) forget(kept[i]);
}

// The system calls this function, which it knows by the name DllMain, when a host loads the library and when the host
// unloads it.
extern "C" int libraryDllMain(void* module, uint32_t reason, void* reserved) __asm__("DllMain");
int libraryDllMain(void* /*module*/, uint32_t reason, void* /*reserved*/) {
  if (reason == DLL_PROCESS_ATTACH) initLibrary();
  if (reason == DLL_PROCESS_DETACH) forgetAll();
  return 1;
}

}  // namespace qim
