#pragma once

// Makes the heap use huge pages, and keep freed memory. The game touches some 200 MB while it starts, and
// page faults of 4 KB would take a third of that time. The first pages are allocated in the background. Call
// it once, before all else.
void PreferLargePages();
