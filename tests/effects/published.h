// What hosts know of the 48 effects, in the order in which they enumerate them.
#pragma once

#include <cstdint>

namespace vantrel {

// Pairs each effect's id and type with the name that hosts see and the name that it logs under, as
// constant data in a single array. Tests can walk the array from first to last and hold an
// enumeration against it, or look up one row by its id.
struct PublishedEffect {
  int32_t id, type;
  const char* name;
  const char* logName = nullptr;  // none if it passes over a bad frame in silence
};

// The order of the rows is part of the data: ids aren't sorted, as 1005 comes before 1004 and 1015
// before 1014, so sorting the table would change it. Rows with three values leave logName null,
// which must be checked before it's used as a string. A log name needn't be unique: 1014 to 1016
// share "Mirror".
constexpr PublishedEffect kPublishedEffects[] = {
    {1001, 6, "Box", "Box"},
    {1002, 6, "Canny", "Canny"},
    {1003, 6, "Min Filter", "MinFilter"},
    {1006, 6, "Dilate", "Dilate"},
    {1007, 6, "Erode", "Erode"},
    {1008, 6, "Edge Detect", "EdgeDetect"},
    {1010, 6, "Film Mono", "FilmMono"},
    {1011, 6, "Guess", "Guess"},
    {1012, 6, "Linear", "Linear"},
    {1034, 6, "Emboss", "Emboss"},
    {1035, 6, "Old Film", "OldFilm"},
    {1036, 6, "Gray", "Gray"},
    {1005, 0, "Color Average", "ColorAverage"},
    {1004, 0, "Color Emphase", "ColorEmphase"},
    {1013, 0, "Brightness", "Brightness"},
    {1009, 0, "Gamma", "Gamma"},
    {1015, 0, "Mirror Vertical", "Mirror"},
    {1014, 0, "Mirror Horizontal", "Mirror"},
    {1016, 0, "Mirror Both", "Mirror"},
    {1017, 0, "Rotate 60", "Rotate"},
    {1018, 0, "Rotate 90", "Rotate"},
    {1019, 0, "Rotate 180", "Rotate"},
    {1020, 0, "Rotate 270", "Rotate"},
    {1031, 0, "Contrast", "Contrast"},
    {1033, 0, "Saturation", "Saturation"},
    {1040, 0, "BrightnessAndContrastAndSaturation", "BrightnessAndContrastAndSaturation"},
    {1050, 6, "Explode"},
    {1051, 6, "Faceted"},
    {1052, 6, "Eye"},
    {1053, 6, "Whirl"},
    {1054, 6, "Shear"},
    {1055, 6, "Rand"},
    {1056, 6, "Max Filter"},
    {1057, 6, "Median"},
    {1058, 6, "Wiener"},
    {1059, 6, "Film Color"},
    {1060, 6, "Red"},
    {1061, 6, "Green"},
    {1062, 6, "Blue"},
    {1063, 6, "Yellow"},
    {1064, 6, "Pink"},
    {1065, 6, "Purple"},
    {1066, 6, "Old Picture"},
    {1067, 0, "De-noise"},
    {1070, 4, "Cube"},
    {1071, 6, "Red/Blue", "StereoscopicVideo"},
    {1072, 6, "Red/Green", "StereoscopicVideo"},
    {1073, 6, "Yellow/Blue", "StereoscopicVideo"},
};

}  // namespace vantrel
