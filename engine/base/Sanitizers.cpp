#ifdef __SANITIZE_ADDRESS__
/// The leak checker follows the thread-local memory of libraries by a guess that crashes it, now and then, in programs
/// that have loaded a graphics driver. Without the guess it finds the same leaks.
/// It is asked before the sanitizers can check it.
extern "C" [[gnu::no_sanitize("address,undefined")]] const char* __asan_default_options() {
    return "intercept_tls_get_addr=0";
}
/// What the driver that draws on the processor still holds at the end is not ours to free.
extern "C" const char* __lsan_default_suppressions() { return "leak:swrast_dri.so"; }
#endif
