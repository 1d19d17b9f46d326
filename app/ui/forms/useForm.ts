import { errorBody, errorText, errorReasons } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { computed, nextTick, provide, reactive, ref, shallowRef, useId, type InjectionKey, type Ref } from 'vue'
import { hasUnsavedInput } from '../dialogs/dialogs.ts'
import { errorHandler } from '../dialogs/errorHandler.ts'
import {
  isInvalidValue,
  isEmpty,
  type AnyValues,
  type Bounds,
  type FormEntry,
  type FormField,
  type FormSection,
} from './formFields.ts'
import { written } from '../inputs/serializeValue.ts'

/** An error response that lists the invalid fields. Other responses name the fields in their texts. */
interface InvalidFields {
  dataValidation?: { fields?: { name: string; valid: boolean }[] }
}

/**
 * Whether the user has tried to save the form. From then on all fields have to be rendered, including those in
 * collapsed sections.
 */
export const saveAttemptedKey: InjectionKey<Ref<boolean>> = Symbol('wasAttempted')

/** Returns the error text for one field, or undefined if the error response doesn't concern it. */
export function fieldErrorFrom(refusal: unknown, { name, reasons = {} }: Pick<FormField, 'name' | 'reasons'>) {
  const errorKeys = errorReasons(refusal).map(({ key }) => key)
  const knownKey = errorKeys.find(word => word in reasons)
  if (knownKey) return reasons[knownKey]
  const isInvalid =
    errorBody<InvalidFields>(refusal).dataValidation?.fields?.some(field => field.name === name && !field.valid) ||
    errorKeys.some(word => word.startsWith(`body/${name} `))
  return isInvalid ? lang.t('This was not accepted.', 'errorHandler') : undefined
}

/**
 * Validates a value. Returns an error text, an empty text if the input itself shows the error, or undefined if the
 * value is valid.
 */
export function validateValue(field: Partial<Pick<FormField, 'type' | 'required' | 'check'>> & Bounds, value: unknown) {
  const { type, required, check } = field
  if (isInvalidValue(value, field)) return ''
  // An unchecked checkbox is a valid answer, unless it is required: then the user has to agree to something.
  if (isEmpty(value) || (type === 'flag' && required && !value)) {
    return typeof required === 'string' ? required : required ? lang.t('This field is required!', 'tasks') : undefined
  }
  return (check as ((value: unknown) => string | false | undefined) | undefined)?.(value) || undefined
}

/**
 * The state of a form: its values, errors, and unsaved changes. `fields` returns what the form shows. It is reactive:
 * it is called again when anything that it reads has changed, including the values.
 */
