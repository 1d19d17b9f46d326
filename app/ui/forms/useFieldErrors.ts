import { errorBody, errorText, errorReasons } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { computed, nextTick, ref, shallowRef, type Ref } from 'vue'
import { errorHandler } from '../dialogs/errorHandler.ts'
import { written } from '../inputs/serializeValue.ts'
import { isInvalidValue, isEmpty, type AnyValues, type Bounds, type FormField } from './formFields.ts'

/** An error response that lists the invalid fields. Other responses name the fields in their texts. */
interface InvalidFields {
  dataValidation?: { fields?: { name: string; valid: boolean }[] }
}

/** Returns the error text for one field, or undefined if the error response doesn't concern it. */
export function fieldErrorFrom(
  failure: unknown,
  { name, reasons = {} }: Pick<FormField, 'name' | 'reasons'>,
): string | undefined {
  const errorKeys = errorReasons(failure).map(({ key }) => key)
  const knownKey = errorKeys.find(key => key in reasons)
  if (knownKey) return reasons[knownKey]

  const listedFields = errorBody<InvalidFields>(failure).dataValidation?.fields
  const isListed = listedFields?.some(field => field.name === name && !field.valid)
  // Such as "body/title must NOT have more than 100 characters".
  const isNamedInText = errorKeys.some(key => key.startsWith(`body/${name} `))
  return isListed || isNamedInText ? lang.t('This was not accepted.', 'errorHandler') : undefined
}

/**
 * Validates a value. Returns an error text, an empty text if the input itself shows the error, or undefined if the
 * value is valid.
 */
export function validateValue(
  field: Partial<Pick<FormField, 'type' | 'required' | 'check' | 'disable'>> & Bounds,
  value: unknown,
): string | undefined {
  const { type, required, disable } = field
  // The user can't correct the value, such as an e-mail address that another system manages.
  if (disable) return undefined
  if (isInvalidValue(value, field)) return ''
  // An unchecked checkbox is a valid answer, unless it is required: then the user has to agree to something.
  const isMissing = isEmpty(value) || (type === 'flag' && required && !value)
  if (isMissing) {
    if (typeof required === 'string') return required
    return required ? lang.t('This field is required!', 'tasks') : undefined
  }
  const check = field.check as ((value: unknown) => string | false | undefined) | undefined
  return check?.(value) || undefined
}

/** The errors of a form with this ID. `values` are its values by field name, and `fields` are those that it shows. */
export function useFieldErrors(id: string, values: AnyValues, fields: Readonly<Ref<FormField[]>>) {
  /** Whether the user has tried to save the form. Errors aren't shown before that. */
  const isSaveAttempted = ref(false)
  /**
   * Errors that the server returned for single fields, with the rejected value. Each is shown until the value changes.
   */
  const serverErrors = shallowRef<Record<string, { text: string; value: string | undefined }>>({})
  /** The error, if the server rejected the form as a whole. */
  const refusal = ref('')

  /** The error texts by field name. */
  const errors = computed(() => {
    const texts: Record<string, string> = {}
    for (const field of fields.value) {
      const value = values[field.name]
      const serverError = serverErrors.value[field.name]
      const serverText = serverError && serverError.value === written(value) ? serverError.text : undefined
      const ownText = isSaveAttempted.value ? validateValue(field, value) : undefined
      const text = ownText ?? serverText
      if (text !== undefined) texts[field.name] = text
    }
    return texts
  })

  /** Expands the sections with errors, and focuses the first invalid field. */
  async function showFirstError() {
    await nextTick()
    const invalidFields = fields.value.filter(({ name }) => name in errors.value)
    const elements = invalidFields
      .map(({ name }) => document.getElementById(`${id}-${name}`))
      .filter(element => element !== null)
      .sort(compareInDocument)
    for (const element of elements) element.closest('details')?.setAttribute('open', '')

    const [firstField] = invalidFields
    // If the invalid field is not on the page, show its error above the form.
    if (firstField && !elements.length) {
      refusal.value = [firstField.label, errors.value[firstField.name]].filter(Boolean).join(': ')
      await nextTick()
    }
    focusInput(elements[0] ?? document.getElementById(`${id}-refusal`))
  }

  return {
    isSaveAttempted,
    errors,
    refusal,
    /**
     * Validates the form, and returns true if it has no errors. From then on errors are shown, and the first invalid
     * field gets the focus.
     */
    check(): boolean {
      isSaveAttempted.value = true
      refusal.value = ''
      const isValid = fields.value.every(field => validateValue(field, values[field.name]) === undefined)
      if (!isValid) void showFirstError()
      return isValid
    },
    /** Shows why the form couldn't be saved: at the fields that the server has rejected, above the form, or in a dialog. */
    showServerError(failure: unknown) {
      const fieldErrors: typeof serverErrors.value = {}
      for (const field of fields.value) {
        const text = fieldErrorFrom(failure, field)
        if (text) fieldErrors[field.name] = { text, value: written(values[field.name]) }
      }
      serverErrors.value = fieldErrors

      const isRejected = errorReasons(failure).length > 0
      const hasFieldErrors = Object.keys(fieldErrors).length > 0
      refusal.value = isRejected && !hasFieldErrors ? errorText(failure) : ''
      if (isRejected) void showFirstError()
      else void errorHandler.errorMessage(failure)
    },
  }
}

const compareInDocument = (a: HTMLElement, b: HTMLElement) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1

function focusInput(element: HTMLElement | null) {
  const invalidInput = element?.querySelector<HTMLElement>('[aria-invalid=true]')
  const firstInput = element?.querySelector<HTMLElement>(
    'input, select, textarea, button, [contenteditable], [tabindex="0"]',
  )
  element?.scrollIntoView({ block: 'center' })
  const target = invalidInput ?? firstInput ?? element
  target?.focus({ preventScroll: true })
}
