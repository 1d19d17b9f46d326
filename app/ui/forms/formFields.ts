import { lang } from '@/i18n/lang.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import type { CategoryTree } from '@/core/org/trees.ts'
import type { Id } from '@api/common.ts'
import type { Component, MaybeRefOrGetter } from 'vue'
import type { SearchApi } from '../search/searchApi.ts'
import type { RecipientsOptions } from '../search/recipientsSearch.ts'
import type { ChosenPeriod } from '../inputs/PeriodInput.vue'

export interface FieldOption<Value = string | number | boolean | null> {
  value: Value
  label: string
}

interface CommonField<Value> {
  label: string
  hint?: string
  /** Whether a value is needed. If this is a text, it is the error for a missing value. */
  required?: boolean | string
  disable?: boolean
  /** Returns an error text if the value is invalid. Only called if there is a value. */
  check?: (value: Value) => string | false | undefined
  /** Formats the value as text. Only needed if it isn't a text, a number or a list of names. */
  inWords?: (value: Value) => string
  /** Error texts to show at this field, by the error key of the server. */
  reasons?: Record<string, string>
}

/** Names of the fields in `Values` that have the type `Value`. */
type NameOf<Values, Value> = { [Name in keyof Values]-?: Values[Name] extends Value ? Name : never }[keyof Values] &
  string

type Field<Values, Value, Type extends string, Settings = unknown> = CommonField<Value> &
  Settings & { name: NameOf<Values, Value>; type: Type }

interface PickerSettings {
  /** Maximum number of items. By default, one for a tree, otherwise unlimited. */
  max?: number
  freetext?: boolean
  /** Title of the list of all options. */
  headline?: string
}

/** The values of a form, if their types aren't known here. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type AnyValues = Record<string, any>

/** Declares one input of a form: the name of its value, and how it looks. */
export type FormField<Values = AnyValues> =
  | Field<Values, string, 'text' | 'longText' | 'email' | 'tel', { maxlength?: number; autocomplete?: string }>
  | Field<Values, string, 'password', { autocomplete?: string }>
  | Field<Values, number | null, 'number', { min?: number; max?: number; step?: number; slider?: boolean }>
  | Field<Values, number, 'counter', { min: number; max: number }>
  | Field<Values, boolean, 'flag'>
  | Field<Values, string | number | boolean | null, 'choice', { options: FieldOption[] }>
  | Field<Values, string | number | boolean | null, 'radio', { options: FieldOption[]; isVertical?: boolean }>
  | Field<Values, (string | number)[], 'choices', { options: FieldOption<string | number>[] }>
  | Field<Values, number | null, 'time'>
  | Field<Values, number | null, 'date', { isPlanned?: boolean }>
  | Field<Values, number | null, 'datetime', { isPlanned?: boolean; usualMinute?: number; quorlID?: Id }>
  | Field<Values, ChosenPeriod, 'period', { names?: string[] }>
  | Field<Values, TagInputItem[], 'people', PickerSettings & RecipientsOptions & { hideExternalUserHint?: boolean }>
  | Field<
      Values,
      TagInputItem[],
      'tree',
      PickerSettings & { tree: CategoryTree; quorlID?: Id | null; arrange?: SearchApi['createButton'] }
    >
  | Field<Values, TagInputItem[], 'labels', PickerSettings & { list: { ID: Id; name: string }[] }>
  | Field<Values, TagInputItem[], 'tags', PickerSettings & { known?: MaybeRefOrGetter<string[] | undefined> }>
  /**
   * A component from another folder, such as a rich text editor or a list of files. It takes label, error, hint,
   * disable and v-model.
   */
  | Field<Values, unknown, 'own', { component: Component; settings?: object }>
  /** Rendered by the page, in the slot with the name of the field. */
  | Field<Values, unknown, 'slot'>

/** Fields with a common heading. The section can be collapsed unless one of them is invalid. */
export interface FormSection<Values = AnyValues> {
  section: string
  /** The selected values in a word or two. */
  summary?: string
  fields: (FormField<Values> | false)[]
  open?: boolean
}

/** A field or section of a form, in the order in which they are shown. `false` is skipped. */
export type FormEntry<Values = AnyValues> = FormField<Values> | FormSection<Values> | false

/** Removes paragraphs and line breaks, so that HTML without text counts as empty. */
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

/** Whether the value couldn't be parsed, or is out of bounds. The input itself shows the error. */
export function isInvalidValue(value: unknown, { min = -Infinity, max = Infinity }: Bounds = {}): boolean {
  if (typeof value === 'number') return !(value >= min && value <= max)
  return value instanceof Object && (Object.values(value).some(Number.isNaN) || endsBeforeStart(value))
}

/** Returns an error text if the number isn't whole. */
export const needsWholeNumber = (value: number | null) =>
  !Number.isInteger(value) && lang.t('No valid number!', 'checklist')
