import type { FastifyInstance } from 'fastify'
import { completion } from './completion.ts'
import { doneTimes } from './doneTimes.ts'
import { nodes } from './nodes.ts'
import { overTime } from './overTime.ts'
import { byPriority } from './priorities.ts'
import { states } from './states.ts'
import { unreadable } from './unreadableCount.ts'
import { wordsExports } from './freeTextExport.ts'

/** Routes for charts about tasks, repairs, guest requests and custom tools. */
export function entryCharts(app: FastifyInstance) {
  overTime(app)
  byPriority(app)
  doneTimes(app)
  states(app)
  nodes(app)
  wordsExports(app)
  completion(app)
  unreadable(app)
}
