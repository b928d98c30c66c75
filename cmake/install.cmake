# What "make install" puts below its prefix:
#
#   lib/larkmoor/bin     the programs, with their plug-ins and shipped files beside them
#   lib/larkmoor/lib     the shared libraries
#   bin                  a link to each program
#   share/applications   the desktop entries, with their icons in share/icons
#
# Nothing goes into share/larkmoor: below ~/.local, that is where the user's mail lies.

set(home lib/larkmoor)
set(programs larkmoor duvariv quorview tstool quorwgl quorwigl dialkit dialsmith games_service sample_game)
set(larkmoor_icon uikit/draw/pictures/lark.svg)
set(duvariv_icon duvariv/shell/frame/pictures/duvariv.svg)
set(tstool_icon games/app/pictures/tstool.svg)

# Only a path with a blank or the like needs them, and "xdg-open" can't read them.
install(CODE [[
  if(CMAKE_INSTALL_PREFIX MATCHES "[^A-Za-z0-9/._+-]")
    set(quote "\"")
  endif()]])

add_custom_target(shipped)
foreach(program ${programs})
  if(NOT TARGET ${program})
    continue()
  endif()
  add_dependencies(shipped ${program})
  set_property(TARGET ${program} PROPERTY INSTALL_RPATH $ORIGIN/../lib)
  install(TARGETS ${program} DESTINATION ${home}/bin)
  set(link ${CMAKE_BINARY_DIR}/links/${program})
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/links)
  file(CREATE_LINK ../${home}/bin/${program} ${link} SYMBOLIC)
  install(FILES ${link} DESTINATION bin)
  if(${program}_icon)
    # The entry names the program by its whole path, since the prefix may not be on the desktop's PATH.
    set(entry ${CMAKE_BINARY_DIR}/links/${program}.desktop)
    install(CODE "configure_file(\"${CMAKE_SOURCE_DIR}/cmake/desktop/${program}.desktop\" \"${entry}\" @ONLY)")
    install(FILES ${entry} DESTINATION share/applications)
    install(FILES ${${program}_icon} DESTINATION share/icons/hicolor/scalable/apps RENAME ${program}.svg)
  endif()
endforeach()

# The libraries start it; it is no command for users.
add_dependencies(shipped linekeeper)
set_property(TARGET linekeeper PROPERTY INSTALL_RPATH $ORIGIN/../lib)
install(TARGETS linekeeper DESTINATION ${home}/bin)

get_property(libraries GLOBAL PROPERTY SHARED_LIBRARIES)
get_property(plugins GLOBAL PROPERTY PLUGINS)
get_property(bundles GLOBAL PROPERTY BUNDLES)
list(REMOVE_ITEM plugins TestModule)
add_dependencies(shipped ${libraries} ${plugins} ${bundles})
set_property(TARGET ${libraries} PROPERTY INSTALL_RPATH $ORIGIN)
set_property(TARGET ${plugins} PROPERTY INSTALL_RPATH $ORIGIN/../../lib)
install(TARGETS ${libraries} DESTINATION ${home}/lib)
install(TARGETS ${plugins} DESTINATION ${home}/bin/plugins)
list(TRANSFORM bundles PREPEND ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/)
install(FILES ${bundles} DESTINATION ${home}/bin)
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/tessaril DESTINATION ${home}/bin)

install(FILES ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/dialers.reg DESTINATION ${home}/bin)

# The user copies KXDial's folder elsewhere, so the program gets the whole path of the libraries.
add_dependencies(shipped kxdial)
install(DIRECTORY $<TARGET_FILE_DIR:kxdial> DESTINATION ${home}/bin USE_SOURCE_PERMISSIONS)
install(CODE "get_filename_component(home \"\${CMAKE_INSTALL_PREFIX}/${home}\" ABSOLUTE)
              file(RPATH_SET FILE \"\$ENV{DESTDIR}\${home}/bin/kxdial-setup/kxdial\" NEW_RPATH \"\${home}/lib\")")