export function useForm<Values extends object>(initial: Values, fields: (values: Values) => FormEntry<Values>[]) {
  const id = useId()
  const values = reactive({ ...initial }) as Values
  const record = values as AnyValues
  const snapshot = (from: object) =>
    Object.fromEntries(Object.entries(from).map(([name, value]) => [name, written(value)]))
  /** The serialized values before the user changed them. */
  const baseValues = shallowRef(snapshot(initial))
  const isChanged = (name: string) => written(record[name]) !== baseValues.value[name]
  /** The values that are being sent. */
  let sentValues = baseValues.value
  /** Pending data that will be filled into the form. */
  const pendingData = new Set<Promise<unknown>>()
  let isRestoring = false

  const entriesFor = (at: Values) => fields(at).filter(entry => entry !== false) as (FormField | FormSection)[]
  const fieldsIn = (shown: (FormField | FormSection)[]) =>
    shown.flatMap(entry => ('section' in entry ? entry.fields : entry)).filter(field => field !== false)
  const entries = computed(() => entriesFor(values))
  const list = computed(() => fieldsIn(entries.value))

  /** Whether the user has tried to save the form. Errors aren't shown before that. */
  const isSaveAttempted = ref(false)
  provide(saveAttemptedKey, isSaveAttempted)
  /**
   * Errors that the server returned for single fields, with the rejected value. Each is shown until the value changes.
   */
  const serverErrors = shallowRef<Record<string, { text: string; value: string }>>({})
  const errors = computed(() => {
    const found: Record<string, string> = {}
    for (const field of list.value) {
      const value = record[field.name]
      const refusal = serverErrors.value[field.name]
      const error = isSaveAttempted.value ? validateValue(field, value) : undefined
      const text = error ?? (refusal && refusal.value === written(value) ? refusal.text : undefined)
      if (text !== undefined) found[field.name] = text
    }
    return found
  })
  const refusal = ref('')
  const busy = ref(false)

  async function showFirstError() {
    await nextTick()
    const elementOf = (name: string) => document.getElementById(`${id}-${name}`)
    const invalidFields = list.value.filter(({ name }) => name in errors.value)
    const elements = invalidFields
      .flatMap(({ name }) => elementOf(name) ?? [])
      .sort((one, other) => (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1))
    for (const element of elements) element.closest('details')?.setAttribute('open', '')
    // If the invalid field is not on the page, show its error above the form.
    if (invalidFields[0] && !elements.length) {
      refusal.value = [invalidFields[0].label, errors.value[invalidFields[0].name]].filter(Boolean).join(': ')
      await nextTick()
    }
    const [first = elementOf('refusal')] = elements
    const control = first?.querySelector<HTMLElement>(
      '[aria-invalid=true], input, select, textarea, button, [contenteditable], [tabindex="0"]',
    )
    first?.scrollIntoView({ block: 'center' })
    ;(control ?? first)?.focus({ preventScroll: true })
  }

  function handleError(reason: unknown) {
    const isRefused = errorReasons(reason).length > 0
    const found = list.value.flatMap(field => {
      const text = fieldErrorFrom(reason, field)
      return text ? [[field.name, { text, value: written(record[field.name]) }]] : []
    })
    serverErrors.value = Object.fromEntries(found)
    refusal.value = isRefused && !found.length ? errorText(reason) : ''
    if (isRefused) void showFirstError()
    else void errorHandler.errorMessage(reason)
  }

  const form = {
    id,
    values,
    entries,
    errors,
    /** Returns a field by its name, or undefined while the form doesn't show it. */
    fieldOf: (name: string) => list.value.find(field => field.name === name),
    /** Returns the fields that the form would show if it had the values in `at`. */
    fieldsFor: (at: object): FormField[] => fieldsIn(entriesFor({ ...values, ...at })),
    /** The error, if the server rejected the form as a whole. */
    refusal,
    /** Whether the form is being saved. */
    busy,
    /** Whether there are unsaved changes. */
    get changed() {
      return Object.keys(record).some(isChanged)
    },
    /** The unsaved values, each with the value before the change. */
    get typed() {
      const touched = Object.keys(record).filter(isChanged)
      return Object.fromEntries(touched.map(name => [name, { value: record[name], former: baseValues.value[name] }]))
    },
    /**
     * Whether the form was opened with restored input. It then says so, since the user could mistake this input for
     * saved values.
     */
    isFound: ref(false),

    /**
     * Sets values that have just been loaded, except where the user has typed something in the meantime. Returns the
     * values that were set.
     */
    fill(next: Partial<Values>) {
      const fresh = Object.fromEntries(Object.entries(next).filter(([name]) => !isChanged(name))) as Partial<Values>
      baseValues.value = { ...baseValues.value, ...snapshot(next) }
      Object.assign(record, fresh)
      return fresh
    },
    /** Like `fill()`, but also overwrites what the user has typed. For values that depend on another selection. */
    replace(next: Partial<Values>) {
      baseValues.value = { ...baseValues.value, ...snapshot(next) }
      Object.assign(record, next)
      return next
    },
    /**
     * Restores the user's earlier input. Values that depend on a restored one, such as those that follow from a type,
     * don't overwrite it.
     */
    async restore(previous: Partial<Values>) {
      isRestoring = true
      Object.assign(record, previous)
      await nextTick()
      Object.assign(record, previous)
      await nextTick()
      isRestoring = false
    },
    /**
     * Whether values are changing because earlier input is being restored, and not because the user is changing them.
     */
    get isRestoring() {
      return isRestoring
    },
    /**
     * Continues with the version that somebody else has saved, merged with the user's input. This may happen while the
     * form is being sent.
     */
    join(next: Partial<Values>, joined: object) {
      form.replace(next)
      Object.assign(record, joined)
      sentValues = snapshot(record)
    },
    /** Marks the current values as saved. */
    markSaved: () => void (baseValues.value = snapshot(record)),

    /** Registers pending data that belongs in the form, so that `whenFilled()` waits for it. */
    addPending<T>(work: Promise<T>): Promise<T> {
      pendingData.add(work)
      const end = () => void pendingData.delete(work)
      work.then(end, end)
      return work
    },
    /** Resolves when all pending data has arrived or failed. */
    async whenFilled() {
      // The loaded data may trigger further requests: wait for them, too.
      do {
        await Promise.allSettled(pendingData)
        await nextTick()
      } while (pendingData.size)
    },

    /**
     * Validates the form, and returns true if it has no errors. From then on errors are shown, and the first invalid
     * field gets the focus.
     */
    check(): boolean {
      isSaveAttempted.value = true
      refusal.value = ''
      const isValid = list.value.every(field => validateValue(field, record[field.name]) === undefined)
      if (!isValid) void showFirstError()
      return isValid
    },
    /**
     * Validates the form and sends it, unless it is already being sent. Returns the response, or undefined after an
     * error, which the form then shows. Also returns undefined if `send` returned nothing, because the user has to
     * decide something first.
     */
    async submit<Reply>(send: (values: Values) => Promise<Reply>): Promise<Reply | undefined> {
      if (busy.value || !form.check()) return undefined
      busy.value = true
      sentValues = snapshot(record)
      try {
        const response = await send(values)
        if (response !== undefined) baseValues.value = sentValues
        return response
      } catch (reason) {
        handleError(reason)
        return undefined
      } finally {
        busy.value = false
      }
    },
  }
  provide(hasUnsavedInput, () => form.changed || busy.value)
  return form
}

export type Form = Omit<
  ReturnType<typeof useForm<AnyValues>>,
  'values' | 'fill' | 'replace' | 'restore' | 'join' | 'submit'
> & {
  values: object
}
