#pragma once

// The first and the last opcode of a stream. A file writes both itself, when it is opened and closed.

#include "dwf/duzizu/object.h"

// "(W2D V06.01)", or "(DWF V00.55)" below version 6.00. The version read goes to the rendition's drawing information.
class WT_DWF_Header : public WT_Class<WT_DWF_Header> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(DWF V", "(W2D V"}};

    // Writes the file's target version, never compressed.
    WT_Result serialize(WT_File& file) const override;

protected:
    // `Package_Not_Stream` for the header of a package.
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

class WT_End_Of_DWF : public WT_Class<WT_End_Of_DWF> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(EndOfDWF"}};

    static WT_Result default_callback(WT_End_Of_DWF&, WT_File&) { return WT_Result::End_Of_Drawing; }
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override { return opcode.skip_past_matching_paren(file); }
};
