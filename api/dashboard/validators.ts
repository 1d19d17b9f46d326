/** Validates a value sent by a client. Returns it as it may be stored, or undefined if it is invalid. */
export type Validator = ((value: unknown) => unknown) & { isOptional?: true }

const validIf =
  (isValid: (value: unknown) => boolean): Validator =>
  value =>
    isValid(value) ? value : undefined

export const flag = validIf(value => typeof value === 'boolean')
export const oneOf = (...values: unknown[]) => validIf(value => values.includes(value))
export const text = (maxLength: number, minLength = 0) =>
  validIf(value => typeof value === 'string' && value.length >= minLength && value.length <= maxLength)
export const textMatching = (form: RegExp) => validIf(value => typeof value === 'string' && form.test(value))

/** Converts a number to text, since clients send numbers in either form. Returns an empty text for other types. */
function toText(value: unknown): string {
  if (typeof value === 'number') return String(value)
  return typeof value === 'string' ? value : ''
}
export const numberIn = (min: number, max: number) =>
  validIf(value => /^-?\d+(\.\d+)?$/.test(toText(value)) && Number(value) >= min && Number(value) <= max)
export const id = validIf(value => /^[1-9]\d{0,14}$/.test(toText(value)))

export const listOf =
  (validate: Validator, maxLength = 100): Validator =>
  value => {
    if (!Array.isArray(value) || value.length > maxLength) return undefined
    const items = value.map(validate)
    return items.includes(undefined) ? undefined : items
  }

/** Makes a field of `recordOf()` optional. */
export const optional = (validate: Validator): Validator =>
  Object.assign((value: unknown) => validate(value), { isOptional: true as const })

/** Validates an object field by field. Unknown fields are dropped. */
export const recordOf =
  (fields: Record<string, Validator>): Validator =>
  value => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
    const result: Record<string, unknown> = {}
    for (const [name, validate] of Object.entries(fields)) {
      const fieldValue = Object.hasOwn(value, name) ? (value as Record<string, unknown>)[name] : undefined
      const isMissing = fieldValue === undefined || fieldValue === null
      if (isMissing && validate.isOptional) continue
      const validValue = validate(fieldValue)
      if (validValue === undefined) return undefined
      result[name] = validValue
    }
    return result
  }
