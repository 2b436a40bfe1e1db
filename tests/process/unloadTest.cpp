// The engine's threads go on running when a program calls dlclose on the library, so its code must stay
// loaded.
#include <cstdio>
#include <dlfcn.h>

int main()
{
    void* const library = dlopen(NIMBRO, RTLD_NOW);
    if (library && dlclose(library) == 0 && dlopen(NIMBRO, RTLD_NOW | RTLD_NOLOAD))
        return 0;
    const char* const error = dlerror();
    std::printf("%s\n", error ? error : "the library was unloaded");
    return 1;
}
