/*
 * Stores each block as a row of one SQLite table, through two statements that are prepared once
 * and reset after each use. Identifiers are counted here and not by the database. The constructor
 * throws unless both statements exist, so the other methods need not test them.
 */
#include "dwfcore/paging/SqliteAdapter.h"

#include <sqlite3.h>

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

// Makes a statement ready for its next use, however this one ends.
using StatementUse = std::unique_ptr<sqlite3_stmt, decltype([](sqlite3_stmt* statement) { sqlite3_reset(statement); })>;

}  // namespace

// The statements are declared after the database and so are finalized first. SQLite refuses to
// close a database that still has statements.
void DWFSqliteAdapter::Closer::operator()(sqlite3* database) const { sqlite3_close(database); }
void DWFSqliteAdapter::Closer::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

DWFSqliteAdapter::DWFSqliteAdapter() {
    // The empty name gives a private database whose file is made only when it outgrows the cache.
    sqlite3* database = nullptr;
    const int opened = sqlite3_open_v2("", &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    // SQLite usually hands out a handle even when opening fails, and that one must be closed too.
    m_database.reset(database);
    // ROLLBACK works from the journal in memory. The table must exist before the statements that
    // name it can be compiled.
    if (opened == SQLITE_OK && execute("PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF;"
                                       "CREATE TABLE image (id INTEGER PRIMARY KEY, bytes BLOB)")) {
        m_insert = prepare("INSERT OR REPLACE INTO image VALUES (?, ?)");
        m_select = prepare("SELECT bytes FROM image WHERE id = ?");
    }
    if (!m_insert || !m_select) throw DWFIOException(u"Open database failed");
}

bool DWFSqliteAdapter::execute(const char* sql) {
    return sqlite3_exec(m_database.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK;
}

DWFSqliteAdapter::Statement DWFSqliteAdapter::prepare(const char* sql) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(m_database.get(), sql, -1, &statement, nullptr);
    return Statement(statement);
}

void DWFSqliteAdapter::load(int32_t id, std::vector<uint8_t>& bytes) {
    // A statement that is not reset refuses new bindings, so the reset must happen on a throw as
    // well.
    const StatementUse select(m_select.get());
    sqlite3_bind_int(select.get(), 1, id);
    const int result = sqlite3_step(select.get());
    if (result != SQLITE_ROW && result != SQLITE_DONE) throw DWFIOException(u"Move cursor failed");

    bytes.clear();
    if (result == SQLITE_DONE) return;
    // The pointer is null for an empty block, which leaves `bytes` empty.
    if (const auto* first = static_cast<const uint8_t*>(sqlite3_column_blob(select.get(), 0)))
        bytes.assign(first, first + sqlite3_column_bytes(select.get(), 0));
}

int32_t DWFSqliteAdapter::save(const std::vector<uint8_t>& bytes, int32_t id) {
    // Identifiers run from 1 to INT32_MAX. After that `id` stays 0 and the save fails below.
    if (id == 0 && m_lastId < INT32_MAX) id = ++m_lastId;
    const StatementUse insert(m_insert.get());
    // SQLITE_STATIC makes SQLite read `bytes` in place, without a copy. That holds because the
    // statement is stepped before this call returns.
    if (id == 0 || sqlite3_bind_int(insert.get(), 1, id) != SQLITE_OK ||
        sqlite3_bind_blob64(insert.get(), 2, bytes.data(), bytes.size(), SQLITE_STATIC) != SQLITE_OK ||
        sqlite3_step(insert.get()) != SQLITE_DONE)
        throw DWFIOException(u"Insertion failed");
    return id;
}

// Should this fail, each save is a transaction of its own: slower, but as safe.
void DWFSqliteAdapter::begin() { execute("BEGIN"); }

void DWFSqliteAdapter::commit() {
    // Autocommit is on when no transaction is open, as after a failed BEGIN. The saves then stand
    // already, and COMMIT would report an error.
    if (!sqlite3_get_autocommit(m_database.get()) && !execute("COMMIT")) throw DWFIOException(u"Insertion failed");
}

void DWFSqliteAdapter::rollback() { execute("ROLLBACK"); }

}  // namespace DWFCore
