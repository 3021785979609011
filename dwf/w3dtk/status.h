#pragma once

// What every operation on a 3D stream answers.
enum TK_Status : int {
    TK_Ok = 0,
    TK_Error = 1,
    TK_Pause = 2,         // a Pause opcode was read
    TK_NeedMoreData = 4,  // the input or the room for output has run out: call again with more
    TK_Continue = 5,      // from `Execute`: go on, even where parsing would stop after an object
    TK_Done = 6,          // the stream has ended, or the part that was asked for
    TK_VersionTooNew = 7,
    TK_NotFound = 8,
    TK_Cancelled = 9,
};

// Leaves the calling function with the status of a step that did not succeed.
#define TK_TRY(...)                                                                     \
    do {                                                                                \
        if (const TK_Status tk_status = (__VA_ARGS__); tk_status != TK_Ok) [[unlikely]] \
            return tk_status;                                                           \
    } while (false)
