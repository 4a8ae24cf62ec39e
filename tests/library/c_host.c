/* A host in plain C, linked against the finished library: all nine calls on one pixel. */
#include <string.h>

#include "vantrel.h"

int main(void) {
  const int32_t contrast = Vantrel_EffectID(23);
  int32_t args[VANTREL_ARG_COUNT] = {-500};
  uint8_t pixel[4] = {255, 0, 127, 9};
  const uint8_t expected[4] = {55, 199, 127, 9};

  VantrelEffect* effect = Vantrel_NewInstance(contrast);
  const int works = Vantrel_AllEffectCount() == 48 && Vantrel_EffectType(contrast) == 0 &&
                    strcmp(Vantrel_EffectName(contrast), "Contrast") == 0 && Vantrel_SetEffectArgs(effect, args) == 0 &&
                    Vantrel_GetEffectArgs(effect, args) == 0 && args[0] == -200 &&
                    Vantrel_Proc(effect, pixel, 1, 1) == 0 && memcmp(pixel, expected, 4) == 0;
  Vantrel_Destory(effect);
  return works ? 0 : 1;
}
