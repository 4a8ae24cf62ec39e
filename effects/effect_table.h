// The table of effects that the host chooses from.
#pragma once

#include <array>
#include <optional>

#include "effects/effect.h"
#include "vantrel.h"

namespace vantrel {

using EffectArgs = std::array<int32_t, VANTREL_ARG_COUNT>;

struct EffectTableRow {
  const char* name;
  int32_t id;
  int32_t type;  // only reported
  Effect_Base* (*factory)();
  std::optional<EffectArgs> preset = {};  // applied to every new object
};

extern const std::array<EffectTableRow, 48> gEffectTable;

}  // namespace vantrel
