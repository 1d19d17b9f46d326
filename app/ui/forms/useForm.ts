import { computed, nextTick, provide, reactive, ref, shallowRef, useId, type InjectionKey, type Ref } from 'vue'
import { hasUnsavedInput } from '../dialogs/dialogs.ts'
import { written } from '../inputs/serializeValue.ts'
import type { AnyValues, FormEntry, FormField, FormSection } from './formFields.ts'
import { useFieldErrors } from './useFieldErrors.ts'

/**
 * Whether the user has tried to save the form. From then on all fields have to be rendered, including those in
 * collapsed sections.
 */
export const saveAttemptedKey: InjectionKey<Ref<boolean>> = Symbol('wasAttempted')

const serializeValues = (values: object): Record<string, string | undefined> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, written(value)]))

/** Returns all fields, including those in sections. */
const fieldsIn = (entries: (FormField | FormSection)[]): FormField[] =>
  entries.flatMap(entry => ('section' in entry ? entry.fields : entry)).filter(field => field !== false)

/**
 * The state of a form: its values, errors, and unsaved changes. `fields` returns what the form shows. It is reactive:
 * it is called again when anything that it reads has changed, including the values.
 */
export function useForm<Values extends object>(initial: Values, fields: (values: Values) => FormEntry<Values>[]) {
  const id = useId()
  const values = reactive({ ...initial }) as Values
  /** The same object, for access by field name. */
  const record = values as AnyValues
  /** The serialized values before the user changed them. Loaded data replaces only fields that still have these. */
  const baseValues = shallowRef(serializeValues(initial))
  const isTyped = (name: string) => written(record[name]) !== baseValues.value[name]
  /** The serialized values that need no saving. In a reopened draft, that includes what the user has typed. */
  const savedValues = shallowRef(baseValues.value)
  const isUnsaved = (name: string) => written(record[name]) !== savedValues.value[name]
  /** The values that are being sent. */
  let sentValues = baseValues.value
  /** Pending data that will be filled into the form. */
  const pendingData = new Set<Promise<unknown>>()
  let isRestoring = false
  const busy = ref(false)

  /** Marks loaded values as saved, and as not typed by the user. */
  function setLoaded(loadedValues: Partial<Values>) {
    const serializedValues = serializeValues(loadedValues)
    baseValues.value = { ...baseValues.value, ...serializedValues }
    savedValues.value = { ...savedValues.value, ...serializedValues }
  }

  const entriesFor = (formValues: Values) =>
    fields(formValues).filter(entry => entry !== false) as (FormField | FormSection)[]
  const entries = computed(() => entriesFor(values))
  const shownFields = computed(() => fieldsIn(entries.value))

  const { isSaveAttempted, errors, refusal, check, showServerError } = useFieldErrors(id, record, shownFields)
  provide(saveAttemptedKey, isSaveAttempted)

  const form = {
    id,
    values,
    entries,
    errors,
    /** Returns a field by its name, or undefined while the form doesn't show it. */
    fieldOf: (name: string) => shownFields.value.find(field => field.name === name),
    /** Returns the fields that the form would show if it had these values. */
    fieldsFor: (otherValues: object): FormField[] => fieldsIn(entriesFor({ ...values, ...otherValues })),
    /** The error, if the server rejected the form as a whole. */
    refusal,
    /** Whether the form is being saved. */
    busy,
    /** Whether there are unsaved changes. */
    get changed() {
      return Object.keys(record).some(isUnsaved)
    },
    /** The unsaved values, each with the value before the change. */
    get unsaved() {
      const unsavedNames = Object.keys(record).filter(isUnsaved)
      return Object.fromEntries(
        unsavedNames.map(name => [name, { value: record[name], former: savedValues.value[name] }]),
      )
    },
    /** Returns the names of the fields that the user has changed, including those that are saved in a draft. */
    typedNames: () => Object.keys(record).filter(isTyped),
    /**
     * Whether the form was opened with restored input. It then says so, since the user could mistake this input for
     * saved values.
     */
    isFound: ref(false),

    /**
     * Sets values that have just been loaded, except where the user has typed something in the meantime. Returns the
     * values that were set.
     */
    fill(loadedValues: Partial<Values>): Partial<Values> {
      // Find the fields to set first: `isTyped` compares with the base values, which are replaced next.
      const untypedEntries = Object.entries(loadedValues).filter(([name]) => !isTyped(name))
      const appliedValues = Object.fromEntries(untypedEntries) as Partial<Values>
      setLoaded(loadedValues)
      Object.assign(record, appliedValues)
      return appliedValues
    },
    /** Like `fill()`, but also overwrites what the user has typed. For values that depend on another selection. */
    replace(newValues: Partial<Values>) {
      setLoaded(newValues)
      Object.assign(record, newValues)
      return newValues
    },
    /**
     * Restores the user's earlier input. Values that depend on a restored one, such as those that follow from a type,
     * don't overwrite it. If some of it came from a template, `typedNames` are the fields that the user has changed.
     */
    async restore(previousValues: Partial<Values>, typedNames = Object.keys(previousValues)) {
      isRestoring = true
      Object.assign(record, previousValues)
      // Now the watchers of the form set the dependent values. Overwrite these with the user's own.
      await nextTick()
      Object.assign(record, previousValues)
      await nextTick()
      isRestoring = false
      const untypedEntries = Object.entries(previousValues).filter(([name]) => !typedNames.includes(name))
      baseValues.value = { ...baseValues.value, ...serializeValues(Object.fromEntries(untypedEntries)) }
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
    join(latestValues: Partial<Values>, mergedValues: object) {
      form.replace(latestValues)
      Object.assign(record, mergedValues)
      sentValues = serializeValues(record)
    },
    /** Marks the current values as saved. `fill()` still doesn't overwrite what the user has typed. */
    markSaved() {
      savedValues.value = serializeValues(record)
    },

    /** Registers pending data that belongs in the form, so that `whenFilled()` waits for it. */
    addPending<T>(data: Promise<T>): Promise<T> {
      pendingData.add(data)
      const remove = () => void pendingData.delete(data)
      data.then(remove, remove)
      return data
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
    check,
    /**
     * Validates the form and sends it, unless it is already being sent. Returns the response, or undefined after an
     * error, which the form then shows. Also returns undefined if `send` returned nothing, because the user has to
     * decide something first.
     */
    async submit<Reply>(send: (values: Values) => Promise<Reply>): Promise<Reply | undefined> {
      if (busy.value || !form.check()) return undefined
      busy.value = true
      sentValues = serializeValues(record)
      try {
        const response = await send(values)
        // What the user has typed in the meantime still counts as unsaved.
        if (response !== undefined) baseValues.value = savedValues.value = sentValues
        return response
      } catch (failure) {
        showServerError(failure)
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
