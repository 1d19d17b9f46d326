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
 * keeps what it says otherwise than that one did. In a list, such as people, who was added is in, and who was taken off is out.
 */
export function takeOver<Value>(own: Value, before: Value, now: Value): Value
export function takeOver(own: unknown, before: unknown, now: unknown): unknown {
  if (isDeepStrictEqual(before, now)) return own
  if (Array.isArray(own) && Array.isArray(before) && Array.isArray(now)) {
    const kept = own.filter(one => now.includes(one) || !before.includes(one))
    return [...kept, ...now.filter(one => !before.includes(one) && !kept.includes(one))]
  }
  if (!hasParts(own) || !hasParts(now)) return isDeepStrictEqual(own, before) ? now : own
  const former = hasParts(before) ? before : {}
  const isOwn = (name: string) => !isDeepStrictEqual(own[name], former[name])
  const kept = new Set(pairs.filter(pair => pair.some(isOwn)).flat())
  return Object.fromEntries(
    Object.keys({ ...own, ...now }).map(name => [
      name,
      kept.has(name) ? own[name] : takeOver(own[name], former[name], now[name]),
    ]),
  )
}
