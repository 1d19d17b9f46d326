import type { Content } from 'pdfmake/interfaces.js'
import { byScript, type Run } from './fonts.ts'

const containers = new Set(['stack', 'columns', 'ul', 'ol', 'body'])

/** What fits into no line is cut there sign by sign, which takes minutes with a word as long as a book. */
const withBreaks = (words: string) => words.replace(/\S{100}(?=\S)/g, '$&\u200b')

const inLines = (run: Run): Run =>
  typeof run === 'string' ? withBreaks(run) : { ...run, text: withBreaks(String(run.text)) }
const written = (runs: Run[]) => runs.map(inLines).flatMap(byScript)

function ready(node: unknown): unknown {
  if (typeof node === 'string') return { text: written([node]) }
  if (Array.isArray(node)) return node.map(ready)
  if (typeof node !== 'object' || node === null) return node
  const parts = Object.entries(node).map(([name, value]): [string, unknown] => {
    if (name === 'text') return [name, written(Array.isArray(value) ? (value as Run[]) : [String(value)])]
    if (name === 'table') return [name, { dontBreakRows: true, ...(ready(value) as object) }]
    return [name, containers.has(name) ? ready(value) : value]
  })
  return Object.fromEntries(parts)
}

/**
 * Content as paper takes it. Names of people and places come in any script, whatever the language of the page; and a row
 * that went on over its end would leave the other cells empty there.
 */
export const printable = (content: Content[]) => ready(content) as Content[]
