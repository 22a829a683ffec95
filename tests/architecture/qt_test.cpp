// What newer releases of Qt refuse, found with the oldest one that the program is built with.

#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <regex>
#include <set>
#include <string>

namespace fs = std::filesystem;

static void ForEachLine(const char* folder, const std::function<void(const std::string&)>& read) {
    for (const auto& entry : fs::recursive_directory_iterator(fs::path(SOURCE_DIR) / folder)) {
        std::ifstream file(entry.path());
        for (std::string line; entry.is_regular_file() && std::getline(file, line);)
            read(line);
    }
}

/// Without the macro, an older Qt finds any object of the nearest base class that has it.
TEST(Architecture, ClassesThatFindChildIsAskedForHaveQObject) {
    std::set<std::string> without;
    std::string name;
    ForEachLine("src", [&](const std::string& line) {
        std::smatch match;
        if (line.find("Q_OBJECT") != std::string::npos)
            without.erase(name);
        else if ((line.starts_with("class ") || line.starts_with("struct ")) &&
                 std::regex_search(line, match, std::regex("^\\w+ (\\w+)[^;]*$")))
            without.insert(name = match[1]);
    });
    EXPECT_GT(without.size(), 100u);
    int searches = 0;
    for (const char* folder : {"src", "devtools", "tests", "bench"})
        ForEachLine(folder, [&](const std::string& line) {
            const size_t search = line.find("findChild");
            std::smatch match;
            if (search == std::string::npos ||
                !std::regex_search(line, match, std::regex("findChild(?:ren)?<(?:const )?(\\w+)")))
                return;
            ++searches;
            EXPECT_FALSE(without.contains(match[1])) << line;
        });
    EXPECT_GT(searches, 100);
}
