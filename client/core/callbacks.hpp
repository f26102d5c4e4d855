#pragma once
// The callback types that the game's classes and scripts share. Two are equal when they name the same method
// of the same object, or the same script function.
#include "engine/base/callback.hpp"

using MethodCallback1 = Callback<void()>;
using VoidCallBack = Callback<void()>;
using MethodCallback2 = Callback<void(Value)>;
using MethodCallback3 = Callback<void(Args)>;
using TimerFinish = Callback<void(Args)>;
using ClinetMessage = Callback<void(Args)>;
using OnBoolChange = Callback<void(bool)>;
using OnIntChange = Callback<void(int)>;
using OnUintChange = Callback<void(std::uint32_t)>;
using OnFloatChange = Callback<void(float)>;
using OnStringChange = Callback<void(std::string)>;
using OnByteArrayChange = Callback<void(Bytes)>;
