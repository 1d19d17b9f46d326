import { openReadOnly } from '../../../core/data/database.ts'
import { readSheet } from '../../../core/documents/readSheet.ts'
import { languageFor } from '../../../core/texts.ts'
import { checkRows, type ImportTarget } from './checkRows.ts'

// Call this in a worker thread: thousands of rows take long.

/** Users can't check more rows at once. The first row contains the names of the columns. */
const maxRows = 5000
const limits = { rows: maxRows + 1, signs: 3_000_000 }

/** Returns the response as JSON, or the reason why there is none. */
export async function checkFile(file: string, database: string, target: ImportTarget) {
  const db = openReadOnly(database)
  try {
    // The hotel's language comes first, since the list was most likely written there, whoever imports it.
    const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', target.quorlID)!
    const table = await readSheet(file, limits, language, languageFor(db, target.userID))
    if (typeof table === 'string') return table
    const answer = checkRows(db, table, target)
    return answer ? Buffer.from(JSON.stringify({ success: true, ...answer })) : 'nameless'
  } finally {
    db.close()
  }
}
