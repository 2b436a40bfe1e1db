#include <nimbro.h>

int main(void)
{
    char version[8];
    nmbGetVersion(version, sizeof version);
    return version[0] != '1';
}
