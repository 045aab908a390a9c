/* How a program calls the library: paints a tile, copies it all over a picture, writes that as a PGM file. */
#include <stdio.h>

#include "uQIM.h"

int main(int argc, char** argv) {
  const LibraryVersionRecord* library = qimiGetLibVersion();
  printf("%s %s\n", library->name, library->version);

  enum { side = 64, tiles = 6 };
  int32_t step;
  uint8_t* picture = qimiMalloc_8u_C1(side * tiles, side * tiles, &step);
  if (!picture) return 1;
  for (int y = 0; y < side; y++)
    for (int x = 0; x < side; x++) picture[y * step + x] = (uint8_t)(x * y / 16);

  const ImageSize tile = {side, side};
  for (int row = 0; row < tiles; row++)
    for (int column = 0; column < tiles; column++) {
      uint8_t* to = picture + row * side * step + column * side;
      const StatusCode status = to == picture ? qimStsNoErr : qimiCopy_8u_C1R(picture, step, to, step, tile);
      if (status != qimStsNoErr) {
        fprintf(stderr, "%s\n", qimGetStatusString(status));
        return 1;
      }
    }

  const char* name = argc > 1 ? argv[1] : "picture.pgm";
  FILE* file = fopen(name, "wb");
  if (!file) return 1;
  fprintf(file, "P5\n%d %d\n255\n", side * tiles, side * tiles);
  for (int y = 0; y < side * tiles; y++) fwrite(picture + y * step, 1, side * tiles, file);
  fclose(file);
  qimiFree(picture);
  printf("wrote %s\n", name);
  return 0;
}
