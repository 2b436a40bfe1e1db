#pragma once

#include <memory>

struct DeleteInstance {
    template <class Class>
    void operator()(Class* instance) const
    {
        Class::deleteInstance(instance);
    }
};
// Owns an instance of one of the engine's classes, which clients must delete by the class's static
// deleteInstance().
template <class Class>
using Owned = std::unique_ptr<Class, DeleteInstance>;
