// The 48 effects, in the order in which the host sees them. Rows that share a class differ by their preset.
#include "effects/effect_table.h"

#include "effects/box.h"
#include "effects/brightness.h"
#include "effects/brightness_contrast_saturation.h"
#include "effects/canny.h"
#include "effects/color_mask.h"
#include "effects/color_matrix.h"
#include "effects/contrast.h"
#include "effects/cube.h"
#include "effects/edge_detect.h"
#include "effects/emboss.h"
#include "effects/film_color.h"
#include "effects/film_mono.h"
#include "effects/gamma.h"
#include "effects/gray.h"
#include "effects/guess.h"
#include "effects/linear.h"
#include "effects/lowpass.h"
#include "effects/median.h"
#include "effects/mirror.h"
#include "effects/morphology.h"
#include "effects/old_film.h"
#include "effects/rand.h"
#include "effects/remap.h"
#include "effects/rotate.h"
#include "effects/saturation.h"
#include "effects/shear.h"
#include "effects/stereoscopic.h"
#include "effects/wiener.h"

namespace vantrel {

constinit const std::array<EffectTableRow, 48> gEffectTable = {{
    {"Box", 1001, 6, Box::Create},
    {"Canny", 1002, 6, Canny::Create},
    {"Min Filter", 1003, 6, MinFilter::Create},
    {"Dilate", 1006, 6, Dilate::Create},
    {"Erode", 1007, 6, Erode::Create},
    {"Edge Detect", 1008, 6, EdgeDetect::Create},
    {"Film Mono", 1010, 6, FilmMono::Create},
    {"Guess", 1011, 6, Guess::Create},
    {"Linear", 1012, 6, Linear::Create},
    {"Emboss", 1034, 6, Emboss::Create},
    {"Old Film", 1035, 6, OldFilm::Create},
    {"Gray", 1036, 6, Gray::Create},
    {"Color Average", 1005, 0, ColorAverage::Create},
    {"Color Emphase", 1004, 0, ColorEmphase::Create},
    {"Brightness", 1013, 0, Brightness::Create},
    {"Gamma", 1009, 0, Gamma::Create},
    {"Mirror Vertical", 1015, 0, Mirror::Create},
    {"Mirror Horizontal", 1014, 0, Mirror::Create, EffectArgs{1}},
    {"Mirror Both", 1016, 0, Mirror::Create, EffectArgs{2}},
    {"Rotate 60", 1017, 0, Rotate::Create},
    {"Rotate 90", 1018, 0, Rotate::Create, EffectArgs{90}},
    {"Rotate 180", 1019, 0, Rotate::Create, EffectArgs{180}},
    {"Rotate 270", 1020, 0, Rotate::Create, EffectArgs{270}},
    {"Contrast", 1031, 0, Contrast::Create},
    {"Saturation", 1033, 0, Saturation::Create},
    {"BrightnessAndContrastAndSaturation", 1040, 0, BrightnessAndContrastAndSaturation::Create},
    {"Explode", 1050, 6, CRemap::Create, EffectArgs{0, 6}},
    {"Faceted", 1051, 6, CRemap::Create, EffectArgs{1, 3, 16}},
    {"Eye", 1052, 6, CRemap::Create, EffectArgs{2, 70}},
    {"Whirl", 1053, 6, CRemap::Create, EffectArgs{3, 50, 0}},
    {"Shear", 1054, 6, CShear::Create, EffectArgs{-10, -10}},
    {"Rand", 1055, 6, CRand::Create, EffectArgs{0, 0, 8}},
    {"Max Filter", 1056, 6, CMaxFilter::Create, EffectArgs{3}},
    {"Median", 1057, 6, CMedian::Create, EffectArgs{7}},
    {"Wiener", 1058, 6, CWiener::Create, EffectArgs{3, 5, 5, 5}},
    {"Film Color", 1059, 6, CFilmColor::Create},
    {"Red", 1060, 6, CColorMask::Create, EffectArgs{1060}},
    {"Green", 1061, 6, CColorMask::Create, EffectArgs{1061}},
    {"Blue", 1062, 6, CColorMask::Create, EffectArgs{1062}},
    {"Yellow", 1063, 6, CColorMask::Create, EffectArgs{1063}},
    {"Pink", 1064, 6, CColorMask::Create, EffectArgs{1064}},
    {"Purple", 1065, 6, CColorMask::Create, EffectArgs{1065}},
    {"Old Picture", 1066, 6, CColorMask::Create, EffectArgs{1066}},
    {"De-noise", 1067, 0, CLowpass::Create},
    {"Cube", 1070, 4, CCube::Create},
    {"Red/Blue", 1071, 6, StereoscopicVideo::Create},
    {"Red/Green", 1072, 6, StereoscopicVideo::Create},
    {"Yellow/Blue", 1073, 6, StereoscopicVideo::Create},
}};

}  // namespace vantrel
