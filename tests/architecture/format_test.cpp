// Keeps the sources in the format of .clang-format: "clang-format -i <files>" mends what is found.

#include <cstdio>
#include <gtest/gtest.h>
#include <memory>
#include <string>

static std::string OutputOf(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::string output;
    for (int next = 0; pipe && (next = std::fgetc(pipe.get())) != EOF;)
        output += char(next);
    return output;
}

TEST(Architecture, SourcesAreInTheHouseFormat) {
    const std::string version = OutputOf("clang-format --version 2>&1");
    if (version.find("version 14.") == std::string::npos)
        GTEST_SKIP() << "Other versions format otherwise; this is " << version;
    const std::string faults =
        OutputOf("cd '" SOURCE_DIR "' && find src simulator devtools tests bench -name '*.h' -o "
                 "-name '*.cpp' | xargs -P 4 -n 50 clang-format --dry-run 2>&1 | grep warning:");
    EXPECT_EQ(faults, "");
}
