import type { Content } from 'pdfmake/interfaces.js'
import { splitByFont, type TextRun } from './fonts.ts'

const containers = new Set(['stack', 'columns', 'ul', 'ol', 'body'])

/**
 * Inserts break points into very long words. Without them, pdfmake breaks such a word character by character, which can
 * take minutes.
 */
const breakLongWords = (words: string) => words.replace(/\S{100}(?=\S)/g, '$&\u200b')

const breakRun = (run: TextRun): TextRun =>
  typeof run === 'string' ? breakLongWords(run) : { ...run, text: breakLongWords(String(run.text)) }
const toRuns = (runs: TextRun[]) => runs.map(breakRun).flatMap(splitByFont)

function prepareNode(node: unknown): unknown {
  if (typeof node === 'string') return { text: toRuns([node]) }
  if (Array.isArray(node)) return node.map(prepareNode)
  if (typeof node !== 'object' || node === null) return node
  return Object.fromEntries(Object.entries(node).map(([name, value]) => [name, prepareField(name, value)]))
}

function prepareField(name: string, value: unknown): unknown {
  if (name === 'text') return toRuns(Array.isArray(value) ? (value as TextRun[]) : [String(value)])
  if (name === 'table') return { dontBreakRows: true, ...(prepareNode(value) as object) }
  // All other fields are settings, such as widths and colours.
  return containers.has(name) ? prepareNode(value) : value
}

/**
 * Prepares content for pdfmake. Picks a font for each script, since names can be in any language, and keeps table rows
 * on one page, since the rest of a split row would have empty cells.
 */
export const preparePdfContent = (content: Content[]) => prepareNode(content) as Content[]
