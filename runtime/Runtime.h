#pragma once

// Everything that most of the game needs from the runtime. Precompiled.
#include "anim/Clock.h"
#include "anim/FrameClip.h"
#include "anim/Timers.h"
#include "data/Event.h"
#include "data/Log.h"
#include "data/Random.h"
#include "data/Value.h"
#include "display/Holder.h"
#include "display/Picture.h"
#include "display/Sprite.h"
#include "display/Stage.h"
#include "display/Text.h"
#include "display/Touch.h"
#include "gpu/Texture.h"
