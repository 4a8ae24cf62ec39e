/* A host that loads and unloads the library again and again: reloading_host library documents-folder
 * The process must still have one log, with all of its messages. */
#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "vantrel.h"

#define FIND(library, name) ((__typeof__(&name))dlsym(library, #name))

static void logOneMessage(const char* libraryPath) {
  void* library = dlopen(libraryPath, RTLD_NOW);
  if (!library) exit(1);
  VantrelEffect* gray = FIND(library, Vantrel_NewInstance)(1036);
  FIND(library, Vantrel_Proc)(gray, NULL, 1, 1);
  FIND(library, Vantrel_Destory)(gray);
  dlclose(library);
}

int main(int argc, char** argv) {
  if (argc != 3 || setenv("XDG_DOCUMENTS_DIR", argv[2], 1) != 0 || chdir(argv[2]) != 0) return 1;
  logOneMessage(argv[1]);
  logOneMessage(argv[1]);

  char text[1024] = {0};
  FILE* file = fopen("Log Files/Vantrel.log", "r");
  if (!file || fread(text, 1, sizeof text - 1, file) == 0) return 1;
  fclose(file);
  return strstr(text, " *** Gray Effect Src == NULL  *** Gray Effect Src == NULL ") ? 0 : 1;
}
