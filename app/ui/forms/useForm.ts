import { answerOf, failureText, reasonsOf } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import { computed, nextTick, provide, reactive, ref, shallowRef, useId, type InjectionKey, type Ref } from 'vue'
import { unsaved } from '../dialogs/dialogs.ts'
import { errorHandler } from '../dialogs/errorHandler.ts'
import {
  isAmiss,
  isEmpty,
  type AnyValues,
  type Bounds,
  type FormEntry,
  type FormField,
  type FormSection,
} from './formFields.ts'
import { written } from '../inputs/sameValue.ts'

/** A reply that names the fields it can't take, in one of the server's ways. */
interface FieldRefusal {
  dataValidation?: { fields?: { name: string; valid: boolean }[] }
}

/** Whether somebody has tried to save the form: from then on all of its fields must be there, also those folded away. */
export const wasAttempted: InjectionKey<Ref<boolean>> = Symbol('wasAttempted')

/** What a refusal says against one field; undefined when it has nothing against it. */
export function refusedAt(refusal: unknown, { name, reasons = {} }: Pick<FormField, 'name' | 'reasons'>) {
  const words = reasonsOf(refusal).map(({ key }) => key)
  const known = words.find(word => word in reasons)
  if (known) return reasons[known]
  const isNamed =
    answerOf<FieldRefusal>(refusal).dataValidation?.fields?.some(field => field.name === name && !field.valid) ||
    words.some(word => word.startsWith(`body/${name} `))
  return isNamed ? lang.t('This was not accepted.', 'errorHandler') : undefined
}

/** What is wrong with a value: an empty text when its input says so itself, undefined when all is well. */
export function wrongWith(field: Partial<Pick<FormField, 'type' | 'required' | 'check'>> & Bounds, value: unknown) {
  const { type, required, check } = field
  if (isAmiss(value, field)) return ''
  // "No" is an answer, but not to what has to be agreed to.
  if (isEmpty(value) || (type === 'flag' && required && !value)) {
    return typeof required === 'string' ? required : required ? lang.t('This field is required!', 'tasks') : undefined
  }
  return (check as ((value: unknown) => string | false | undefined) | undefined)?.(value) || undefined
}

/**
 * The state of a form: its values, what is wrong with them, and whether something would be lost. `fields` tells what
 * the form shows; it is asked again whenever something that it reads has changed, the values included.
 */
