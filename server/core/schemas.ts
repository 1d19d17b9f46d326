/** The few words that request schemas are written with. */
export const text = (maxLength: number, minLength = 0) => ({ type: 'string', minLength, maxLength })

export const textOrNull = (maxLength: number) => ({ type: 'string', maxLength, nullable: true })

/** Ids come as numbers and as texts. */
export const id = { anyOf: [{ type: 'integer' }, { type: 'string', pattern: '^[0-9]{1,15}$' }] }

/** An object that needs these fields, and may have those. Others are let through, for apps that are newer. */
export const record = (needed: Record<string, object>, possible: Record<string, object> = {}) => ({
  type: 'object',
  required: Object.keys(needed),
  properties: { ...needed, ...possible },
})
