import type { FigureSource, Sums } from '../figure.ts'

const words = /^(.+)_(created|done)_total$/

/** What became of tasks, repairs, guest requests and the entries of a hotel's own tools. */
export const entryFigures: FigureSource = {
  figureOf: key => (words.test(key) ? { means: 'Entries created or done on a day', tool: 'tasks2' } : undefined),
  ofQuorls: (): Sums => new Map(),
  ofPeople: (): Sums => new Map(),
}
