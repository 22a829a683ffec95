#include "app/file_types.h"
#include "devtools/fuzz/file_kinds.h"
#include "devtools/fuzz/file_parts.h"
#include "files/small_files_fixture.h"
#include "foundation/file_reader.h"

namespace {

class FuzzedFiles : public SmallFiles, public testing::WithParamInterface<const char*> {};

/// Or the fuzzer would knock at a closed door for hours, and report that all is well.
TEST_P(FuzzedFiles, OpenAlsoWhenTakenApartAndPutTogether) {
    WriteSmallFiles(m_folder.path(), GetParam());
    const QFileInfoList files =
        QDir(m_folder.path()).entryInfoList({QStringLiteral("*.") + GetParam()});
    ASSERT_FALSE(files.isEmpty()) << "devtools/fuzz/small_files.cpp writes none";
    for (const QFileInfo& each : files) {
        const FuzzedKind& kind = *FuzzedKindOf(each.filePath());
        const FilePart parts = FilePart::Of(kind.Unseal(FileReader::LoadBytes(each.filePath())));
        QFile file(each.filePath());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(kind.Seal(parts.Joined()));
        file.close();
        EXPECT_EQ(TryFile(each.filePath(), Inspector::OnlyLooks), ResultCode::Ok)
            << qPrintable(each.fileName());
    }
}

INSTANTIATE_TEST_SUITE_P(EveryKind, FuzzedFiles, testing::ValuesIn([] {
                             std::vector<const char*> names;
                             for (const FuzzedKind& kind : FuzzedKinds())
                                 names.push_back(kind.Name);
                             return names;
                         }()),
                         [](const auto& name) { return std::string(name.param); });

TEST(Fuzzer, KnowsEveryKindThatTheBrowserOpens) {
    for (const FileType& type : FileTypes())
        EXPECT_TRUE(!Screens().contains(type.Screen) ||
                    FuzzedKindOf(QString("x.") + type.Extension))
            << type.Extension << ": devtools/fuzz/file_kinds.cpp and small_files.cpp lack it";
}

} // namespace
