/*
 * Follows pasted content in two stages: `readPasted` turns HTML or plain text into single-line
 * items, and `insertPasted` places them in a checklist. The items read from a displayed checklist
 * also carry their kind of answer.
 */
import type { Quest } from '@api/tasks/checklists.ts'
import { expect, test, vi } from 'vitest'
import { insertPasted, readPasted } from './pasteQuests.ts'

// Skip sanitizing, which needs a real browser: the test environment would lose text.
vi.mock('@/entries/richText/sanitize.ts', async original => ({
  ...(await original<object>()),
  // Markup passes unchanged, so the removed classes, styles and pictures in the results are due to
  // the remaining cleaning steps.
  sanitizeHtml: (markup: string) => markup,
}))

// Blank lines and the table row without cells become empty texts, which are dropped. The text 'no'
// is ignored because there is HTML as well.
test.each<[string, string, string, string[]]>([
  ['lines', '', 'Pump\r\n\n  Light & heat|<b>Towels</b>', ['Pump', 'Light &amp; heat', '&lt;b&gt;Towels&lt;/b&gt;']],
  [
    'a table',
    '<table><tr><td>Pump</td><td>5</td></tr><tr></tr><tr><td>All <b>lights</b></td></tr></table>',
    '',
    ['Pump', 'All <b>lights</b>'],
  ],
  [
    'a list in a list',
    '<ul><li>Pool<ol><li>Pump</li></ol></li><li><p>Light</p></li></ul>',
    '',
    ['Pool', 'Pump', 'Light'],
  ],
  [
    'a text',
    'Call <a href="tel:5" class="x">the desk</a><p>first</p>',
    'no',
    ['Call <a href="tel:5">the desk</a> first'],
  ],
  ['pictures and frames', '<ul><li><img src="x"><b style="color:red">Pump</b><hr></li></ul>', '', ['<b>Pump</b>']],
])('reads %s from the clipboard', (_, markup, text, expected) => {
  expect(readPasted(markup, text).map(item => item.text)).toEqual(expected)
})

test('items copied from a displayed checklist keep their kind of answer', () => {
  const row = (text: string, field = '') => `<tr><td class="quest-text">${text}</td><td>${field}</td></tr>`
  const table = [
    row('Pump'),
    row('Note', '<i class="response-input"></i>'),
    row('Seal', '<i class="response-input" required></i>'),
  ]
  // Outside a table, `data-response` gives the kind of answer. "Done" is not read: once a
  // `.quest-text` is found, only such elements count.
  const list = '<ul><li><div class="quest-text" data-response="number">Drops</div><p>Done</p></li></ul>'
  expect(readPasted(`<table>${table.join('')}</table>${list}`, '')).toEqual([
    { text: 'Pump', response: 'none' },
    { text: 'Note', response: 'optional' },
    { text: 'Seal', response: 'required' },
    { text: 'Drops', response: 'number' },
  ])
})

/**
 * An empty text stays '' instead of becoming an empty paragraph.
 */
const quest = (text: string, more: Partial<Quest> = {}): Quest => ({
  questType: 'quest',
  response: 'none',
  quest: text && `<p>${text}</p>`,
  ...more,
})
const place = { questType: 'checkpoint' as const }

// In a new list, a and b fill the first two empty items, and c is inserted before the third, which
// stays empty. An item with text is never overwritten, nor is an empty checkpoint filled by the
// second item.
test.each<[string, Quest[], number, string[]]>([
  ['a new list', [quest(''), quest(''), quest('')], 0, ['a', 'b', 'c', '']],
  ['the last one', [quest('x'), quest('')], 1, ['x', 'a', 'b', 'c']],
  ['an empty one between others', [quest(''), quest('x')], 0, ['a', 'b', 'c', 'x']],
  ['one with text', [quest('x'), quest(''), quest('y')], 0, ['x', 'a', 'b', 'c', '', 'y']],
  ['one before an empty checkpoint', [quest(''), quest('', place)], 0, ['a', 'b', 'c', '']],
])('three items pasted into %s stay together', (_, quests, at, expected) => {
  const pasted = ['a', 'b', 'c'].map(text => ({ text }))
  // The target must be the same object as in the list, since its position is found by identity.
  const placed = insertPasted({ quests }, quests[at]!, pasted)
  expect(placed.quests.map(item => item.quest?.replace(/<\/?p>/g, ''))).toEqual(expected)
  expect(placed.last.quest).toBe('<p>c</p>')
})

test('pasted items take the kind of answer of the target item, unless they have their own', () => {
  const into = quest('x', { response: 'number' })
  // The target has text, so both items are new: a takes over 'number', b keeps 'required'.
  const { quests } = insertPasted({ quests: [into] }, into, [{ text: 'a' }, { text: 'b', response: 'required' }])
  expect(quests.map(item => item.response)).toEqual(['number', 'number', 'required'])
})
