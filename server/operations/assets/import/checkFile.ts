import { openReadOnly } from '../../../core/data/database.ts'
import { readSheet } from '../../../core/documents/readSheet.ts'
import { languageFor } from '../../../core/texts.ts'
import { checkRows, type ImportTarget } from './checkRows.ts'

// Call this in a worker thread: thousands of rows take long.

/** Maximum number of assets in an imported file. The first row contains the names of the columns. */
const maxRows = 5000
const limits = { rows: maxRows + 1, signs: 3_000_000 }

/**
 * Checks an uploaded list of assets. Returns the server's response as JSON, or the reason why the file can't be read.
 */
export async function checkFile(file: string, database: string, target: ImportTarget) {
  const db = openReadOnly(database)
  try {
    // Try the hotel's language before that of the user who imports the list: it was most likely written in the hotel.
    const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', target.quorlID)!
    const table = await readSheet(file, limits, language, languageFor(db, target.userID))
    if (typeof table === 'string') return table
    const answer = checkRows(db, table, target)
    return answer ? Buffer.from(JSON.stringify({ success: true, ...answer })) : 'nameless'
  } finally {
    db.close()
  }
}
