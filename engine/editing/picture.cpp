#include "engine/editing/picture.h"

#include "engine/base/log.h"
#include "engine/base/planes.h"

namespace TARU {

Status checkPicture(const _Image* image, const char* operation, const char* name, const char* onName)
{
    const auto refuse = [&](Status status, const char* why, const char* which, const char* rest) {
        logFailure("TARU::%s - %s%s%s", operation, why, which, rest);
        return status;
    };
    if (!image)
        return refuse(TARU_ERROR_INVALID_PARAM, "Invalid parameter '", name, "'");
    if (image->format != TARU_COLOR_FOUR_CHANNELS)
        return refuse(TARU_ERROR_UNSUPPORTED, "Unsupported Color Format", onName, "");
    if (image->channels != 4)
        return refuse(TARU_ERROR_UNSUPPORTED, "Unsupported 'Num-Channels' on '", name,
                      "'. Supports only 4-channel");
    if (!isWhole(*image))
        return refuse(TARU_ERROR_INVALID_PARAM, "Invalid parameter '", name, "'");
    return TARU_SUCCESS;
}

} // namespace TARU
