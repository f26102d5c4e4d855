#include "engine/widgets/widgets.hpp"
