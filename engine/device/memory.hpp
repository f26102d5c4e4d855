#pragma once

// Makes the heap use huge pages, and keep freed memory. A start first touches some 200 MB, and page faults of
// 4 KB would take a third of its time. The first pages are allocated in the background. Call it once, before
// all else.
void PreferLargePages();
