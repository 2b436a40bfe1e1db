// What the sanitisers must know of PoCL, the OpenCL driver. Each calls its function when a program starts.

// PoCL leaks memory when it compiles a kernel.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libpocl\nleak:libLLVM\n";
}

// clang 14's thread sanitiser misreads the size of thread-local variables when a library is loaded later, as
// PoCL is, and they happen to lie 16 bytes after the start of a page. It may then ask for terabytes.
extern "C" const char* __tsan_default_options()
{
    return "intercept_tls_get_addr=0";
}
