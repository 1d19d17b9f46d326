import { itemKey, type TagInputItem } from '@/core/people/recipients.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { sameValue } from '@/ui/inputs/serializeValue.ts'
import { mergeBlocks } from './mergeBlocks.ts'

/**
 * Fields that only make sense together. Example: `{ leads: ['public'], rest: ['readers'] }`, where `public` says
 * whether everybody may read the entry, or only its `readers`:
 *
 * | One user changes | the other changes     | Result                                                         |
 * | ---------------- | --------------------- | -------------------------------------------------------------- |
 * | `public`         | `public` or `readers` | one conflict: the user takes both fields from the same version |
 * | `readers`        | `readers`             | no lead has changed, so `readers` is merged like other fields  |
 * | any              | nothing               | the changed values                                             |
 */
export interface Topic {
  /** The fields that determine the meaning of those in `rest`. */
  leads: string[]
  /** The fields that depend on `leads`. */
  rest?: string[]
}

/** Splits a value, such as a long text, into blocks that can be merged separately. */
export interface BlockFormat {
  split: (value: unknown) => string[]
  /** Joins blocks to a value again, based on the user's own value. */
  build: (blocks: string[], ours: unknown) => unknown
}

/**
 * How to merge each field of an entry. The first row that applies wins:
 *
 * | Field                                           | Result                                                      |
 * | ----------------------------------------------- | ----------------------------------------------------------- |
 * | in a topic that both users have changed         | one conflict for the topic, if one of its leads has changed |
 * | changed by one user, or by both in the same way | the changed value                                           |
 * | list of users, groups, tags or options          | with all added items, without all removed ones              |
 * | rich text, checklist                            | merged by paragraph or question: a conflict only where both |
 * |                                                 | have changed the same one                                   |
 * | text, date, time (`needsDecision`)              | conflict                                                    |
 * | any other, such as a priority                   | the value of this user, because their save is the later one |
 *
 * If the previous value of a field isn't known, it counts as changed by both.
 */
export interface MergeRules {
  topics?: Topic[]
  /**
   * Whether the user has to choose a version if both they and somebody else have changed this field, because neither
   * value may get lost.
   */
  needsDecision: (name: string) => boolean
  /** Whether the user can select only one item, although the value is a list. */
  isSingle: (name: string) => boolean
  /** Returns how to split a long text or a list into blocks. Undefined for other values. */
  blockFormatOf: (name: string, value: unknown) => BlockFormat | undefined
  /** Returns the values that the app derives from other fields. They are never in conflict. */
  derivedValues?: (values: AnyValues) => AnyValues
}

/** A conflict: the user and somebody else have changed these fields in different ways. */
export interface FieldConflict {
  names: string[]
  /**
   * The values to choose from, including everything that could be merged. `both` combines the two versions, if that is
   * possible.
   */
  versions: { mine: AnyValues; theirs: AnyValues; both?: AnyValues }
  /** Only the conflicting parts of both versions. */
  conflicting: { mine: AnyValues; theirs: AnyValues }
}

/** An item of a list that can be merged: a user, a group, a tag, or a selected option. */
type Item = TagInputItem | string
const isItem = (value: unknown) =>
  typeof value === 'string' || (value instanceof Object && 'type' in value && 'ID' in value)
const isItems = (value: unknown): value is Item[] => Array.isArray(value) && value.every(isItem)
const keyOf = (item: Item) => (typeof item === 'string' ? item : itemKey(item))

/** Merges two versions of a list: keeps what either user has added, and drops what either has removed. */
function mergeItems(base: Item[], ours: Item[], theirs: Item[]): Item[] {
  const baseKeys = new Set(base.map(keyOf))
  const ourKeys = new Set(ours.map(keyOf))
  const theirKeys = new Set(theirs.map(keyOf))

  const removedByUs = (item: Item) => baseKeys.has(keyOf(item)) && !ourKeys.has(keyOf(item))
  const addedOnlyByUs = (item: Item) => !baseKeys.has(keyOf(item)) && !theirKeys.has(keyOf(item))
  return [...theirs.filter(item => !removedByUs(item)), ...ours.filter(addedOnlyByUs)]
}

/** Returns the values of these fields. Fields without a value are left out. */
function pick(values: AnyValues, names: string[]): AnyValues {
  const existingNames = names.filter(name => name in values)
  return Object.fromEntries(existingNames.map(name => [name, values[name]]))
}

/** Sets derived values to undefined, so that they never count as changed. */
function withoutDerived(values: AnyValues, { derivedValues }: MergeRules): AnyValues {
  const derived = derivedValues?.(values) ?? {}
  const result = { ...values }
  for (const name of Object.keys(values)) {
    const isDerived = name in derived && sameValue(derived[name], values[name])
    if (isDerived) result[name] = undefined
  }
  return result
}

