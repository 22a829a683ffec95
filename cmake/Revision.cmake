# Run with each build: names the commit that the program is made of, for src/program/revision.h.
# The file stays untouched, and the program needs no new link, as long as that is the same.
cmake_minimum_required(VERSION 3.25)
set(ENV{GIT_CEILING_DIRECTORIES} ${SOURCE_DIR}/..) # a repository around unpacked sources isn't theirs
execute_process(COMMAND git --no-optional-locks describe --always --dirty --abbrev=12 --match=
                WORKING_DIRECTORY ${SOURCE_DIR} OUTPUT_VARIABLE revision ERROR_QUIET
                OUTPUT_STRIP_TRAILING_WHITESPACE)
if(NOT revision)
    set(revision "unknown commit")
endif()
file(CONFIGURE OUTPUT ${OUTPUT} CONTENT
"#include \"program/revision.h\"

const char BuildRevision[] = \"${revision}\";
")
