import { itemKey, type TagInputItem } from '@/core/people/recipients.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { sameValue } from '@/ui/inputs/sameValue.ts'
import { joinBlocks } from './joinBlocks.ts'

/** Fields that mean something only together, such as who may read and which of them. */
export interface Topic {
  /** Where one of these was changed by one and anything of the topic by the other, one of the two holds as a whole. */
  leads: string[]
  /** These join by themselves otherwise. */
  rest?: string[]
}

/** A value that two people can change piece by piece. */
export interface Pieces {
  of: (value: unknown) => string[]
  /** Puts them together again, as the value that she has. */
  whole: (pieces: string[], hers: unknown) => unknown
}

export interface Rules {
  topics?: Topic[]
  /** What must not vanish unasked: words and times. For all else the later save holds. */
  matters: (name: string) => boolean
  /** Only one can be chosen there, though it stands in a list. */
  isSingle: (name: string) => boolean
  /** How a long text or a list is taken apart; nothing for what is neither. */
  piecesOf: (name: string, value: unknown) => Pieces | undefined
  /** What the app itself writes into some fields, by what stands in the others: nobody has changed that. */
  workedOut?: (values: AnyValues) => AnyValues
}

/** What both have changed, each in another way. */
export interface Question {
  names: string[]
  /** What it becomes, with all that was joined. */
  versions: { mine: AnyValues; theirs: AnyValues; both?: AnyValues }
  /** What goes against each other in it. */
  rivals: { mine: AnyValues; theirs: AnyValues }
}

/** People, groups, tags, or the values of choices. */
type Item = TagInputItem | string
const isItem = (one: unknown) => typeof one === 'string' || (one instanceof Object && 'type' in one && 'ID' in one)
const isItems = (value: unknown): value is Item[] => Array.isArray(value) && value.every(isItem)
const keyOf = (item: Item) => (typeof item === 'string' ? item : itemKey(item))

/** Who was added is in, who was taken off is out. */
function joinItems(former: Item[], hers: Item[], theirs: Item[]): Item[] {
  const keysOf = (items: Item[]) => new Set(items.map(keyOf))
  const [before, own, others] = [former, hers, theirs].map(keysOf) as [Set<string>, Set<string>, Set<string>]
  return [
    ...theirs.filter(item => own.has(keyOf(item)) || !before.has(keyOf(item))),
    ...hers.filter(item => !others.has(keyOf(item)) && !before.has(keyOf(item))),
  ]
}

const pick = (values: AnyValues, names: string[]): AnyValues =>
  Object.fromEntries(names.flatMap(name => (name in values ? [[name, values[name]]] : [])))

/** Without what the app itself has written there. */
function said(values: AnyValues, { workedOut }: Rules): AnyValues {
  const own = workedOut?.(values) ?? {}
  const isOwn = (name: string) => name in own && sameValue(own[name], values[name])
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, isOwn(name) ? undefined : value]))
}

/**
 * What becomes of an entry that two have changed: `former` is what it held when she began, as far as that is known. What
 * she hasn't touched follows, what they haven't touched stays hers, and what goes against each other is a question. Until
 * that is answered hers stands there.
 */
export function join(before: AnyValues, now: AnyValues, meanwhile: AnyValues, rules: Rules) {
  const [former, hers, theirs] = [before, now, meanwhile].map(side => said(side, rules)) as [
    AnyValues,
    AnyValues,
    AnyValues,
  ]
  const values: AnyValues = {}
  const questions: Question[] = []
  const isIn = (name: string) => name in theirs && name in hers
  const isSame = (name: string) => sameValue(hers[name], theirs[name])
  const hasChanged = (side: AnyValues) => (name: string) => !(name in former) || !sameValue(former[name], side[name])

  function ask(names: string[]) {
    const versions = { mine: pick(now, names), theirs: pick(meanwhile, names) }
    questions.push({ names, versions, rivals: versions })
    Object.assign(values, pick(hers, names))
  }

  function joinPieces(name: string, pieces: Pieces) {
    const own = hers[name]
    const before = name in former ? (former[name] ? pieces.of(former[name]) : []) : undefined
    const { rivals, ...joined } = joinBlocks(before, pieces.of(own), pieces.of(theirs[name]))
    const as = (those: string[]) => ({ [name]: pieces.whole(those, own) })
    const [mine, other] = [as(joined.mine), as(joined.theirs)]
    if (!rivals.mine.length && !rivals.theirs.length) return void Object.assign(values, mine)
    const canBeBoth = rivals.mine.length && rivals.theirs.length
    questions.push({
      names: [name],
      versions: { mine, theirs: other, ...(canBeBoth && { both: as(joined.both) }) },
      rivals: { mine: as(rivals.mine), theirs: as(rivals.theirs) },
    })
    values[name] = own
  }

  function joinOne(name: string) {
    const [before, own, other] = [former[name], hers[name], theirs[name]]
    if (isSame(name) || !hasChanged(hers)(name)) return void (values[name] = other)
    if (!hasChanged(theirs)(name)) return void (values[name] = own)
    if (isItems(own) && isItems(other) && !rules.isSingle(name)) {
      return void (values[name] = joinItems(isItems(before) ? before : [], own, other))
    }
    const pieces = rules.piecesOf(name, own)
    if (pieces && rules.piecesOf(name, other)) return joinPieces(name, pieces)
    if (rules.matters(name)) ask([name])
    else values[name] = own
  }

  const inTopics = new Set<string>()
  for (const { leads, rest = [] } of rules.topics ?? []) {
    // With another type, the other's entry may no longer have what she has filled in.
    const names = [...leads, ...rest].filter(name => name in hers && (name in theirs || name in former))
    const shared = names.filter(isIn)
    names.forEach(name => inTopics.add(name))
    const [own, other] = [names.filter(hasChanged(hers)), shared.filter(hasChanged(theirs))]
    const isLed = leads.some(name => own.includes(name) || other.includes(name))
    if (isLed && own.length && other.length && !shared.every(isSame)) ask(names)
    else shared.forEach(joinOne)
  }
  Object.keys(hers)
    .filter(name => isIn(name) && !inTopics.has(name))
    .forEach(joinOne)
  const told = Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
  const all = { ...now, ...told }
  const own = rules.workedOut?.(all) ?? {}
  for (const name of Object.keys(values)) if (!(name in told)) all[name] = name in own ? own[name] : values[name]
  return { values: all, questions }
}
