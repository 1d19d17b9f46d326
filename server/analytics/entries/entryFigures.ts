import { inPieces } from '../../core/aside/aside.ts'
import type { Database } from '../../core/data/database.ts'
import type { Figure, FigureSource, Span, Sums } from '../figure.ts'
import { cameUp, countEntries, resolutionTime, wereDone } from './countedEntries.ts'
import { familyOf } from './families.ts'

const counted = {
  created: 'Entries that came up on a day',
  done: 'Entries that were done on a day',
  resolutionTime: 'Seconds that the entries took which were done on a day',
}
type Counted = keyof typeof counted

/** A key names its family and what is counted of it: "REPAIR_done_total". */
function readKey(key: string): { type: string; what: Counted } | undefined {
  const [, type, what] = /^(.+)_(created|done|resolutionTime)_total$/.exec(key) ?? []
  return type ? { type, what: what as Counted } : undefined
}

/** Who brought an entry to its end: the last one to say that it is done, or of whom that was said. */
const doer = `(SELECT coalesce(userID, createrID) FROM taskHistory
  WHERE taskHistory.eventID = entry.eventID AND action = 'do' ORDER BY ID DESC LIMIT 1)`

type Row = Partial<Record<Counted, number>> & { ID: number | null }

const queries = (createrID: string, doerID: string) => ({
  created: `SELECT ${createrID} AS ID, count(*) AS created FROM ${cameUp} AS entry GROUP BY 1`,
  done: `SELECT ${doerID} AS ID, count(*) AS done, sum(${resolutionTime}) AS resolutionTime
    FROM ${wereDone} AS entry GROUP BY 1`,
})
const byQuorl = queries('quorlID', 'quorlID')
const byPerson = queries('createrID', doer)

const hotelsAtOnce = 20

async function sumUp(db: Database, keys: string[], quorlIDs: number[], span: Span, select: typeof byQuorl) {
  const sums: Sums = new Map()
  for (const [type, own] of Map.groupBy(keys, key => readKey(key)!.type)) {
    const lists = [familyOf(db, type)!.list.list]
    const wanted = new Map(own.map(key => [readKey(key)!.what, key]))
    const rows: Row[] = []
    for (const query of new Set([...wanted.keys()].map(what => select[what === 'created' ? 'created' : 'done']))) {
      for await (const few of inPieces(quorlIDs, hotelsAtOnce)) {
        rows.push(...countEntries<Row>(db, { quorlIDs: few, lists, span }, query))
      }
    }
    for (const { ID, ...counts } of rows) {
      if (ID === null) continue
      const figures = sums.get(ID) ?? {}
      for (const [what, key] of wanted) if (counts[what] !== undefined) figures[key] = counts[what]
      sums.set(ID, figures)
    }
  }
  return sums
}

/** Who has none of the entries has nought of them; only times are unknown then. */
function withNoughts(sums: Sums, keys: string[], IDs: Iterable<number>): Sums {
  const counts = keys.filter(key => readKey(key)!.what !== 'resolutionTime')
  const noughts = Object.fromEntries(counts.map(key => [key, 0]))
  return new Map([...IDs].map(ID => [ID, { ...noughts, ...sums.get(ID) }]))
}

/** What became of tasks, repairs, guest requests and the entries of a hotel's own tools. */
export const entryFigures: FigureSource = {
  figureOf(key, db): Figure | undefined {
    const { type, what } = readKey(key) ?? {}
    const family = type && familyOf(db, type)
    return family && what ? { means: counted[what], tool: family.tool, byPerson: true } : undefined
  },
  ofQuorls: async (db, keys, quorlIDs, span) =>
    withNoughts(await sumUp(db, keys, quorlIDs, span, byQuorl), keys, quorlIDs),
  async ofPeople(db, keys, quorlID, span) {
    const sums = await sumUp(db, keys, [quorlID], span, byPerson)
    return withNoughts(sums, keys, sums.keys())
  },
}
