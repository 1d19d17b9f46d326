import { isDeepStrictEqual } from 'node:util'

type Parts = Record<string, unknown>
const hasParts = (value: unknown): value is Parts =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Fields that are merged as one value. */
const pairs = [
  ['locationID', 'locExtra'],
  ['categoryID', 'catExtra'],
  ['escalationType', 'escalationTime'],
]

/**
 * Three-way merge. A user has changed one occurrence from `before` to `now`, together with all later ones. Returns the
 * new value for one of these, whose value is `own`:
 *
 * | Value                                                  | Result                                      |
 * | ------------------------------------------------------ | ------------------------------------------- |
 * | wasn't changed                                         | `own`                                       |
 * | was changed, and `own` is like `before`                | `now`                                       |
 * | was changed, but `own` had been changed alone          | `own`                                       |
 * | was changed, and only the edited one had another value | `now`                                       |
 * | is a list, such as recipients                          | `own`, with the same additions and removals |
 * | is an object, such as the whole content                | merged field by field                       |
 *
 * `all` are the values of all other occurrences. If one of them is like `before`, that was the regular value.
 */
export function mergeChange<Value>(own: Value, before: Value, now: Value, all: Value[]): Value
export function mergeChange(own: unknown, before: unknown, now: unknown, all: unknown[]): unknown {
  if (isDeepStrictEqual(before, now)) return own
  if (Array.isArray(own) && Array.isArray(before) && Array.isArray(now)) {
    const kept = own.filter(item => now.includes(item) || !before.includes(item))
    return [...kept, ...now.filter(item => !before.includes(item) && !kept.includes(item))]
  }
  if (!hasParts(own) || !hasParts(now)) {
    const isOwn = !isDeepStrictEqual(own, before) && all.some(other => isDeepStrictEqual(other, before))
    return isOwn ? own : now
  }
  const partsOf = (value: unknown) => (hasParts(value) ? value : {})
  const [previous, others] = [partsOf(before), all.map(partsOf)]
  const renewed = Object.fromEntries(
    Object.keys({ ...own, ...now }).map(name => [
      name,
      mergeChange(
        own[name],
        previous[name],
        now[name],
        others.map(other => other[name]),
      ),
    ]),
  )
  for (const pair of pairs.filter(([name]) => name! in renewed)) {
    const textOf = (value: Parts) => JSON.stringify(pair.map(name => value[name]))
    const isKept = mergeChange(textOf(own), textOf(previous), textOf(now), others.map(textOf)) === textOf(own)
    for (const name of pair) renewed[name] = (isKept ? own : now)[name]
  }
  return renewed
}
