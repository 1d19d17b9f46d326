import { signInClient } from './client.ts'
import { median, type Hotel, type Row } from './harness.ts'

const words = 'drips|214|Müller|lamp 30|no picture|breakfast|#1234|anna|conf|towels 412|agreed|Kartoffel'.split('|')

/** Measures searches in 100,000 entries, for a user who may read most of them and for one who may read few. */
export async function search({ address }: Hotel): Promise<Row[]> {
  const rows: Row[] = []
  for (const name of ['admin', 'reception']) {
    const { timeRequest } = await signInClient(address, name)
    const times: number[] = []
    for (let round = 0; round < 10; round++) {
      for (const q of words) times.push(await timeRequest('POST', 'sphinxSearch.json', { q, sort: 'relevance' }))
    }
    rows.push({ what: `Search in 100,000 entries, as ${name}`, measured: median(times), limit: 50, unit: 'ms' })
  }
  return rows
}
