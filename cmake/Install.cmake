# cmake --install: programs, components and the files they ship with stand side by side in lib/halcyon, as
# they do in a build. Nothing is ever written there.
set(place lib/halcyon)
set(built ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
set(binaries HFW Kelt Gantry Tallix newfolder Conduit Ratchet Rubric Transmute domain forms platform reportengine)
set_target_properties(${binaries} PROPERTIES INSTALL_RPATH "$ORIGIN")
install(TARGETS ${binaries} RUNTIME DESTINATION ${place} LIBRARY DESTINATION ${place})

# The Reporter lists every layout that stands there, so an older version's have to go first.
install(CODE "
  file(GLOB former \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${place}/*.vs[ri]\")
  if(former)
    file(REMOVE \${former})
  endif()")
file(GLOB layouts CONFIGURE_DEPENDS data/reports/*.vsr data/reports/*.vsi)
set(files hfwtmplt.dat errtmplt.dat archTmpl.dat ppstmplt.dat RptQueries.mdb Filemove.avi "HALCYON FOR WINDOWS.HLP")
list(TRANSFORM files PREPEND ${built}/)
install(FILES ${files} ${layouts} DESTINATION ${place})
install(FILES data/icons/halcyon.svg DESTINATION share/icons/hicolor/scalable/apps)

# The command that starts a program on a data folder, and its desktop entry. The prefix is known only when
# it is installed, perhaps by somebody who may not write into the build.
function(halcyon_launcher command program name comment)
  set(staged ${CMAKE_BINARY_DIR}/install/${command})
  set(prefix [[@CMAKE_INSTALL_PREFIX@]])
  configure_file(cmake/launcher.sh.in ${staged} @ONLY)
  configure_file(cmake/launcher.desktop.in ${staged}.desktop.in @ONLY)
  install(PROGRAMS ${staged} DESTINATION bin)
  install(CODE "
    cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_PREFIX NORMALIZE)
    set(entry \${CMAKE_INSTALL_PREFIX}/share/applications/${command}.desktop)
    configure_file([[${staged}.desktop.in]] \"\$ENV{DESTDIR}\${entry}\" @ONLY)
    list(APPEND CMAKE_INSTALL_MANIFEST_FILES \${entry})")
endfunction()

halcyon_launcher(halcyon HFW "Halcyon" "Keep the fleet's sites, accounts, cards and fuel")
halcyon_launcher(halcyon-scheduler Kelt "Halcyon Scheduler" "Poll, export and print while nobody watches")

# After the last file cmake writes a list of them into the build.
install(CODE "
  execute_process(COMMAND test -w [[${CMAKE_BINARY_DIR}]] RESULT_VARIABLE isProtected)
  if(isProtected)
    return()
  endif()")
