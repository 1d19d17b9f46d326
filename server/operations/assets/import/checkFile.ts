import { openToRead } from '../../../core/data/database.ts'
import { readSheet } from '../../../core/paper/readSheet.ts'
import { languageFor } from '../../../core/texts.ts'
import { checkRows, type Import } from './checkRows.ts'

// Thousands of rows take their time: to be called in a thread of its own.

/** More at once nobody looks through; the first row names the columns. */
const mostRows = 5000
const limits = { rows: mostRows + 1, signs: 3_000_000 }

/** The answer as it travels, or why there is none. */
export async function checkFile(file: string, database: string, wish: Import) {
  const db = openToRead(database)
  try {
    // A list of machines comes from their hotel, whoever brings it in.
    const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', wish.quorlID)!
    const table = await readSheet(file, limits, language, languageFor(db, wish.userID))
    if (typeof table === 'string') return table
    const answer = checkRows(db, table, wish)
    return answer ? Buffer.from(JSON.stringify({ success: true, ...answer })) : 'nameless'
  } finally {
    db.close()
  }
}
