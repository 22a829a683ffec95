#include "platform/single_instance.h"

#include "platform/paths.h"

SingleInstance::SingleInstance() : m_lock(Paths::Runtime() + QLatin1String("/instance.lock")) {}
