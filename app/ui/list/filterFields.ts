import { getDateFromText, getDateText, getTimeStamp, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { entryType } from '@/core/house/entryTypes.ts'
import { lazyComponent } from '@/core/pages/lazy.ts'
import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { today } from '@/core/timeZones/today.ts'
import type { TreeQuestions } from '@/core/house/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Choice, FormField } from '../forms/formFields.ts'

// Loaded with the sheet that draws it.
const TimespanInput = lazyComponent(() => import('./TimespanInput.vue'))

/** What a list is narrowed by, in the form of the address and of the request: a text for each parameter. */
export type Texts = Record<string, string>

/** How the sheet asks for a filter: any input of a form, the value in it, and what a new value changes. */
interface FilterInput<Value = unknown> {
  field: FormField
  value: Value
  /** The parameters with their new texts, also those of other filters that depend on this one. */
  write(value: Value): Texts
}

/**
 * One filter of a list, declared once: its place in the address, in the request, in the sheet, in the line that sums the
 * filters up and in saved sets follow from it.
 */
export interface FilterField {
  /** Its parameters, each with the text that stands for an absent one. */
  params: Texts
  /** Nothing for what is chosen elsewhere on the screen, or has nothing to choose. */
  input?(texts: Texts): FilterInput | undefined
  /** In a few words; nothing while it narrows nothing. */
  summary?(texts: Texts): string | undefined
  /** Whether a text of the address makes sense. One that doesn't counts as absent. */
  isReadable?(text: string): boolean
  /** What stands beside the filters, such as a search word: it is neither saved nor reset with them. */
  isApart?: true
  /** While it holds something, no other filter does. */
  isAlone?: true
  /** Writes a day, for parameters that hold one: it is saved counted from today, and so moves with the days. */
  writeDay?(day: Date): string
}

/** What else changes with a filter. */
type Also<Value> = (value: Value, texts: Texts) => Texts

interface Named {
  /** Its parameter in the address and in the request. */
  name: string
  label: string
}

interface ChoiceSettings extends Named {
  options: Choice<string>[] | ((texts: Texts) => Choice<string>[])
  otherwise?: string
  /** Keeps the answers in a list, also where they are few. */
  folded?: boolean
  /** Whether the answer is told with what narrows the list: only when it isn't the usual one, by default. */
  told?: 'always' | 'never'
  also?: Also<string>
}

const inSight = 8

/** One of several. Up to eight are all in sight. */
export function choice({ name, label, options, otherwise = '', folded, told, also }: ChoiceSettings): FilterField {
  const optionsFor = (texts: Texts) => (typeof options === 'function' ? options(texts) : options)
  return {
    params: { [name]: otherwise },
    input(texts) {
      const offered = optionsFor(texts)
      if (offered.length < 2) return undefined
      const type = folded || offered.length > inSight ? 'choice' : 'radio'
      return {
        field: { name, type, label, options: offered },
        value: texts[name],
        write: (value: string) => ({ [name]: value, ...also?.(value, texts) }),
      }
    },
    summary(texts) {
      if (told === 'never' || (texts[name] === otherwise && told !== 'always')) return undefined
      return optionsFor(texts).find(one => one.value === texts[name])?.label
    },
  }
}

/** The order of the list, which narrows nothing. */
export const order = (settings: Omit<ChoiceSettings, 'name' | 'told'>) =>
  choice({ ...settings, name: 'sort', told: 'never' })

/** Empties what is chosen from trees, which each quorl has of its own. */
export function withoutNodes(texts: Texts): Texts {
  const nodes = Object.keys(texts).filter(name => /ID$/i.test(name) && !/(user|group|quorl)ID$/i.test(name))
  return Object.fromEntries(nodes.map(name => [name, '']))
}

/** One quorl or all, of those that offer the product; nobody with a single one is asked. */
export function quorl(product?: string): FilterField {
  const places = membership.getSortedQuorls().filter(({ ID }) => !product || membership.hasProduct(product, ID))
  const options = places.map(({ ID, name }) => ({ value: String(ID), label: name }))
  return {
    ...choice({
      name: 'quorlID',
      label: lang.t('Quorl', 'home'),
      options: options.length > 1 ? [{ value: '', label: lang.t('All', 'tasks') }, ...options] : [],
      also: (_, texts) => ({ ...withoutNodes(texts), groupID: '' }),
    }),
    isReadable: text => options.some(({ value }) => value === text),
  }
}

/** Yes or no, "1" or "0" in the address. */
export const flag = ({ name, label, otherwise = false }: Named & { otherwise?: boolean }): FilterField => ({
  params: { [name]: otherwise ? '1' : '0' },
  input: texts => ({
    field: { name, type: 'flag', label },
    value: texts[name] === '1',
    write: (value: boolean) => ({ [name]: value ? '1' : '0' }),
  }),
  summary: texts => (texts[name] === '1' && !otherwise ? label : undefined),
})

export const text = ({ name, label }: Named): FilterField => ({
  params: { [name]: '' },
  input: texts => ({
    field: { name, type: 'text', label },
    value: texts[name],
    write: (value: string | number | null) => ({ [name]: String(value ?? '') }),
  }),
  summary: texts => texts[name] && `${label} ${texts[name]}`,
})

/** The search within a list. It goes by words alone. */
export const searchWords = (): FilterField => ({
  ...text({ name: 'search', label: lang.t('Search', 'tasks') }),
  summary: texts => texts.search && `${lang.t('Search', 'tasks')} "${texts.search}"`,
  isAlone: true,
})

interface PeriodSettings {
  label?: string
  /** The usual bounds, in days from today. */
  from?: number
  to?: number
  /** The server takes "@" with unix seconds in place of "DD.MM.YYYY". */
  inSeconds?: boolean
}

/** From one day to another, each of which may be left open. */
export function period({
  label = lang.t('Timespan:', 'tasks'),
  from,
  to,
  inSeconds,
}: PeriodSettings = {}): FilterField {
  const writeDay = (day: Date) => (inSeconds ? `@${toSeconds(day)}` : getDateText(day, '', true))
  const write = (time?: Date | number | null) => (time ? writeDay(toDate(time)!) : '')
  const read = (text?: string) => getTimeStamp(text) || null
  const inDays = (days?: number) => (days === undefined ? '' : writeDay(onDay(today() + days)))
  const usual = { periodStart: inDays(from), periodEnd: inDays(to) }
  return {
    params: usual,
    writeDay,
    isReadable: text => !text || Boolean(getDateFromText(text)),
    input: ({ periodStart, periodEnd }) => ({
      field: { name: 'period', type: 'own', label, component: TimespanInput },
      value: [read(periodStart), read(periodEnd)],
      write: ([start, end]: (number | null)[]) => ({ periodStart: write(start), periodEnd: write(end) }),
    }),
    summary({ periodStart, periodEnd }) {
      if (periodStart === usual.periodStart && periodEnd === usual.periodEnd) return undefined
      if (!periodStart && !periodEnd) return lang.t('All days', 'tasks')
      return [periodStart, periodEnd]
        .map(text => getDateText(read(text)))
        .join(' – ')
        .trim()
    },
  }
}

interface PersonSettings {
  label: string
  /** The parameters of a person and of a group. */
  names?: [person: string, group: string]
  /** A word of the entries' type: who is kept out of them isn't offered. */
  type: string
  also?: Also<TagInputItem | undefined>
}

/** A person or a group. */
export function person({ label, names = ['userID', 'groupID'], type, also }: PersonSettings): FilterField {
  const [userID, groupID] = names
  function chosen(texts: Texts): TagInputItem[] {
    const member = texts[userID] && quorls.getUser(texts[userID])
    if (member) return [{ type: 'user', ID: member.ID, name: member.name }]
    const group = texts[groupID] && quorls.getGroup(texts[groupID])
    return group ? [{ type: 'group', ID: group.ID, name: group.name }] : []
  }
  return {
    params: { [userID]: '', [groupID]: '' },
    input: texts => ({
      field: {
        name: userID,
        type: 'people',
        label,
        max: 1,
        includeInactive: true,
        groupsWithoutUsers: true,
        exclusionStates: [entryType(type)?.exclusion ?? []].flat(),
        hideExternalUserHint: true,
      },
      value: chosen(texts),
      write: ([item]: TagInputItem[]) => ({
        [userID]: item?.type === 'user' ? String(item.ID) : '',
        [groupID]: item?.type === 'group' ? String(item.ID) : '',
        ...also?.(item, texts),
      }),
    }),
    summary(texts) {
      if (texts[userID]) return people.fromName(texts[userID])
      const group = texts[groupID] && people.getGroup(texts[groupID])
      return group && [group.name, quorls.nameAmongOthers(group.quorlID)].filter(Boolean).join(' · ')
    },
  }
}

/** A node of a tree, with all below it. One that was deleted since narrows nothing. */
export const node = ({ name, label, tree }: Named & { tree: TreeQuestions }): FilterField => ({
  params: { [name]: '' },
  isReadable: ID => !ID || !tree.isKnown() || Boolean(tree.find(ID)),
  input: texts => ({
    field: { name, type: 'tree', label, tree, quorlID: texts.quorlID },
    value: texts[name] ? [tree.getSearchInputValue(texts[name]) ?? []].flat() : [],
    write: ([item]: TagInputItem[]) => ({ [name]: String(item?.ID ?? '') }),
  }),
  summary: texts => texts[name] && tree.find(texts[name])?.name,
})

interface GivenSettings extends Pick<FilterField, 'isReadable'> {
  /** Its parameters, without a value where nothing is chosen. */
  names: string[]
  label(texts: Texts): string
  /** In the line that sums the filters up. */
  summary(texts: Texts): string
}

/** What only an address chooses, such as that to which a chart leads. The sheet shows it while it holds, to take it away. */
export function given({ names, label, summary, isReadable }: GivenSettings): FilterField {
  const none = Object.fromEntries(names.map(name => [name, '']))
  const holds = (texts: Texts) => names.some(name => texts[name])
  return {
    params: none,
    isReadable,
    input: texts =>
      holds(texts)
        ? { field: { name: names[0]!, type: 'flag', label: label(texts) }, value: true, write: () => none }
        : undefined,
    summary: texts => (holds(texts) ? summary(texts) : undefined),
  }
}
