// Precompiled for rooms without windows.
#include <QByteArray>
#include <QDateTime>
#include <QObject>
#include <QString>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>
