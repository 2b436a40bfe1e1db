#include "arguments.h"

namespace variants {

using Theme = std::vector<Function>();
Theme analysis, arithmetic, colour, edges, features, filters, geometry, resampling;

const std::vector<Function>& functions()
{
    static const std::vector<Function> all = [] {
        std::vector<Function> functions;
        for (Theme* theme : {analysis, arithmetic, colour, edges, features, filters, geometry, resampling})
            for (Function& function : theme())
                functions.push_back(std::move(function));
        return functions;
    }();
    return all;
}

} // namespace variants
