/*
 * Runs the mention search on one-line documents with the cursor at the end.
 */
import { EditorState, Selection } from 'prosemirror-state'
import { expect, it } from 'vitest'
import { mentionText } from './mentions.ts'
import { schema } from './schema.ts'

// `请` may precede "@" because `\W` matches any non-ASCII letter.
it.each([
  ['@', ''],
  ['Ask @Rosa Del', 'Rosa Del'],
  ['(@rosa', 'rosa'],
  ['请@Rosa', 'Rosa'],
  ['Ask @Rosa, please', undefined],
  ['Write to info@seaview.example', undefined],
])('"%s" searches for "%s"', (text, wanted) => {
  // `mentionText()` needs an empty text selection, which `Selection.atEnd()` gives here.
  const doc = schema.node('doc', null, [schema.node('paragraph', null, schema.text(text))])
  expect(mentionText(EditorState.create({ doc, selection: Selection.atEnd(doc) }))?.text).toBe(wanted)
})