export function useForm<Values extends object>(initial: Values, fields: (values: Values) => FormEntry<Values>[]) {
  const id = useId()
  const values = reactive({ ...initial }) as Values
  const record = values as AnyValues
  const snapshot = (from: object) =>
    Object.fromEntries(Object.entries(from).map(([name, value]) => [name, written(value)]))
  /** The values as they were when nobody had touched them. */
  const untouched = shallowRef(snapshot(initial))
  const isTouched = (name: string) => written(record[name]) !== untouched.value[name]
  /** What is on its way. */
  let sent = untouched.value
  /** What still comes into it. */
  const awaited = new Set<Promise<unknown>>()
  let isRestoring = false

  const entriesFor = (at: Values) => fields(at).filter(entry => entry !== false) as (FormField | FormSection)[]
  const fieldsIn = (shown: (FormField | FormSection)[]) =>
    shown.flatMap(entry => ('section' in entry ? entry.fields : entry)).filter(field => field !== false)
  const entries = computed(() => entriesFor(values))
  const list = computed(() => fieldsIn(entries.value))

  /** Nobody is told about a field before she has tried to save. */
  const attempted = ref(false)
  provide(wasAttempted, attempted)
  /** What the server said against a value holds until it is another one. */
  const refused = shallowRef<Record<string, { text: string; value: string }>>({})
  const errors = computed(() => {
    const found: Record<string, string> = {}
    for (const field of list.value) {
      const value = record[field.name]
      const refusal = refused.value[field.name]
      const wrong = attempted.value ? wrongWith(field, value) : undefined
      const text = wrong ?? (refusal && refusal.value === written(value) ? refusal.text : undefined)
      if (text !== undefined) found[field.name] = text
    }
    return found
  })
  const refusal = ref('')
  const busy = ref(false)

  async function showFirstError() {
    await nextTick()
    const placeOf = (name: string) => document.getElementById(`${id}-${name}`)
    const wrong = list.value.filter(({ name }) => name in errors.value)
    const places = wrong
      .flatMap(({ name }) => placeOf(name) ?? [])
      .sort((one, other) => (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1))
    for (const place of places) place.closest('details')?.setAttribute('open', '')
    // What the page doesn't show has to be told all the same.
    if (wrong[0] && !places.length) {
      refusal.value = [wrong[0].label, errors.value[wrong[0].name]].filter(Boolean).join(': ')
      await nextTick()
    }
    const [first = placeOf('refusal')] = places
    const control = first?.querySelector<HTMLElement>(
      '[aria-invalid=true], input, select, textarea, button, [contenteditable], [tabindex="0"]',
    )
    first?.scrollIntoView({ block: 'center' })
    ;(control ?? first)?.focus({ preventScroll: true })
  }

  function takeRefusal(reason: unknown) {
    const isRefused = reasonsOf(reason).length > 0
    const found = list.value.flatMap(field => {
      const text = refusedAt(reason, field)
      return text ? [[field.name, { text, value: written(record[field.name]) }]] : []
    })
    refused.value = Object.fromEntries(found)
    refusal.value = isRefused && !found.length ? failureText(reason) : ''
    if (isRefused) void showFirstError()
    else void errorHandler.errorMessage(reason)
  }

  const form = {
    id,
    values,
    entries,
    errors,
    /** A declared field; nothing while the form doesn't show it. */
    fieldOf: (name: string) => list.value.find(field => field.name === name),
    /** What it would show with other values. */
    fieldsFor: (at: object): FormField[] => fieldsIn(entriesFor({ ...values, ...at })),
    /** Why the whole form was refused. */
    refusal,
    /** It is being saved. */
    busy,
    /** Whether leaving now would lose something. */
    get changed() {
      return Object.keys(record).some(isTouched)
    },
    /** What that would be, each value with what stood there before. */
    get typed() {
      const touched = Object.keys(record).filter(isTouched)
      return Object.fromEntries(touched.map(name => [name, { value: record[name], former: untouched.value[name] }]))
    },
    /** She had left something in it, and may take that for saved. */
    isFound: ref(false),

    /** Takes over what arrived, but never what somebody has typed meanwhile. Gives what it took. */
    fill(next: Partial<Values>) {
      const fresh = Object.fromEntries(Object.entries(next).filter(([name]) => !isTouched(name))) as Partial<Values>
      untouched.value = { ...untouched.value, ...snapshot(next) }
      Object.assign(record, fresh)
      return fresh
    },
    /** The same over what was typed, for what follows from another choice. */
    replace(next: Partial<Values>) {
      untouched.value = { ...untouched.value, ...snapshot(next) }
      Object.assign(record, next)
      return next
    },
    /** Puts back what stood in it. What follows from some of these values, as from a type, goes over none of them. */
    async restore(former: Partial<Values>) {
      isRestoring = true
      Object.assign(record, former)
      await nextTick()
      Object.assign(record, former)
      await nextTick()
      isRestoring = false
    },
    /** What changes at this moment nobody has chosen. */
    get isRestoring() {
      return isRestoring
    },
    /** Goes on with what others have made of it, joined with what stands here, also while it is being sent. */
    join(next: Partial<Values>, joined: object) {
      form.replace(next)
      Object.assign(record, joined)
      sent = snapshot(record)
    },
    /** What stands there now is safe elsewhere. */
    settle: () => void (untouched.value = snapshot(record)),

    /** This belongs into the form: whoever sends it sooner waits for it. */
    awaits<T>(work: Promise<T>): Promise<T> {
      awaited.add(work)
      const end = () => void awaited.delete(work)
      work.then(end, end)
      return work
    },
    /** All has come, or can't be had. */
    async whenFilled() {
      // What has come may ask for more.
      do {
        await Promise.allSettled(awaited)
        await nextTick()
      } while (awaited.size)
    },

    /** Shows what is wrong from now on, and leads to the first of it. */
    check(): boolean {
      attempted.value = true
      refusal.value = ''
      const isRight = list.value.every(field => wrongWith(field, record[field.name]) === undefined)
      if (!isRight) void showFirstError()
      return isRight
    },
    /**
     * Checks, sends once, and gives the answer; nothing when something was wrong or refused, which the form shows then, or
     * when `send` gave none, since there is something to be decided first.
     */
    async submit<Reply>(send: (values: Values) => Promise<Reply>): Promise<Reply | undefined> {
      if (busy.value || !form.check()) return undefined
      busy.value = true
      sent = snapshot(record)
      try {
        const answer = await send(values)
        if (answer !== undefined) untouched.value = sent
        return answer
      } catch (reason) {
        takeRefusal(reason)
        return undefined
      } finally {
        busy.value = false
      }
    },
  }
  provide(unsaved, () => form.changed || busy.value)
  return form
}

export type Form = Omit<
  ReturnType<typeof useForm<AnyValues>>,
  'values' | 'fill' | 'replace' | 'restore' | 'join' | 'submit'
> & {
  values: object
}
