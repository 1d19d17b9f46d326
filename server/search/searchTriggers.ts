const events = {
  come: (_columns: string) => ['Added', 'INSERT', 'NEW'],
  change: (columns: string) => ['Changed', `UPDATE OF ${columns}`, 'NEW'],
  go: (_columns: string) => ['Removed', 'DELETE', 'OLD'],
}

/**
 * Returns the SQL of triggers that queue entries for the search index when a row is added or removed, or changed in one
 * of these columns. `entries` selects the kinds and IDs of the entries that a row belongs to.
 */
export const searchTriggers = (
  table: string,
  columns: string,
  entries: (row: string) => string,
  when: (keyof typeof events)[] = ['come', 'change', 'go'],
) =>
  when
    .map(change => {
      const [name, event, row = ''] = events[change](columns)
      return `
  CREATE TRIGGER ${table}${name}ForSearch AFTER ${event} ON ${table}
  BEGIN
    INSERT OR IGNORE INTO searchChanges (kind, entryID) ${entries(row)};
  END;`
    })
    .join('')
