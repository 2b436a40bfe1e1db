// What the sanitisers must know of PoCL, the OpenCL driver. Each calls its function when a program starts.

// PoCL leaks memory when it compiles a kernel.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libpocl\nleak:libLLVM\n";
}

// clang 14's thread sanitiser asks how large the thread-local variables of PoCL's libraries are. When they lie
// 16 bytes after the start of a page, it takes other memory for the answer, and may then want terabytes.
extern "C" const char* __tsan_default_options()
{
    return "intercept_tls_get_addr=0";
}
