# One test program for each folder below tests/, run in a virtual display of its own.
find_package(GTest QUIET)
if(NOT GTest_FOUND)
  return()  # who only plays has none; ./check installs it
endif()
precompiled(test_headers HEADERS ${STANDARD_HEADERS} <filesystem> <fstream> <gmock/gmock.h> <gtest/gtest.h>
  LIBRARIES dependencies GTest::gmock)
add_library(hands STATIC tests/hands.cpp)
target_link_libraries(hands game X11::X11 GTest::gtest)

set(THREADED_TESTS WholeWar.* TwoWorlds.* NetworkGame.* PlannerPlaying.* AIMatches.TheThreads*
    ManyContacts.*AWarOfThousands Combat.*StandStill Locks.* *Parallel*.* Log.* PathWorkers.* PublishedRaster.*
    GpuQueueTest.* Modifiers.AreRead* Effects.TheirThreads*)

# Under the thread sanitiser a report fails the test, also one of a program that the test started.
set(REPORTS "")
set(CHOICE "")
if(SANITIZE STREQUAL "thread")
  set(REPORTS "WARNING: ThreadSanitizer")
  # Games on their real threads, and what threads share. The other tests use one thread.
  list(JOIN THREADED_TESTS ":" CHOICE)
  set(CHOICE "--gtest_filter=${CHOICE}")
endif()

# Eight programs side by side have no use for eight threads that draw in each, nor for memory given back at every turn:
# a sixth less of all processor time.
set(THRIFT "LP_NUM_THREADS=2;MALLOC_TRIM_THRESHOLD_=1000000000;MALLOC_MMAP_THRESHOLD_=1000000000;MALLOC_TOP_PAD_=67108864")

# Where a library that is loaded later has its threads' own variables, the address sanitiser guesses. One time in 256 it
# takes their neighbour for a length, and the search for leaks crashes after all tests have passed.
set(ADDRESS_OPTIONS "detect_stack_use_after_return=0:intercept_tls_get_addr=0")

# The longest begin first, or the others wait for them in the end.
set(LONG_TESTS online hud menus session script render platform)

set(PIECES_OF_course 4)
set(PIECES_OF_hud 2)
set(PIECES_OF_online 2)
set(PIECES_OF_screens 4)
set(PIECES_OF_session 2)

file(GLOB TEST_FOLDERS CONFIGURE_DEPENDS tests/*)
add_custom_target(all_tests)
foreach(folder ${TEST_FOLDERS})
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(sources)
    get_filename_component(room ${folder} NAME)
    # Known matches and screens look for other faults than the sanitisers do, and take long under them.
    if(SANITIZE AND room MATCHES "^(course|screens)$")
      continue()
    endif()
    add_executable(test_${room} ${sources} ${CMAKE_SOURCE_DIR}/tests/listening.cpp)
    target_link_libraries(test_${room} game build_folders hands GTest::gmock GTest::gtest_main)
    target_precompile_headers(test_${room} REUSE_FROM test_headers)
    target_compile_options(test_${room} PRIVATE $<$<NOT:$<CONFIG:Debug>>:-O1>)  # a quarter less to compile
    add_dependencies(all_tests test_${room})
    add_dependencies(test_${room} globalwar)  # some tests play the game itself
    set(cost 0)
    if(room IN_LIST LONG_TESTS)
      set(cost 1000)
    endif()
    # The longest come in pieces that run side by side.
    set(pieces 1)
    if(DEFINED PIECES_OF_${room})
      set(pieces ${PIECES_OF_${room}})
    endif()
    foreach(piece RANGE 1 ${pieces})
      set(name ${room})
      if(pieces GREATER 1)
        set(name ${room}_${piece})
      endif()
      math(EXPR index "${piece} - 1")
      add_test(NAME ${name} COMMAND ${CMAKE_SOURCE_DIR}/tests/with_display.sh $<TARGET_FILE:test_${room}> ${CHOICE})
      set_tests_properties(${name} PROPERTIES LABELS ${room} COST ${cost} TIMEOUT 1500 FAIL_REGULAR_EXPRESSION "${REPORTS}" ENVIRONMENT
        "${THRIFT};GTEST_BRIEF=1;GTEST_TOTAL_SHARDS=${pieces};GTEST_SHARD_INDEX=${index};ASAN_OPTIONS=${ADDRESS_OPTIONS};UBSAN_OPTIONS=print_stacktrace=1;LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/leaks.txt:print_suppressions=0;TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/races.txt:halt_on_error=0")
    endforeach()
  endif()
endforeach()

target_link_options(test_ui PRIVATE -Wl,--wrap=_Z14SteadyClockNowv)  # for tests/ui/test_clock.h
if(NOT SANITIZE)
  # What follows the clock repeats too in a known course.
  target_link_options(test_course PRIVATE -Wl,--wrap=_Z14SteadyClockNowv -Wl,--wrap=_Z15GetMicrosecondsv)
  foreach(function al_get_next_event al_wait_for_event_timed al_flip_display al_get_mouse_state al_key_down
      clock_nanosleep localtime_r _Z14SteadyClockNowv _Z15GetMicrosecondsv _Z11GetRealTickv
      _Z21StartSimulationThreadv _Z23StartOwnershipMapThreadv
      _Z16StartPathWorkersv _Z21GetOwnLeaderboardRankv
      _Z16SearchLanLobbiesRKSt6vectorI11LobbyFilterSaIS0_EE al_clear_to_color
      # what is drawn
      al_draw_prim al_draw_indexed_prim al_draw_vertex_buffer al_draw_indexed_buffer glDrawElements al_create_vertex_decl
      al_create_vertex_buffer al_lock_vertex_buffer al_unlock_vertex_buffer al_set_shader_int al_set_shader_bool
      al_set_shader_float al_set_shader_matrix al_set_shader_float_vector
      # and heard
      _Z15PlaySoundEffectibb _Z15PlayWorldSignali _Z15PlayButtonSoundi _Z19PlayPositionalSoundddifffif
      _Z22UpdatePositionalSoundsb
      _Z16SetMusicPlaylistiRKSt6vectorI10MusicTrackSaIS0_EE _Z16IsSoundAvailablev)
    target_link_options(test_screens PRIVATE LINKER:--wrap=${function})  # for the sources in tests/screens
  endforeach()

  add_test(NAME include_order COMMAND ${CMAKE_SOURCE_DIR}/tests/house/include_order.sh ${CMAKE_SOURCE_DIR}/src)
  add_test(NAME declarations COMMAND ${CMAKE_SOURCE_DIR}/tests/house/declarations.sh ${CMAKE_SOURCE_DIR}/src)
  add_test(NAME formatting COMMAND ${CMAKE_SOURCE_DIR}/tests/house/formatting.sh ${CMAKE_SOURCE_DIR})
  add_test(NAME moved_folder COMMAND ${CMAKE_SOURCE_DIR}/tests/house/moved_folder.sh ${CMAKE_SOURCE_DIR})
  set_tests_properties(include_order declarations formatting moved_folder PROPERTIES LABELS house)
endif()
