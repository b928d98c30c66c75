// What module_test.cpp loads.
#include "platform/base/module.h"

FILE_VERSION("1.0.20.3");

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED int Double(int number) { return number * 2; }
static int Triple(int number) { return number * 3; }

// Double can be found by name and by ordinal 2; Triple is static, so only the entry for 7 leads to
// it.
EXPORTED const ModuleOrdinal module_ordinals[] = {
    {2, reinterpret_cast<FARPROC>(&Double)},
    {7, reinterpret_cast<FARPROC>(&Triple)},
    {0, nullptr},
};
