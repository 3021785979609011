#pragma once

// What the tests of shells, meshes and polycylinders share.

#include <sstream>

#include "dwf/w3dtk/shapes/shell.h"
#include "tests/w3d/streams.h"

namespace w3d::test {

// Lines of the text form, from items between bars: "Tag=values" is a field, "Tag{" and "}" are a group, "/Tag" closes
// an element, "Tag/" is a bare one, and "+" and "-" shift the lines behind them.
inline std::string lines(const std::string& items) {
    std::istringstream in(items);
    std::vector<std::string> open;
    std::string text;
    int tabs = 1;
    const auto line = [&](const std::string& content) { text += std::string(tabs, '\t') + content + "\r\n"; };
    for (std::string item; std::getline(in, item, '|');) {
        if (const size_t equals = item.find('='); equals != std::string::npos) {
            const std::string tag = item.substr(0, equals);
            line('<' + tag + "> \"" + item.substr(equals + 1) + "\" </" + tag + '>');
        } else if (item == "+" || item == "-") {
            tabs += item == "+" ? 1 : -1;
        } else if (item == "}") {
            --tabs;
            line("</" + open.back() + '>');
            open.pop_back();
        } else if (item.ends_with('{')) {
            open.push_back(item.substr(0, item.size() - 1));
            line('<' + open.back() + '>');
            ++tabs;
        } else if (!item.empty()) {
            line('<' + item + '>');
        }
    }
    return text;
}

// Four points and two triangles, which have five edges. The suboptions and what follows the faces are the caller's.
inline const std::string square_points = raw(4, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f);
inline const std::string square_faces = hex("01 09 00 00 00  08  03 00 01 02  03 00 02 03");
inline const std::string square_text =
    "Points{|Point_Count=4|Coordinates=0 0 0 1 0 0 1 1 0 0 1 0|}|"
    "Faces{|Compression_Scheme=1|Face_List_Length=8|Face_List=3 0 1 2 3 0 2 3|}|";

// That shell with these entries in its attribute section.
inline std::string square_with(const std::string& entries) {
    return hex("53 18 00") + square_points + square_faces + entries + '\0';
}
inline std::string square_text_with(const std::string& items) {
    return lines("TKE_Shell{|SubOptions=0x00000018|LOD_Level=0|" + square_text + items +
                 "|Optional_Opcode=0x00000000|}");
}

inline TK_Shell read_shell(std::string_view stream, Syntax syntax = Binary, int version = newest_version) {
    return read_one<TK_Shell>(TKE_Shell, stream, syntax, version);
}

}  // namespace w3d::test
