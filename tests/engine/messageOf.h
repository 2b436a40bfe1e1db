#pragma once

#include <stdexcept>
#include <string>

// The text of the runtime_error that an action throws; empty when it throws none.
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
