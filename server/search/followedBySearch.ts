const events = {
  come: (_columns: string) => ['Added', 'INSERT', 'NEW'],
  change: (columns: string) => ['Changed', `UPDATE OF ${columns}`, 'NEW'],
  go: (_columns: string) => ['Removed', 'DELETE', 'OLD'],
}

/**
 * SQL that lets the search hear of rows that come, go, or change in one of these columns. `entries` selects the kinds and
 * ids of the entries that a row belongs to.
 */
export const followedBySearch = (
  table: string,
  columns: string,
  entries: (row: string) => string,
  when: (keyof typeof events)[] = ['come', 'change', 'go'],
) =>
  when
    .map(one => {
      const [name, event, row = ''] = events[one](columns)
      return `
  CREATE TRIGGER ${table}${name}ForSearch AFTER ${event} ON ${table}
  BEGIN
    INSERT OR IGNORE INTO searchChanges (kind, entryID) ${entries(row)};
  END;`
    })
    .join('')
