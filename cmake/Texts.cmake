# Makes "foundation/text.h", the enum of the texts' names, from the table of texts. A name whose
# English wording is empty is left out, so that using it does not compile.
function(pelvista_text_names target)
    set(table ${CMAKE_SOURCE_DIR}/resources/texts/texts.tsv)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
    file(READ ${table} content)
    string(REGEX REPLACE "\n([1-9][0-9]*)\t([A-Za-z0-9]+)\t[^\t\n]" "\n    \\2 = \\1," content "${content}")
    string(REGEX MATCHALL "\n    [A-Za-z0-9]+ = [0-9]+," names "${content}")
    list(JOIN names "" names)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/foundation/text.h CONTENT
"// Made by the build of resources/texts/texts.tsv.
#pragma once

#pragma GCC system_header // or a scoped name is said to shadow one of a 'using enum'

enum class Text {
    NoText = 0,@names@
};
" @ONLY)
    target_include_directories(${target} PUBLIC ${CMAKE_BINARY_DIR}/generated)
endfunction()
