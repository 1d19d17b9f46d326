import { EditorState, Selection } from 'prosemirror-state'
import { expect, it } from 'vitest'
import { insertTable } from './commands.ts'
import { edgeLines, withEdgeLines, withoutEdgeLines } from './edgeLines.ts'
import { schema } from './schema.ts'

const paragraph = (text?: string) => schema.node('paragraph', null, text ? schema.text(text) : [])
const line = schema.node('horizontal_rule')
const stored = ({ doc }: EditorState) => withoutEdgeLines(doc.children).map(one => one.textContent || one.type.name)

it.each([
  ['an empty text', [paragraph()], []],
  ['a word', [paragraph('Rooms')], ['Rooms']],
  ['a line', [paragraph('Rooms'), line], ['Rooms', 'horizontal_rule']],
])('after %s: text can be typed in a new table, and above and below it', (_, blocks, before) => {
  const doc = withEdgeLines(schema.node('doc', null, blocks))
  let state = EditorState.create({ doc, plugins: [edgeLines()], selection: Selection.atEnd(doc) })
  const type = (text: string, at?: number) => (state = state.apply(state.tr.insertText(text, at)))
  insertTable(state, change => (state = state.apply(change)))
  type('214')
  expect(stored(state)).toEqual([...before, '214'])
  type('Done', state.doc.content.size - 1)
  type('New: ', 1)
  expect(stored(state)).toEqual([`New: ${before[0] ?? ''}`, ...before.slice(1), '214', 'Done'])
})

it('moves the cursor into a new table, not into a later one', () => {
  let state = EditorState.create({ doc: schema.node('doc', null, [paragraph()]) })
  const insert = () => insertTable(state, change => (state = state.apply(change)))
  insert()
  state = state.apply(state.tr.insert(0, paragraph()))
  state = state.apply(state.tr.setSelection(Selection.atStart(state.doc)))
  insert()
  state = state.apply(state.tr.insertText('214'))
  expect(stored(state)).toEqual(['214', 'table'])
})
