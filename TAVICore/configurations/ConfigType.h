#pragma once

/// Where a configuration comes from: a source that is asked again from time to time, or a text that the
/// person pasted in.
enum class ConfigType { subscription, thirdParty };
