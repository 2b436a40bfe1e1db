/*
 * Checks an image from the cheapest condition to the last, and stops at the first failure, so that
 * one reason is logged. The null check must stay first, because the others read the image.
 */
#include "engine/editing/picture.h"

#include "engine/base/log.h"
#include "engine/base/planes.h"

namespace TARU {

Status checkPicture(const _Image* image, const char* operation, const char* name, const char* onName)
{
    if (!image)
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::%s - Invalid parameter '%s'", operation, name);
    if (image->format != TARU_COLOR_FOUR_CHANNELS)
        return refuse(TARU_ERROR_UNSUPPORTED, "TARU::%s - Unsupported Color Format%s", operation, onName);
    // The format and the channel count are separate fields, so both are compared.
    if (image->channels != 4)
        return refuse(TARU_ERROR_UNSUPPORTED,
                      "TARU::%s - Unsupported 'Num-Channels' on '%s'. Supports only 4-channel", operation,
                      name);
    if (!isWhole(*image))
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::%s - Invalid parameter '%s'", operation, name);
    return TARU_SUCCESS;
}

} // namespace TARU
