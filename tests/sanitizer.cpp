// The sanitizer asks for this. It holds freed memory back only for a while: fresh pages cost a fifth of a
// test's time.
extern "C" const char* __asan_default_options();
extern "C" const char* __asan_default_options() { return "quarantine_size_mb=32"; }
