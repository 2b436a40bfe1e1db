// Replaces calls of the platform layer for the length of a test.
#pragma once

#include "frame/platform.h"

#include <string>
#include <vector>

struct TestPlatform {
    TestPlatform()
    {
        log().clear();
        nmb::platform.logWrite = [](int priority, const char* tag, const char* text) {
            log().push_back(std::string(priority >= 6 ? "E " : "D ") + tag + ": " + text);
            return 0;
        };
    }
    ~TestPlatform() { nmb::platform = saved; }

    // The lines that were logged, as "E tag: text".
    static std::vector<std::string>& log()
    {
        static std::vector<std::string> lines;
        return lines;
    }

    const nmb::Platform saved = nmb::platform;
};
