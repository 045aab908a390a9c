#pragma once

// Marks what the shared object shows to the host; everything else stays inside.
#define QIM_EXPORTED __attribute__((visibility("default")))
