#pragma once

// A stream's index of itself, by which a reader that has the whole file jumps to an object.

#include "dwf/w3dtk/coding/handler.h"

// Lists the toolkit's pauses, and for each tagged object where its variants lie. It is written last, just before the
// Termination and outside compressed stretches, and notes its own offset. A reader passes over the entries of objects
// whose tags it has not seen.
class TK_Dictionary : public w3d::Handler<TK_Dictionary> {
public:
    static constexpr w3d::Traits traits{.clonable = false};

    TK_Dictionary() : Handler(TKE_Dictionary) {}

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit&, int, int) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;

private:
    void pauses(w3d::Coder& io);

    std::vector<int32_t> m_pauses;
};

// Says early in a stream where its dictionary is.
class TK_Dictionary_Locater : public w3d::Handler<TK_Dictionary_Locater> {
public:
    static constexpr w3d::Traits traits{.clonable = false, .reset_keeps = true};

    TK_Dictionary_Locater() : Handler(TKE_Dictionary_Locater) {}

    int32_t size = 0;
    int32_t offset = 0;

    // Give both to the toolkit, and take them from it.
    TK_Status Execute(BStreamFileToolkit& toolkit) override;
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit& toolkit, int key, int variant) override;

protected:
    void fields(w3d::Coder& io) override;
};
