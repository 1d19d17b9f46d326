import type { Content } from 'pdfmake/interfaces.js'
import { byScript, type Run } from './fonts.ts'

const containers = new Set(['stack', 'columns', 'ul', 'ol', 'body'])

function ready(node: unknown): unknown {
  if (typeof node === 'string') return { text: byScript(node) }
  if (Array.isArray(node)) return node.map(ready)
  if (typeof node !== 'object' || node === null) return node
  const parts = Object.entries(node).map(([name, value]): [string, unknown] => {
    if (name === 'text') return [name, (Array.isArray(value) ? (value as Run[]) : [String(value)]).flatMap(byScript)]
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
