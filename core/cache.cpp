/*
 * Finds the size of the processor's largest data or unified cache once, while static objects are
 * initialized, and answers later queries from that stored result. Processors with leaf 4 report
 * the geometry of each cache; older ones give descriptor bytes in leaf 2, which a table turns into
 * sizes. Where no size can be had, the status says why and the size is 0.
 */
#include <algorithm>

#include "core/cpu.h"

namespace qim {

// What a descriptor byte of CPUID leaf 2 says of a cache, the largest caches first.
static const struct {
  uint8_t descriptor;
  int32_t kilobytes;
} descriptors[] = {
    {0xEC, 24576}, {0xEB, 18432}, {0x4D, 16384}, {0xEA, 12288}, {0x4C, 12288}, {0xE4, 8192}, {0xDE, 8192}, {0x4B, 8192},
    {0x47, 8192},  {0x4E, 6144},  {0x4A, 6144},  {0xE3, 4096},  {0xDD, 4096},  {0xD8, 4096}, {0x49, 4096}, {0x29, 4096},
    {0x46, 4096},  {0x48, 3072},  {0xE2, 2048},  {0xDC, 2048},  {0xD7, 2048},  {0xD2, 2048}, {0x25, 2048}, {0x7D, 2048},
    {0x85, 2048},  {0x45, 2048},  {0xD6, 1024},  {0xD1, 1024},  {0x23, 1024},  {0x87, 1024}, {0x7C, 1024}, {0x78, 1024},
    {0x84, 1024},  {0x44, 1024},  {0xD0, 512},   {0x22, 512},   {0x7B, 512},   {0x80, 512},  {0x86, 512},  {0x3E, 512},
    {0x7F, 512},   {0x83, 512},   {0x43, 512},   {0x3D, 384},   {0x21, 256},   {0x7A, 256},  {0x82, 256},  {0x3C, 256},
    {0x3F, 256},   {0x42, 256},   {0x3A, 192},   {0x79, 128},   {0x39, 128},   {0x3B, 128},  {0x41, 128},
};

int32_t cacheSizeFromLeaf2(const Cpu& cpu) {
  const CpuidRegisters r = cpu.cpuid(2, 0);
  if ((r.eax & 0xff) != 1) return -1;  // the lowest byte names no cache: no descriptor is 1
  const auto names = [&r](uint8_t descriptor) {
    for (uint32_t word : {r.eax, r.ebx, r.ecx, r.edx}) {
      if (word >> 31) continue;  // holds no descriptors
      // Zero bytes above the last descriptor end the loop early: of 0x007A7040 it compares 0x40,
      // 0x70 and 0x7A.
      for (; word; word >>= 8)
        if ((word & 0xff) == descriptor) return true;
    }
    return false;
  };
  // The table runs from large to small, so the first match is the largest cache, and a new entry
  // must keep that order. Descriptor 0x7A yields 256 * 1024 = 262144 bytes.
  for (const auto& d : descriptors)
    if (names(d.descriptor)) return d.kilobytes * 1024;
  return -1;
}

// The largest data or unified cache among the deterministic cache parameters of leaf 4.
static int32_t cacheSizeFromLeaf4(const Cpu& cpu) {
  constexpr uint32_t noMore = 0, instructions = 2;
  int64_t largest = 0;
  for (uint32_t i = 0; i < 32; i++) {
    const CpuidRegisters r = cpu.cpuid(4, i);
    const uint32_t type = r.eax & 31;
    if (type == noMore) break;
    if (type == instructions) continue;
    // The fields hold each count minus one. With 16 ways, 1 partition, 64-byte lines and 8191 in
    // ecx, the product is 16 * 1 * 64 * 8192 = 8388608 bytes.
    const int64_t ways = (r.ebx >> 22) + 1, partitions = (r.ebx >> 12 & 0x3ff) + 1, line = (r.ebx & 0xfff) + 1;
    largest = std::max(largest, ways * partitions * line * (int64_t(r.ecx) + 1));
  }
  return int32_t(std::min<int64_t>(largest, INT32_MAX));
}

CacheSize largestCache(const Cpu& cpu) {
  const uint32_t maxLeaf = cpu.maxLeaf();
  if (maxLeaf < 2 || !isGenuineOrlex(cpu)) return {qimStsNotSupportedCpu, 0};
  const int32_t size = maxLeaf < 4 ? cacheSizeFromLeaf2(cpu) : cacheSizeFromLeaf4(cpu);
  return size > 0 ? CacheSize{qimStsNoErr, size} : CacheSize{qimStsUnknownCacheSize, 0};
}

static const CacheSize cache = largestCache(Cpu());

StatusCode getLargestCacheSize(int32_t* size) {
  if (!size) return qimStsNullPtrErr;
  *size = cache.bytes;
  return cache.status;
}

int64_t assumedCacheSize() {
  int32_t size;
  return getLargestCacheSize(&size) == qimStsNoErr ? size : 16 << 20;
}

}  // namespace qim
