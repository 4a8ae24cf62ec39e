/* Vantrel: 48 video effects behind nine calls. Usable from C and C++.
 *
 * A frame is width x height pixels of four bytes (blue, green, red, alpha), top row first, without gaps between rows.
 * Calls on one effect object must not overlap; different objects may run on different threads at once. */
#ifndef VANTREL_H
#define VANTREL_H

#include <stdint.h>

#define VANTREL_API __attribute__((visibility("default")))

/* The length of a settings record. What the numbers mean is each effect's own: see the table in README.md. */
#define VANTREL_ARG_COUNT 6

#ifdef __cplusplus
extern "C" {
#endif

/* An effect object: its settings and its scratch memory. */
typedef struct VantrelEffect VantrelEffect;

/* The number of effects. */
VANTREL_API int32_t Vantrel_AllEffectCount(void);

/* The id of the effect at an index from 0 to Vantrel_AllEffectCount() - 1, or -1. */
VANTREL_API int32_t Vantrel_EffectID(int32_t index);

/* The effect's type number (0, 4 or 6), or -1 for an unknown id. The library attaches no meaning to it. */
VANTREL_API int32_t Vantrel_EffectType(int32_t id);

/* The effect's display name, valid while the library is loaded, or null for an unknown id. */
VANTREL_API const char* Vantrel_EffectName(int32_t id);

/* A new object with the effect's default settings, or null for an unknown id or when memory is short. */
VANTREL_API VantrelEffect* Vantrel_NewInstance(int32_t id);

/* Sets the object's settings from VANTREL_ARG_COUNT numbers. Most effects limit a value to its range.
 * Returns 0, or -1 for a null pointer or a value that the effect refuses. */
VANTREL_API int32_t Vantrel_SetEffectArgs(VantrelEffect* effect, const int32_t* args);

/* Writes the object's settings into a record of VANTREL_ARG_COUNT numbers; those it doesn't use stay as they are.
 * Returns 0, or -1 for a null pointer. */
VANTREL_API int32_t Vantrel_GetEffectArgs(VantrelEffect* effect, int32_t* args);

/* Rewrites the frame in place and returns 0, or returns -1 for a null object. A null frame or a side below 1 changes
 * nothing: most effects then log it and return -1, the others return 0. */
VANTREL_API int32_t Vantrel_Proc(VantrelEffect* effect, uint8_t* frame, int32_t width, int32_t height);

/* Frees the object; null is ignored. (The spelling is part of the interface.) */
VANTREL_API void Vantrel_Destory(VantrelEffect* effect);

#ifdef __cplusplus
}
#endif

#endif
