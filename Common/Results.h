#pragma once

// How the failures of the layers below become the filter's result codes.

#include <new>

#include "Common/dwffilter.h"
#include "dwf/duzizu/result.h"
#include "dwfcore/Exception.h"

namespace dwffilter {

constexpr int ResultCode(WT_Result result) {
    switch (result) {
        case WT_Result::Success:
        case WT_Result::End_Of_Drawing: return FLT_SUCCESS;
        case WT_Result::Need_More_Data:
        case WT_Result::Corrupt_Data:
        case WT_Result::End_Of_Stream:
        case WT_Result::Read_Failed: return FLT_READ_FAILED;
        case WT_Result::Out_Of_Memory: return FLT_NO_MEMORY;
        case WT_Result::Already_Open:
        case WT_Result::Not_Open:
        case WT_Result::Open_Failed: return FLT_OPEN_FAILED;
        case WT_Result::Write_Failed: return FLT_WRITE_FAILED;
        default: return FLT_BAD_FORMAT;
    }
}

// Runs `step`, and turns whatever it throws into a code. It stands wherever control goes back to C.
template <class Step>
int Guarded(Step&& step) {
    try {
        return step();
    } catch (const WT_Result& thrown) {
        const int code = ResultCode(thrown);
        return code == FLT_SUCCESS ? FLT_BAD_FORMAT : code;
    } catch (const std::bad_alloc&) {
        return FLT_NO_MEMORY;
    } catch (const DWFCore::DWFMemoryException&) {
        return FLT_NO_MEMORY;
    } catch (...) {
        return FLT_BAD_FORMAT;
    }
}

// For steps that all run although one failed. A lack of memory outweighs what else is wrong.
constexpr void KeepFirstFailure(int& status, int next) {
    if (status == FLT_SUCCESS || next == FLT_NO_MEMORY) status = next;
}

}  // namespace dwffilter
