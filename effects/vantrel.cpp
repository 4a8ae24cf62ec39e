// The nine exported functions. They keep no state: everything lives in the table and in the effect objects.
#include "vantrel.h"

#include <algorithm>

#include "effects/effect_table.h"

using vantrel::Effect_Base;
using vantrel::EffectTableRow;
using vantrel::gEffectTable;

namespace {

// Looks effects up by id in the table and passes calls on opaque handles to the objects behind
// them. A host creates an object by id, may set its arguments, runs frames through it and finally
// hands it to Vantrel_Destory. An unknown id or a null handle gives -1 or null, or does nothing.
const EffectTableRow* findRow(int32_t id) {
  const auto row = std::ranges::find(gEffectTable, id, &EffectTableRow::id);
  return row != gEffectTable.end() ? &*row : nullptr;
}

// The handle is the Effect_Base pointer itself, so it must be cast back to that type and not to a
// derived class.
Effect_Base* object(VantrelEffect* handle) { return reinterpret_cast<Effect_Base*>(handle); }

}  // namespace

int32_t Vantrel_AllEffectCount() { return gEffectTable.size(); }

// As unsigned, a negative index becomes huge (-1 is 4294967295), so one comparison rejects both
// ends.
int32_t Vantrel_EffectID(int32_t index) { return uint32_t(index) < gEffectTable.size() ? gEffectTable[index].id : -1; }

int32_t Vantrel_EffectType(int32_t id) {
  const EffectTableRow* row = findRow(id);
  return row ? row->type : -1;
}

const char* Vantrel_EffectName(int32_t id) {
  const EffectTableRow* row = findRow(id);
  return row ? row->name : nullptr;
}

VantrelEffect* Vantrel_NewInstance(int32_t id) {
  const EffectTableRow* row = findRow(id);
  Effect_Base* effect = row ? row->factory() : nullptr;
  // The preset takes the same path as a host's arguments. Its result is dropped: an effect that
  // refuses it is still returned.
  if (effect && row->preset) effect->SetEffectArgs(row->preset->data());
  return reinterpret_cast<VantrelEffect*>(effect);
}

int32_t Vantrel_SetEffectArgs(VantrelEffect* effect, const int32_t* args) {
  // The array's length is unknown here. It must hold as many values as the effect reads; the
  // stereoscopic ones read args[5].
  return effect && args ? object(effect)->SetEffectArgs(args) : -1;
}

int32_t Vantrel_GetEffectArgs(VantrelEffect* effect, int32_t* args) {
  return effect && args ? object(effect)->GetEffectArgs(args) : -1;
}

int32_t Vantrel_Proc(VantrelEffect* effect, uint8_t* frame, int32_t width, int32_t height) {
  return effect ? object(effect)->Proc(frame, width, height) : -1;
}

void Vantrel_Destory(VantrelEffect* effect) { delete object(effect); }
