/*
 * Replaces each listed media function by a lazily loaded object of the same type, so that callers
 * write ordinary calls. The library headers come first and supply the true declarations; the
 * macros then redirect every later use of the names. Each entry passes through the macro of its
 * library, which adds the file name and major version, to LATE, which makes the object.
 */
#pragma once
// The media libraries as their headers declare them, but loaded at the first call: they have dozens of
// dependencies, which would slow down every start. A function missing here fails to link.
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
#include <libavutil/tx.h>
#include <libswresample/swresample.h>
}

#include "engine/base/lazy_function.hpp"

// Each use of the macro makes its own lambda and thus its own static object, which constinit sets
// up without any code at run time. The type comes from the header's declaration. AV_STRINGIFY
// expands the version macro to its number before quoting it, so the file name ends in that number.
#define LATE(library, version, name)                                                                       \
  ([]() -> auto& {                                                                                         \
    static constinit const LazyFunction<decltype(::name)> late("lib" library ".so." AV_STRINGIFY(version), \
                                                               #name);                                     \
    return late;                                                                                           \
  }())
// The major version is that of the headers compiled against, so the loaded library must match
// their structures.
#define CODEC(name) LATE("avcodec", LIBAVCODEC_VERSION_MAJOR, name)
#define FORMAT(name) LATE("avformat", LIBAVFORMAT_VERSION_MAJOR, name)
#define UTIL(name) LATE("avutil", LIBAVUTIL_VERSION_MAJOR, name)
#define RESAMPLE(name) LATE("swresample", LIBSWRESAMPLE_VERSION_MAJOR, name)

// A macro is not expanded again inside its own expansion, so the inner name still means the
// library's function.
#define av_new_packet CODEC(av_new_packet)
#define av_packet_alloc CODEC(av_packet_alloc)
#define av_packet_free CODEC(av_packet_free)
#define av_packet_unref CODEC(av_packet_unref)
#define avcodec_alloc_context3 CODEC(avcodec_alloc_context3)
#define avcodec_find_decoder CODEC(avcodec_find_decoder)
#define avcodec_find_encoder CODEC(avcodec_find_encoder)
#define avcodec_find_encoder_by_name CODEC(avcodec_find_encoder_by_name)
#define avcodec_flush_buffers CODEC(avcodec_flush_buffers)
#define avcodec_free_context CODEC(avcodec_free_context)
#define avcodec_open2 CODEC(avcodec_open2)
#define avcodec_parameters_to_context CODEC(avcodec_parameters_to_context)
#define avcodec_receive_frame CODEC(avcodec_receive_frame)
#define avcodec_receive_packet CODEC(avcodec_receive_packet)
#define avcodec_send_frame CODEC(avcodec_send_frame)
#define avcodec_send_packet CODEC(avcodec_send_packet)

#define av_find_best_stream FORMAT(av_find_best_stream)
#define av_read_frame FORMAT(av_read_frame)
#define avformat_alloc_context FORMAT(avformat_alloc_context)
#define avformat_close_input FORMAT(avformat_close_input)
#define avformat_find_stream_info FORMAT(avformat_find_stream_info)
#define avformat_open_input FORMAT(avformat_open_input)
#define avio_alloc_context FORMAT(avio_alloc_context)
#define avio_context_free FORMAT(avio_context_free)

// Frames, memory and transforms belong to this library, packets to the codec library above. The
// transform functions themselves need no entry, since av_tx_init hands out pointers to them.
#define av_channel_layout_copy UTIL(av_channel_layout_copy)
#define av_channel_layout_default UTIL(av_channel_layout_default)
#define av_frame_alloc UTIL(av_frame_alloc)
#define av_frame_free UTIL(av_frame_free)
#define av_frame_get_buffer UTIL(av_frame_get_buffer)
#define av_frame_unref UTIL(av_frame_unref)
#define av_free UTIL(av_free)
#define av_freep UTIL(av_freep)
#define av_log_set_level UTIL(av_log_set_level)
#define av_malloc UTIL(av_malloc)
#define av_mallocz UTIL(av_mallocz)
#define av_opt_set UTIL(av_opt_set)
#define av_rescale_q UTIL(av_rescale_q)
#define av_strdup UTIL(av_strdup)
#define av_tx_init UTIL(av_tx_init)
#define av_tx_uninit UTIL(av_tx_uninit)

#define swr_alloc_set_opts2 RESAMPLE(swr_alloc_set_opts2)
#define swr_convert RESAMPLE(swr_convert)
#define swr_free RESAMPLE(swr_free)
#define swr_get_out_samples RESAMPLE(swr_get_out_samples)
#define swr_init RESAMPLE(swr_init)
