// Keeps the rooms' directions of use: a room includes only what src/CMakeLists.txt lets it use.

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>
#include <set>
#include <string>

namespace fs = std::filesystem;

/// "views/scan:tools camera ..." per line, written by the build.
static std::map<std::string, std::set<std::string>> Rooms() {
    std::map<std::string, std::set<std::string>> rooms;
    std::ifstream file(BINARY_DIR "/rooms.txt");
    std::string room; // the list that the build writes is separated by line feeds throughout
    for (std::string line; std::getline(file, line);) {
        if (const auto colon = line.find(':'); colon != std::string::npos) {
            room = line.substr(0, colon);
            line = line.substr(colon + 1);
            rooms[room].insert(room);
        }
        if (line.starts_with("views_"))
            line[5] = '/';
        if (!line.empty())
            rooms[room].insert(line);
    }
    return rooms;
}

TEST(Architecture, RoomsIncludeOnlyWhatTheyMayUse) {
    const auto rooms = Rooms();
    ASSERT_GT(rooms.size(), 10u);
    const std::regex include("^\\s*#include \"((?:views/)?[a-z]+)/[^\"]+\"");
    for (const auto& [room, uses] : rooms) {
        const fs::path folder = fs::path(SOURCE_DIR) / "src" / room;
        if (!fs::exists(folder))
            continue;
        for (const auto& entry : fs::recursive_directory_iterator(folder)) {
            if (entry.is_directory())
                continue;
            std::ifstream file(entry.path());
            for (std::string line; std::getline(file, line);) {
                std::smatch match;
                if (std::regex_search(line, match, include)) {
                    EXPECT_TRUE(uses.contains(match[1]))
                        << entry.path() << " includes from " << match[1];
                }
            }
        }
    }
}

/// A loop beside those of RunModal would keep a window's code running when the window is gone.
TEST(Architecture, OnlyRunModalWaitsForTheOperator) {
    const std::regex loop("(\\.|->)exec\\(|QEventLoop|processEvents|QMessageBox");
    for (const auto& entry : fs::recursive_directory_iterator(fs::path(SOURCE_DIR) / "src")) {
        if (entry.is_directory() || entry.path().filename() == "modal.cpp")
            continue;
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);)
            EXPECT_FALSE(std::regex_search(line, loop)) << entry.path() << ": " << line;
    }
}

TEST(Architecture, RunBuildsTheProgramsThatTheManualNames) {
    const auto read = [](const char* name) {
        std::ifstream file(fs::path(SOURCE_DIR) / name);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    const std::string manual = read("docs/manual.md"), run = read("run");
    const std::regex program("build/release/bin/([a-z-]+)");
    for (std::sregex_iterator it(manual.begin(), manual.end(), program), end; it != end; ++it)
        EXPECT_TRUE(std::regex_search(run, std::regex("--target.* " + it->str(1) + "\\s")))
            << it->str(1);
}
