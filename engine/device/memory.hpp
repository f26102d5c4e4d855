#pragma once

// Has the heap grow in large pages, and keep what is given back for the next who asks. A start touches some
// 200 MB for the first time, and in pages of 4 KB that is a third of its time. The first pages are fetched in
// the background. To be called once, before all else.
void PreferLargePages();
