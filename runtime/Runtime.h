#pragma once

// The runtime headers that most of the game needs. Used as a precompiled header.
#include "runtime/anim/Clock.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "runtime/data/Log.h"
#include "runtime/data/Random.h"
#include "runtime/data/Value.h"
#include "runtime/display/MinSizeSprite.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"
#include "runtime/gpu/Texture.h"
