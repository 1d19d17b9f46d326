import type { TagInputItem } from '@/core/people/recipients.ts'
import type { TreeQuestions } from '@/core/house/trees.ts'
import type { Id } from '@api/common.ts'
import type { Component, MaybeRefOrGetter } from 'vue'
import type { SearchApi } from '../search/searchApi.ts'
import type { RecipientsOptions } from '../search/recipientsSearch.ts'
import type { ChosenPeriod } from '../inputs/PeriodInput.vue'

export interface Choice<Value = string | number | boolean | null> {
  value: Value
  label: string
}

interface Common<Value> {
  label: string
  hint?: string
  /** With words of its own for when it is missing. */
  required?: boolean | string
  disable?: boolean
  /** Says what is wrong with a value, beyond an empty one. */
  check?: (value: Value) => string | false | undefined
  /** Says a value that is more than a text, a number or a list of names. */
  inWords?: (value: Value) => string
  /** The server's words for what is wrong with this field, each with the text to show at it. */
  reasons?: Record<string, string>
}

/** The names under which the form's record holds values of a kind. */
type NameOf<Values, Value> = { [Name in keyof Values]-?: Values[Name] extends Value ? Name : never }[keyof Values] &
  string

type Field<Values, Value, Type extends string, Settings = unknown> = Common<Value> &
  Settings & { name: NameOf<Values, Value>; type: Type }

interface Picking {
  /** The most that can be chosen; one for a tree, else any number. */
  max?: number
  freetext?: boolean
  /** The title of the list of all. */
  headline?: string
}

/** A record of whose values nothing is known here. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type AnyValues = Record<string, any>

/** One input of a form: where its value stands in the form's record, and what it looks like. */
export type FormField<Values = AnyValues> =
  | Field<Values, string, 'text' | 'longText' | 'email' | 'tel', { maxlength?: number; autocomplete?: string }>
  | Field<Values, string, 'password', { autocomplete?: string }>
  | Field<Values, number | null, 'number', { min?: number; max?: number; step?: number; slider?: boolean }>
  | Field<Values, number, 'counter', { min: number; max: number }>
  | Field<Values, boolean, 'flag'>
  | Field<Values, string | number | boolean | null, 'choice', { options: Choice[] }>
  | Field<Values, string | number | boolean | null, 'radio', { options: Choice[]; isVertical?: boolean }>
  | Field<Values, (string | number)[], 'choices', { options: Choice<string | number>[] }>
  | Field<Values, number | null, 'time'>
  | Field<Values, number | null, 'date', { isPlanned?: boolean }>
  | Field<Values, number | null, 'datetime', { isPlanned?: boolean; usualMinute?: number; quorlID?: Id }>
  | Field<Values, ChosenPeriod, 'period', { names?: string[] }>
  | Field<Values, TagInputItem[], 'people', Picking & RecipientsOptions & { hideExternalUserHint?: boolean }>
  | Field<
      Values,
      TagInputItem[],
      'tree',
      Picking & { tree: TreeQuestions; quorlID?: Id | null; arrange?: SearchApi['arrange'] }
    >
  | Field<
      Values,
      TagInputItem[],
      'rooms' | 'quorls' | 'labels',
      Picking & { list: { ID: Id; name: string; color?: string }[] }
    >
  | Field<Values, TagInputItem[], 'tags', Picking & { known?: MaybeRefOrGetter<string[] | undefined> }>
  /** A component from elsewhere, such as a rich text or files. It takes label, error, hint, disable and v-model. */
  | Field<Values, unknown, 'own', { component: Component; settings?: object }>
  /** Drawn by the page, in the slot of this name. */
  | Field<Values, unknown, 'slot'>

/** Fields under a title of their own, which fold away unless something in them is wrong. */
export interface FormSection<Values = AnyValues> {
  section: string
  /** What is chosen in it, in a word or two. */
  summary?: string
  fields: (FormField<Values> | false)[]
  open?: boolean
}

/** What a form shows, from top to bottom. What is `false` is left out. */
export type FormEntry<Values = AnyValues> = FormField<Values> | FormSection<Values> | false

/** Paragraphs and line breaks alone are no text. */
const withoutParagraphs = (text: string) => text.replace(/<\/?p(\s[^>]*)?>|<br\s*\/?>|&nbsp;/gi, '').trim()

export function isEmpty(value: unknown): boolean {
  if (typeof value === 'string') return !withoutParagraphs(value)
  if (Array.isArray(value)) return !value.length
  return value === null || value === undefined
}

export interface Bounds {
  min?: number
  max?: number
}

const endsBeforeStart = (value: object) => {
  const { from, to } = value as Partial<ChosenPeriod>
  return typeof from === 'number' && typeof to === 'number' && to < from
}

/** Whether something stands there that can't be read, or lies beyond its bounds. The input itself says what is wrong. */
export function isAmiss(value: unknown, { min = -Infinity, max = Infinity }: Bounds = {}): boolean {
  if (typeof value === 'number') return !(value >= min && value <= max)
  return value instanceof Object && (Object.values(value).some(Number.isNaN) || endsBeforeStart(value))
}
