#!/usr/bin/env bash
# Checks of symbol lists: symbols.sh exports|constructors|weak files...
set -euo pipefail
check=$1
shift

# Fails, showing them, if any symbols of the files match the pattern.
expect_none() {
  local pattern=$1 symbols
  shift
  symbols=$(nm --demangle --print-file-name "$@")
  ! grep -E "$pattern" <<<"$symbols"
}

case $check in
  exports)
    diff <(nm --dynamic --defined-only --format=just-symbols "$@" | sort) \
      <(printf 'Vantrel_%s\n' AllEffectCount EffectID EffectType EffectName NewInstance SetEffectArgs GetEffectArgs \
        Proc Destory | sort)
    ;;
  # The sanitizers' own constructors carry a priority: _GLOBAL__sub_I_00099_...
  constructors) expect_none '_GLOBAL__sub_I_[^0]' "$@" ;;
  # Of a weak symbol the linker keeps one copy for all builds, perhaps the AVX one.
  weak) expect_none ' [WVu] ' --defined-only "$@" ;;
  *) exit 2 ;;
esac
