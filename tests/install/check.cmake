# Installs the build into an empty folder and builds the user's project against it.
set(prefix ${BUILD}/install-check)
file(REMOVE_RECURSE ${prefix})
set(ENV{PKG_CONFIG_PATH} ${prefix}/${LIBDIR}/pkgconfig)
set(ENV{LD_LIBRARY_PATH} ${prefix}/${LIBDIR})
foreach(step "--install;${BUILD};--prefix;${prefix}"
             "-G;Ninja;-S;${CMAKE_CURRENT_LIST_DIR};-B;${prefix}/user;-DCMAKE_PREFIX_PATH=${prefix};-DCMAKE_TOOLCHAIN_FILE=${TOOLCHAIN}" "--build;${prefix}/user")
  execute_process(COMMAND ${CMAKE_COMMAND} ${step} COMMAND_ERROR_IS_FATAL ANY)
endforeach()
