// Makes the detector's entry points with the suffix C, which start no threads.
#define NMB_MSER(name) name##C
constexpr bool onThreads = false;
#include "features/mserForms.def"
