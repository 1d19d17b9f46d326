import type { TagInputItem } from '@/core/people/recipients.ts'
import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type AnyValues, type FormField } from '@/ui/forms/formFields.ts'
import type { Form } from '@/ui/forms/useForm.ts'
import type { Checklist } from '@api/tasks/checklists.ts'

const formatters = { date: getDateText, time: getTimeText, datetime: getDateTimeText }

/** Whether the page or a separate component renders the field, so that the type of its value is unknown. */
const isCustomField = ({ type }: FormField) => type === 'slot' || type === 'own'
/** Whether a number is a Unix time. Other numbers in forms are smaller. */
const isTime = (value: number) => value > 1e9

export const escapeHtml = (text: string) =>
  text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!).replaceAll('\n', '<br>')

/** Returns the value of a form field as HTML. */
export function valueText(field: FormField, value: unknown): string {
  if (isEmpty(value)) return '–'
  if (field.inWords) return escapeHtml((field.inWords as (value: unknown) => string)(value))
  if (typeof value === 'boolean' && !('options' in field)) return value ? lang.t('Yes', 'tasks') : lang.t('No', 'tasks')
  if (Array.isArray(value) && field.type !== 'choices') return itemsText(value)
  if (field.type === 'date' || field.type === 'time' || field.type === 'datetime') {
    return formatters[field.type](new Date(Number(value) * 1000))
  }
  if ('options' in field) {
    // Fields of the type "choices" have several values.
    const selectedValues = [value].flat()
    const selectedOptions = field.options.filter(option => selectedValues.includes(option.value))
    return escapeHtml(lang.list(selectedOptions.map(({ label }) => label)))
  }
  if (typeof value === 'object') return 'quests' in value! ? checklistText(value as Checklist) : ''
  // Texts of custom fields are HTML already.
  if (typeof value === 'string') return isCustomField(field) ? value : escapeHtml(value)
  const number = Number(value)
  return isCustomField(field) && isTime(number) ? getDateTimeText(number) : lang.number(number)
}

/** Returns the names of people, groups, tags, places or other items as HTML. */
function itemsText(items: (Partial<TagInputItem> & { text?: string })[]): string {
  return escapeHtml(lang.list(items.map(({ name, text }) => name ?? text)))
}

const checklistText = ({ quests }: Checklist) => quests.map(({ quest }) => `<div>${quest}</div>`).join('') || '–'

/** Returns the values of these fields as HTML. Each value has its label, unless that is already the headline. */
export function topicText(form: Pick<Form, 'fieldsFor'>, values: AnyValues, headline?: string): string {
  const fields = form.fieldsFor(values).filter(({ name }) => name in values)
  const texts = fields.map(field => {
    const text = valueText(field, values[field.name])
    return field.label === headline ? text : lang.labelled(escapeHtml(field.label), text)
  })
  return texts.length > 1 ? texts.map(text => `<div>${text}</div>`).join('') : texts.join('')
}
