import { isDeepStrictEqual } from 'node:util'

type Parts = Record<string, unknown>
const hasParts = (value: unknown): value is Parts =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** These say something only together. */
const pairs = [
  ['locationID', 'locExtra'],
  ['categoryID', 'catExtra'],
  ['escalationType', 'escalationTime'],
]

/**
 * What another day says, after somebody has changed one from `before` to `now`: it takes over only what she has changed, and
 * keeps what it says otherwise than that one did. Where none of `all` the others said the same as that one, it was that one
 * which stood apart, and they take it over. In a list, such as people, who was added is in, and who was taken off is out.
 */
export function takeOver<Value>(own: Value, before: Value, now: Value, all: Value[]): Value
export function takeOver(own: unknown, before: unknown, now: unknown, all: unknown[]): unknown {
  if (isDeepStrictEqual(before, now)) return own
  if (Array.isArray(own) && Array.isArray(before) && Array.isArray(now)) {
    const kept = own.filter(one => now.includes(one) || !before.includes(one))
    return [...kept, ...now.filter(one => !before.includes(one) && !kept.includes(one))]
  }
  if (!hasParts(own) || !hasParts(now)) {
    const isOwn = !isDeepStrictEqual(own, before) && all.some(one => isDeepStrictEqual(one, before))
    return isOwn ? own : now
  }
  const partsOf = (value: unknown) => (hasParts(value) ? value : {})
  const [former, others] = [partsOf(before), all.map(partsOf)]
  const renewed = Object.fromEntries(
    Object.keys({ ...own, ...now }).map(name => [
      name,
      takeOver(
        own[name],
        former[name],
        now[name],
        others.map(one => one[name]),
      ),
    ]),
  )
  for (const pair of pairs.filter(([name]) => name! in renewed)) {
    const said = (value: Parts) => JSON.stringify(pair.map(name => value[name]))
    const isKept = takeOver(said(own), said(former), said(now), others.map(said)) === said(own)
    for (const name of pair) renewed[name] = (isKept ? own : now)[name]
  }
  return renewed
}
