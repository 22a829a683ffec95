#include "foundation/exceptions.h"
#include "foundation/result_info.h"

#include <cerrno>
#include <gtest/gtest.h>

// Without a language file the built-in texts show.
TEST(ResultText, SaysWhatHappened) {
    const struct {
        ResultCode code;
        bool withCode;
        int detail;
        const char* text;
    } cases[] = {
        {ResultCode::Damaged, true, 0, "Stored Data is Partially Damaged. (0x00000002)"},
        {ResultCode::ArchiveResult, true, int(ArchiveResult::OtherClass),
         "File not supported (0x0000000c) (0x00000010)"},
        {ResultCode::CompressionFailed, false, 9, "Compression error - User cancelled"},
        {ResultCode::SystemError, false, ENOSPC, "No space left on device (0x0000001c)"},
        {ResultCode(25), false, 0, "Unknown error."},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetResultText(c.code, c.withCode, c.detail), c.text);
}

TEST(ResultText, RemembersWhyTheLastOperationFailed) {
    const ResultCode code = GuardFileOperation(
        []() -> ResultCode { throw ResultException(ResultCode::SystemError, EACCES); });
    EXPECT_EQ(GetResultText(code), "Permission denied (0x0000000d)");
}
