import { isDeepStrictEqual } from 'node:util'

type Parts = Record<string, unknown>
const hasParts = (value: unknown): value is Parts =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const partsOf = (value: unknown): Parts => (hasParts(value) ? value : {})

/** Fields that are merged as one value. */
const pairs: [string, string][] = [
  ['locationID', 'locExtra'],
  ['categoryID', 'catExtra'],
  ['escalationType', 'escalationTime'],
]

/**
 * Three-way merge. A user has changed one occurrence from `before` to `after`, together with all later ones. Returns the
 * new value for one of these, whose value is `current`:
 *
 * | Value                                                  | Result                                          |
 * | ------------------------------------------------------ | ----------------------------------------------- |
 * | wasn't changed                                         | `current`                                       |
 * | was changed, and `current` is like `before`            | `after`                                         |
 * | was changed, but `current` had been changed alone      | `current`                                       |
 * | was changed, and only the edited one had another value | `after`                                         |
 * | is a list, such as recipients                          | `current`, with the same additions and removals |
 * | is an object, such as the whole content                | merged field by field                           |
 *
 * `others` are the values of all other occurrences. If one of them is like `before`, that was the regular value.
 */
export function mergeChange<Value>(current: Value, before: Value, after: Value, others: Value[]): Value
export function mergeChange(current: unknown, before: unknown, after: unknown, others: unknown[]): unknown {
  if (isDeepStrictEqual(before, after)) return current
  if (Array.isArray(current) && Array.isArray(before) && Array.isArray(after)) return mergeLists(current, before, after)
  if (hasParts(current) && hasParts(after)) return mergeParts(current, partsOf(before), after, others.map(partsOf))

  const isRegular = isDeepStrictEqual(current, before)
  const wasChangedAlone = !isRegular && others.some(other => isDeepStrictEqual(other, before))
  return wasChangedAlone ? current : after
}

/** Adds to a list what was added between `before` and `after`, and removes what was removed. */
function mergeLists(current: unknown[], before: unknown[], after: unknown[]): unknown[] {
  const remaining = current.filter(item => after.includes(item) || !before.includes(item))
  const added = after.filter(item => !before.includes(item) && !remaining.includes(item))
  return [...remaining, ...added]
}

/** Merges an object field by field. */
function mergeParts(current: Parts, before: Parts, after: Parts, others: Parts[]): Parts {
  const merged: Parts = {}
  for (const name of Object.keys({ ...current, ...after })) {
    const otherValues = others.map(other => other[name])
    merged[name] = mergeChange(current[name], before[name], after[name], otherValues)
  }
  for (const pair of pairs) {
    if (!(pair[0] in merged)) continue
    // Merge the two fields as one text, so that both come from the same object.
    const textOf = (parts: Parts) => JSON.stringify(pair.map(name => parts[name]))
    const text = mergeChange(textOf(current), textOf(before), textOf(after), others.map(textOf))
    const source = text === textOf(current) ? current : after
    for (const name of pair) merged[name] = source[name]
  }
  return merged
}
