# One test program for each folder below tests/, run in a virtual display of its own.
find_package(GTest QUIET)
if(NOT GTest_FOUND)
  return()  # who only plays has none; ./check installs it
endif()
file(GLOB TEST_FOLDERS CONFIGURE_DEPENDS tests/*)
add_custom_target(all_tests)
foreach(folder ${TEST_FOLDERS})
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(sources)
    get_filename_component(room ${folder} NAME)
    add_executable(test_${room} ${sources})
    target_include_directories(test_${room} PRIVATE tests)
    target_compile_definitions(test_${room} PRIVATE
      DATA_FOLDER="${DATA_FOLDER}" TEST_FOLDER="${folder}" SOURCE_FOLDER="${CMAKE_SOURCE_DIR}")
    target_link_libraries(test_${room} game GTest::gmock GTest::gtest_main)
    add_dependencies(all_tests test_${room})
    add_dependencies(test_${room} globalwar)  # some tests play the game itself
    add_test(NAME ${room} COMMAND ${CMAKE_SOURCE_DIR}/tests/with_display.sh $<TARGET_FILE:test_${room}>)
    set_tests_properties(${room} PROPERTIES TIMEOUT 1500 ENVIRONMENT
      "ASAN_OPTIONS=detect_stack_use_after_return=0;UBSAN_OPTIONS=print_stacktrace=1;LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/leaks.txt:print_suppressions=0;TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/races.txt:halt_on_error=0")
  endif()
endforeach()

# Letters of other alphabets are typed by changing the keyboard's layout for a moment, which a busy machine misses.
set_tests_properties(ui PROPERTIES RUN_SERIAL TRUE)

if(NOT SANITIZE)
  add_test(NAME include_order COMMAND ${CMAKE_SOURCE_DIR}/tests/house/include_order.sh ${CMAKE_SOURCE_DIR}/src)
  add_test(NAME formatting COMMAND ${CMAKE_SOURCE_DIR}/tests/house/formatting.sh ${CMAKE_SOURCE_DIR})
endif()
