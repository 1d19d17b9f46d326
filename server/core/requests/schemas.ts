/** The few words that request schemas are written with. */
export const text = (maxLength: number, minLength = 0) => ({ type: 'string', minLength, maxLength })

export const textOrNull = (maxLength: number) => ({ type: 'string', maxLength, nullable: true })

/** Ids come as numbers and as texts, with no more digits than a number holds. */
export const id = {
  anyOf: [
    { type: 'integer', minimum: 0, maximum: 999_999_999_999_999 },
    { type: 'string', pattern: '^[0-9]{1,15}$' },
  ],
}
export const idOrNull = { anyOf: [...id.anyOf, { type: 'null' }] }
/** Forms also send an empty text for what was not chosen. */
export const idOrNothing = { anyOf: [...id.anyOf, { enum: [null, ''] }] }

/** A single value, such as the many ways in which "on" is sent. */
export const single = { anyOf: [text(1000), ...['boolean', 'number', 'null'].map(type => ({ type }))] }

/** Unix seconds, up to the last day whose year has four digits. */
export const time = { type: 'number', minimum: 0, maximum: 253_402_300_799 }

/** An object that needs these fields, and may have those. Others are let through, for apps that are newer. */
export const record = (needed: Record<string, object>, possible: Record<string, object> = {}) => ({
  type: 'object',
  required: Object.keys(needed),
  properties: { ...needed, ...possible },
})