/** Returns the form's values with the merged ones. Calculates derived values again: the merge leaves them undefined. */
function applyMergedValues(formValues: AnyValues, merged: AnyValues, { derivedValues }: MergeRules): AnyValues {
  const values = { ...formValues }
  for (const [name, value] of Object.entries(merged)) {
    if (value !== undefined) values[name] = value
  }
  const derived = derivedValues?.(values) ?? {}
  for (const [name, value] of Object.entries(merged)) {
    if (value === undefined) values[name] = derived[name]
  }
  return values
}

/**
 * Merges an entry that two users have changed, by the rules above. `before` contains the values that this user started
 * with, as far as they are known, `now` those in their form, and `meanwhile` those that the other user has saved. In
 * the returned `values`, fields with a conflict keep the value of this user.
 */
export function threeWayMerge(before: AnyValues, now: AnyValues, meanwhile: AnyValues, rules: MergeRules) {
  const base = withoutDerived(before, rules)
  const ours = withoutDerived(now, rules)
  const theirs = withoutDerived(meanwhile, rules)
  const values: AnyValues = {}
  const conflicts: FieldConflict[] = []
  const isInBoth = (name: string) => name in theirs && name in ours
  const isSame = (name: string) => sameValue(ours[name], theirs[name])
  const haveWeChanged = (name: string) => !(name in base) || !sameValue(base[name], ours[name])
  const haveTheyChanged = (name: string) => !(name in base) || !sameValue(base[name], theirs[name])

  function addConflict(names: string[]) {
    const versions = { mine: pick(now, names), theirs: pick(meanwhile, names) }
    conflicts.push({ names, versions, conflicting: versions })
    Object.assign(values, pick(ours, names))
  }

  /**
   * Merges a text or a checklist block by block. If both users have changed the same block, adds a conflict and keeps
   * the user's own value.
   */
  function mergeBlocksOf(name: string, format: BlockFormat) {
    const merged = mergeBlocks(baseBlocksOf(name, format), format.split(ours[name]), format.split(theirs[name]))
    const { conflicting } = merged
    const hasConflict = conflicting.mine.length > 0 || conflicting.theirs.length > 0
    if (!hasConflict) {
      values[name] = format.build(merged.mine, ours[name])
      return
    }

    const fieldWith = (blocks: string[]) => ({ [name]: format.build(blocks, ours[name]) })
    const versions: FieldConflict['versions'] = { mine: fieldWith(merged.mine), theirs: fieldWith(merged.theirs) }
    // If one user has removed what the other has changed, there is nothing to combine.
    if (conflicting.mine.length && conflicting.theirs.length) versions.both = fieldWith(merged.both)
    conflicts.push({
      names: [name],
      versions,
      conflicting: { mine: fieldWith(conflicting.mine), theirs: fieldWith(conflicting.theirs) },
    })
    values[name] = ours[name]
  }

  /** Returns the blocks that a field had before both edits, or undefined if that isn't known. */
  function baseBlocksOf(name: string, format: BlockFormat): string[] | undefined {
    if (!(name in base)) return undefined
    return base[name] ? format.split(base[name]) : []
  }

  function mergeField(name: string) {
    if (isSame(name) || !haveWeChanged(name)) values[name] = theirs[name]
    else if (!haveTheyChanged(name)) values[name] = ours[name]
    else mergeChangedByBoth(name)
  }

  function mergeChangedByBoth(name: string) {
    const ourValue = ours[name]
    const theirValue = theirs[name]
    if (isItems(ourValue) && isItems(theirValue) && !rules.isSingle(name)) {
      const baseValue = base[name]
      values[name] = mergeItems(isItems(baseValue) ? baseValue : [], ourValue, theirValue)
      return
    }
    const format = rules.blockFormatOf(name, ourValue)
    if (format && rules.blockFormatOf(name, theirValue)) return mergeBlocksOf(name, format)
    if (rules.needsDecision(name)) return addConflict([name])
    values[name] = ourValue
  }

  /** Merges the fields of a topic, or adds one conflict for all of them. Returns their names. */
  function mergeTopic({ leads, rest = [] }: Topic): string[] {
    // If the other user has changed the type, their entry may lack fields that this user has filled in.
    const names = [...leads, ...rest].filter(name => name in ours && (name in theirs || name in base))
    const namesInBoth = names.filter(isInBoth)
    const changedByUs = names.filter(haveWeChanged)
    const changedByThem = namesInBoth.filter(haveTheyChanged)

    const haveBothChanged = changedByUs.length > 0 && changedByThem.length > 0
    const hasLeadChanged = leads.some(name => changedByUs.includes(name) || changedByThem.includes(name))
    if (haveBothChanged && hasLeadChanged && !namesInBoth.every(isSame)) addConflict(names)
    else namesInBoth.forEach(mergeField)
    return names
  }

  const namesInTopics = new Set((rules.topics ?? []).flatMap(mergeTopic))
  const otherNames = Object.keys(ours).filter(name => isInBoth(name) && !namesInTopics.has(name))
  otherNames.forEach(mergeField)
  return { values: applyMergedValues(now, values, rules), conflicts }
}
