import type { TagInputItem } from '@/core/house/recipients.ts'
import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type FormField } from '@/ui/inputs/formFields.ts'
import type { Form } from '@/ui/inputs/useForm.ts'
import type { Checklist } from '@api/checklists.ts'

const clocks = { date: getDateText, time: getTimeText, datetime: getDateTimeText }
const isList = (value: object): value is Checklist => 'quests' in value
/** The page draws it, or a component of its own: nothing says what kind of value it has. */
const isDrawnElsewhere = ({ type }: FormField) => type === 'slot' || type === 'own'
/** As large as the seconds of today. */
const isTime = (value: number) => value > 1e9

/** What stands in a field, in words; nothing where it would take too many. A text may hold markup. */
function valueText(field: FormField, value: unknown): string {
  if (isEmpty(value)) return '–'
  if (field.inWords) return (field.inWords as (value: unknown) => string)(value)
  if (typeof value === 'boolean' && !('options' in field)) return value ? lang.t('Yes', 'tasks') : lang.t('No', 'tasks')
  if (Array.isArray(value) && field.type !== 'choices') {
    return (value as (Partial<TagInputItem> & { text?: string })[]).map(({ name, text }) => name ?? text).join(', ')
  }
  if (field.type === 'date' || field.type === 'time' || field.type === 'datetime') {
    return clocks[field.type](new Date(Number(value) * 1000))
  }
  if ('options' in field) {
    const chosen = [value].flat()
    return field.options.flatMap(option => (chosen.includes(option.value) ? option.label : [])).join(', ')
  }
  if (typeof value === 'object')
    return isList(value!) ? value.quests.map(({ quest }) => `<div>${quest}</div>`).join('') : ''
  if (typeof value !== 'number') return String(value)
  return isDrawnElsewhere(field) && isTime(value) ? getDateTimeText(value) : lang.number(value)
}

export interface RivalText {
  name: string
  label: string
  value: unknown
  text: string
  isMarkup: boolean
}

/** What others have written in the fields that somebody has changed, too. */
export const rivalTexts = (form: Pick<Form, 'rivals' | 'fieldOf'>): RivalText[] =>
  Object.entries(form.rivals.value).flatMap(([name, value]) => {
    const field = form.fieldOf(name)
    if (!field) return []
    return { name, label: field.label, value, text: valueText(field, value), isMarkup: isDrawnElsewhere(field) }
  })
