import type { TagInputItem } from '@/core/people/recipients.ts'
import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type AnyValues, type FormField } from '@/ui/forms/formFields.ts'
import type { Form } from '@/ui/forms/useForm.ts'
import type { Checklist } from '@api/tasks/checklists.ts'

const clocks = { date: getDateText, time: getTimeText, datetime: getDateTimeText }
const isList = (value: object): value is Checklist => 'quests' in value
/** The page draws it, or a component of its own: nothing says what kind of value it has. */
const isDrawnElsewhere = ({ type }: FormField) => type === 'slot' || type === 'own'
/** As large as the seconds of today. */
const isTime = (value: number) => value > 1e9

export const escapeHtml = (text: string) =>
  text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!).replaceAll('\n', '<br>')

/** What stands in a field, in words, as markup. */
export function valueText(field: FormField, value: unknown): string {
  if (isEmpty(value)) return '–'
  if (field.inWords) return escapeHtml((field.inWords as (value: unknown) => string)(value))
  if (typeof value === 'boolean' && !('options' in field)) return value ? lang.t('Yes', 'tasks') : lang.t('No', 'tasks')
  if (Array.isArray(value) && field.type !== 'choices') {
    const items = value as (Partial<TagInputItem> & { text?: string })[]
    return escapeHtml(lang.list(items.map(({ name, text }) => name ?? text)))
  }
  if (field.type === 'date' || field.type === 'time' || field.type === 'datetime') {
    return clocks[field.type](new Date(Number(value) * 1000))
  }
  if ('options' in field) {
    const chosen = [value].flat()
    return escapeHtml(lang.list(field.options.flatMap(one => (chosen.includes(one.value) ? one.label : []))))
  }
  if (typeof value === 'object')
    return isList(value!) ? value.quests.map(({ quest }) => `<div>${quest}</div>`).join('') || '–' : ''
  if (typeof value === 'string') return isDrawnElsewhere(field) ? value : escapeHtml(value)
  return isDrawnElsewhere(field) && isTime(Number(value)) ? getDateTimeText(Number(value)) : lang.number(Number(value))
}

/** What a form says in these fields, each with its name unless that stands above. */
export function topicText(form: Pick<Form, 'fieldsFor'>, values: AnyValues, headline?: string): string {
  const fields = form.fieldsFor(values).filter(({ name }) => name in values)
  const texts = fields.map(field => {
    const text = valueText(field, values[field.name])
    return field.label === headline ? text : lang.labelled(escapeHtml(field.label), text)
  })
  return texts.length > 1 ? texts.map(text => `<div>${text}</div>`).join('') : texts.join('')
}
