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

static std::string Read(const char* name) {
    std::ifstream file(fs::path(SOURCE_DIR) / name);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

TEST(Architecture, RunBuildsTheProgramsThatTheManualNames) {
    const std::string manual = Read("docs/manual.md"), run = Read("run");
    const std::regex program("build/release/bin/([a-z-]+)");
    for (std::sregex_iterator it(manual.begin(), manual.end(), program), end; it != end; ++it)
        EXPECT_TRUE(std::regex_search(run, std::regex("--target.* " + it->str(1) + "\\s")))
            << it->str(1);
}

/// Whoever reads "**View > Defects...**" looks for buttons with these words.
TEST(Architecture, TheManualNamesButtonsAsTheyAre) {
    const std::string texts = Read("resources/texts/texts.tsv");
    std::set<std::string> english;
    const std::regex text("\n\\d+\t\\w+\t([^\t]+?)(\\.\\.\\.)?\t");
    for (std::sregex_iterator it(texts.begin(), texts.end(), text), end; it != end; ++it)
        english.insert(it->str(1));

    const std::string manual = std::regex_replace(Read("docs/manual.md"), std::regex("\\s+"), " ");
    const std::regex path("\\*\\*([^*]+ > [^*]+)\\*\\*"), name("([^>]+?)(\\.\\.\\.)?( > |$)");
    int paths = 0;
    for (std::sregex_iterator it(manual.begin(), manual.end(), path), end; it != end;
         ++it, ++paths) {
        const std::string names = it->str(1);
        for (std::sregex_iterator part(names.begin(), names.end(), name); part != end; ++part)
            EXPECT_TRUE(english.contains(part->str(1))) << part->str(1) << " in " << names;
    }
    EXPECT_GT(paths, 10);
}

/// Scaled down by a viewer, a wider picture has no legible letters.
TEST(Architecture, DocumentsShowPicturesThatAreThereAndSmall) {
    std::set<std::string> shown, there;
    const std::regex picture("[\\w/-]+\\.png");
    for (const fs::path document : {"README.md", "docs/manual.md"}) {
        const std::string text = Read(document.c_str());
        for (std::sregex_iterator it(text.begin(), text.end(), picture), end; it != end; ++it)
            shown.insert(document.parent_path() / it->str());
    }
    for (const auto& file : fs::directory_iterator(fs::path(SOURCE_DIR) / "docs"))
        if (file.path().extension() == ".png")
            there.insert("docs" / file.path().filename());
    EXPECT_EQ(shown, there);

    for (const std::string& name : there) {
        const std::string png = Read(name.c_str());
        EXPECT_LE(png.size(), 60'000u) << name;
        ASSERT_GE(png.size(), 20u) << name;
        const int width = uint8_t(png[18]) << 8 | uint8_t(png[19]); // the header's low bytes
        EXPECT_LE(width, 800) << name;
    }
}
