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

// A kept block is one number: the address of its memory, which is a multiple of 64 KiB, plus its size in units of
// 64 KiB. 0 is an empty place. The newest block stands first. Each place takes blocks of half the size that the one
// before it takes: less than 128 MiB are kept in all.
constexpr size_t unit = 64 << 10, mostKept = 64 << 20;
static std::atomic<uint64_t> kept[8];

static uint64_t pack(const Origin& origin) { return uint64_t(origin.memory) + origin.mapped / unit; }
static Origin unpack(uint64_t block) { return {reinterpret_cast<void*>(block / unit * unit), block % unit * unit}; }

static void unmap(const Origin& origin) {
  if (origin.memory) VirtualFree(origin.memory, 0, MEM_RELEASE);
}

// A new block of that many bytes, or a kept one of up to twice as many.
static Origin map(size_t bytes) {
  for (auto& place : kept) {
    uint64_t block = place;
    const Origin origin = unpack(block);
    if (origin.mapped >= bytes && origin.mapped / 2 <= bytes && place.compare_exchange_strong(block, 0)) return origin;
  }
  return {VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE), bytes};
}

void* mapBlock(int64_t size) {
  const Origin origin = map(size_t(roundUp(int64_t(sizeof(Origin)) + size, unit)));
  if (!origin.memory) return nullptr;
  Origin* const block = static_cast<Origin*>(origin.memory) + 1;
  block[-1] = origin;
  return block;
}

void unmapBlock(const Origin& released) {
  Origin origin = released;
  size_t most = mostKept;
  for (auto& place : kept) {
    if (origin.mapped > most) break;
    origin = unpack(place.exchange(pack(origin)));
    if (!origin.memory) return;
    most /= 2;
  }
  unmap(origin);
}

// What the system calls when a host loads the library, and when the host unloads it.
extern "C" int libraryDllMain(void* module, uint32_t reason, void* reserved) __asm__("DllMain");
int libraryDllMain(void* /*module*/, uint32_t reason, void* /*reserved*/) {
  if (reason == DLL_PROCESS_ATTACH) initLibrary();
  if (reason == DLL_PROCESS_DETACH)
    for (auto& place : kept) unmap(unpack(place.exchange(0)));
  return 1;
}

}  // namespace qim
