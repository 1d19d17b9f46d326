import { parentPort } from 'node:worker_threads'

// Both libraries are large, and few people print.
const crafts = {
  makePdf: async () => (await import('./pdf.ts')).makePdf,
  makeListPdf: async () => (await import('./pdf.ts')).makeListPdf,
  makeSheet: async () => (await import('./spreadsheet.ts')).makeSheet,
}

let parts: never[] = []

/** Parts come until the name of what is to be made of them. */
parentPort!.on('message', async (sent: never[] | { name: keyof typeof crafts; settings: never }) => {
  if (Array.isArray(sent)) return void parts.push(...sent)
  const make = await crafts[sent.name]()
  const file = await make(sent.settings, parts)
  parts = []
  parentPort!.postMessage(file)
})
