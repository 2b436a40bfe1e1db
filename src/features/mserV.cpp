// Sets up mserForms.def for names ending in V, with onThreads true.
#define NMB_MSER(name) name##V
constexpr bool onThreads = true;
#include "features/mserForms.def"
