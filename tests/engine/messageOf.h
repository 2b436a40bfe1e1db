#pragma once

#include <stdexcept>
#include <string>

// Returns the text of the std::runtime_error that an action throws, or "" when it throws none.
template <class Action>
std::string messageOf(Action action)
{
    try {
        action();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "";
}
