# The program finds its files from where it lies (Paths::DeliveredFile), so the two folders are
# fixed below the prefix, and the whole can be moved.
install(TARGETS pelvista DESTINATION bin)
install(FILES ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Pelvista.klg ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/dgs.bin
        DESTINATION share/pelvista)
# The options are edited where they lie, so a later build or installation leaves them alone.
set(options ${CMAKE_SOURCE_DIR}/resources/kz8xx.ini)
if(NOT EXISTS ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/kz8xx.ini)
    file(COPY ${options} DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
endif()
install(CODE "
    set(folder \"\${CMAKE_INSTALL_PREFIX}/share/pelvista\")
    if(NOT EXISTS \"\$ENV{DESTDIR}\${folder}/kz8xx.ini\")
        file(INSTALL \"${options}\" DESTINATION \"\${folder}\")
    endif()")
install(FILES resources/pelvista.desktop DESTINATION share/applications)
install(FILES resources/icons/application.svg DESTINATION share/icons/hicolor/scalable/apps
        RENAME pelvista.svg)

# Only when asked for: the stand-in would replace the client of a real scanner.
install(TARGETS pelvista-simulator MotionAgent DESTINATION bin COMPONENT simulator EXCLUDE_FROM_ALL)
