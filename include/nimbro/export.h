/* NIMBRO_API marks what the library exports. */
#ifndef NIMBRO_EXPORT_H
#define NIMBRO_EXPORT_H

#define NIMBRO_API __attribute__((visibility("default")))

#ifdef __cplusplus
#    define NIMBRO_BEGIN extern "C" {
#    define NIMBRO_END }
#else
#    define NIMBRO_BEGIN
#    define NIMBRO_END
#endif

#endif
