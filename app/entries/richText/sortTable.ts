import { lang } from '@/i18n/lang.ts'

/**
 * Returns a sortable key: dates such as "24.12.2026" or "Thu 24.12.26" by year first, numbers by value, with any
 * thousands separator.
 */
export function sortKey(text: string): string | number {
  const plain = text.trim()
  const day = /^(?:\p{L}+[.,]*\s+)?(\d{1,2})\.(\d{1,2})\.(\d{4}|\d\d)(?!\d)(.*)/u.exec(plain)
  if (day) return `${day[3]!.padStart(4, '20')}-${day[2]!.padStart(2, '0')}-${day[1]!.padStart(2, '0')}${day[4]}`
  // Chapter numbers aren't decimals: "1.10 Roof" follows "1.9 Attic".
  if (/^0?[1-9]\d*\.\d{1,2}\D{5,}$/.test(plain)) return plain
  // In "0.5" or "0,125", the separator is always a decimal one, never one for thousands.
  const small = /^[^\d-]{0,3}\s?(-?0)[.,](\d+)\s?\D{0,12}$/.exec(plain)
  const number = small ?? /^[^\d-]{0,3}\s?(-?\d[\d.,' ]*?)(?:[.,](\d{1,2}))?\s?\D{0,12}$/.exec(plain)
  return number ? Number(`${number[1]!.replace(/[^\d-]/g, '')}.${number[2] ?? 0}`) : plain
}

export function compare(a: string | number, b: string | number): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  return lang.compare(String(a), String(b))
}

/** Sorts rows by the text in a column. `rows` are in their original order, on which equal ones fall back. */
function sortRows(rows: HTMLTableRowElement[], column: number, isDescending: boolean) {
  const rowsWithKeys = rows.map(row => ({ row, key: sortKey(row.cells[column]?.textContent ?? '') }))
  const direction = isDescending ? -1 : 1
  rowsWithKeys.sort((a, b) => compare(a.key, b.key) * direction)

  const marker = document.createComment('')
  rows[0]?.before(marker)
  marker.replaceWith(...rowsWithKeys.map(({ row }) => row))
}

/** Adds sort buttons to the first row of a table. Tables with merged cells keep their order. */
export function makeSortable(table: HTMLTableElement) {
  // Rows with totals stay at the end.
  const [head, ...rows] = [...table.rows].filter(row => !row.closest('tfoot'))
  const hasMergedCells = table.querySelector('[rowspan], [colspan], table') !== null
  if (table.matches('.no-sort') || rows.length < 2 || hasMergedCells) return

  const headCells = [...head!.cells]
  for (const [column, cell] of headCells.entries()) {
    addSortButton(cell, () => {
      // The second click on a column sorts it the other way round.
      const isDescending = cell.getAttribute('aria-sort') === 'ascending'
      for (const headCell of headCells) headCell.removeAttribute('aria-sort')
      cell.setAttribute('aria-sort', isDescending ? 'descending' : 'ascending')
      sortRows(rows, column, isDescending)
    })
  }
}

/** Adds a sort button to a cell with a title. */
function addSortButton(cell: HTMLTableCellElement, sort: () => void) {
  const title = cell.textContent?.trim()
  if (!title) return
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'sort-button'
  // The text stays outside of the button, since Firefox doesn't copy text in buttons.
  button.title = lang.t('Sort by %column', 'editor', { '%column': title })
  button.addEventListener('click', sort)
  cell.setAttribute('role', 'columnheader')
  cell.setAttribute('aria-label', title)
  cell.append(button)
}
