import { expect, test } from 'vitest'
import { dataTableRows, readDataTable } from './dataTable.ts'

test('converts a placeholder image to a table of the matching entries', () => {
  const spec = readDataTable('/img/table.png?c%7C%25title,4,5&h%7CName,Plan,Picture&f%7C4=pool&m%7C1')
  const wanted = { cols: ['%title', '4', '5'], headers: ['Name', 'Plan', 'Picture'], filter: ['4=pool'], limit: 1 }
  expect(spec).toEqual({ type: 'table', ...wanted })
  const objects = [7, 8].map(ID => ({ type: 'article', ID, curentVersion: { title: '<b>Pool' } }))
  const values = { 4: ['/uploads/f/a.pdf?title=Plan.pdf'], 5: ['<img src="/uploads/f/a.jpg">'] }
  expect(dataTableRows(spec, { objects, metaData: { article: { 7: values } } })).toEqual([
    [
      { content: '<b>Pool', link: '#!/handbooks/detail/7' },
      { content: 'Plan.pdf', link: '/uploads/f/a.pdf?title=Plan.pdf' },
      { content: '', img: '/uploads/f/a.jpg' },
    ],
  ])
})
