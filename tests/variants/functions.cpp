#include "arguments.h"

namespace variants {

using Theme = std::vector<Function>();
Theme arithmetic, colour, edges, features, filters, geometry, matching, motion, resampling, shapes,
    statistics, transforms;

const std::vector<Function>& functions()
{
    static const std::vector<Function> all = [] {
        std::vector<Function> functions;
        for (Theme* theme : {arithmetic, colour, edges, features, filters, geometry, matching, motion,
                             resampling, shapes, statistics, transforms})
            for (Function& function : theme())
                functions.push_back(std::move(function));
        return functions;
    }();
    return all;
}

} // namespace variants
