// One line of a log that is opened anew for each line, so that several threads and programs can write to it.
#pragma once

#include <initializer_list>
#include <source_location>
#include <string>
#include <string_view>

// What was done, and with what; empty texts are left out.
using TraceTexts = std::initializer_list<std::string_view>;

// Writes "File main_wnd.cpp - Line 0042", then `behind_line`, then each text after a tab.
void AppendTraceLine(std::string_view log_file, TraceTexts texts, const std::source_location& where,
                     std::string_view behind_line = {});
