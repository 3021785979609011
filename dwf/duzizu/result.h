#pragma once

#include <new>

#include "dwfcore/Exception.h"

// What every operation on a 2D stream answers. Constructors and setters, which have no result, throw one instead.
class WT_Result {
public:
    enum Enum {
        Success = 0,
        Need_More_Data = 1,  // call again when the stream has more
        Corrupt_Data = 2,
        End_Of_Stream = 3,
        Read_Failed = 4,
        Out_Of_Memory = 5,
        Already_Open = 6,
        Not_Open = 7,
        Write_Failed = 8,
        Open_Failed = 9,
        Internal_Error = 10,
        Not_A_W2D_Stream = 11,
        User_Cancelled = 12,
        Major_Revision_Too_New = 13,
        Unknown_Opcode = 14,
        Unsupported_Data = 15,
        End_Of_Drawing = 16,  // the normal end of the read loop
        Named_View_Not_Found = 17,
        Usage_Error = 18,
        Decompression_Ended = 19,
        Version_Too_Old_For_Mode = 20,
        Wrong_Opcode_Form = 21,
        Package_Not_Stream = 22,
        Minor_Revision_Too_New = 23,
    };

    constexpr WT_Result(Enum value = Success) : m_value(value) {}
    constexpr operator Enum() const { return m_value; }

    // For steps that all run although one failed: the first failure is kept.
    constexpr void keep_first(WT_Result next) {
        if (m_value == Success) m_value = next;
    }

private:
    Enum m_value;
};

// Leaves the calling function with the result of a step that did not succeed.
#define WT_TRY(...)                                                                                    \
    do {                                                                                               \
        if (const WT_Result wt_result = (__VA_ARGS__); wt_result != WT_Result::Success) [[unlikely]] { \
            return wt_result;                                                                          \
        }                                                                                              \
    } while (false)

namespace w2d {

// Runs `step` and turns a thrown result or a lack of memory into its answer.
template <class Step>
WT_Result guarded(Step&& step) {
    try {
        return step();
    } catch (const WT_Result& thrown) {
        return thrown;
    } catch (const std::bad_alloc&) {
        return WT_Result::Out_Of_Memory;
    } catch (const DWFCore::DWFMemoryException&) {
        return WT_Result::Out_Of_Memory;
    }
}

}  // namespace w2d
