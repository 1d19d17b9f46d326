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

/** Sent as ever, and read by nobody here. */
export const unused = {}

type Fields = Record<string, object>
type Optional<Body> = {
  [Field in keyof Body]-?: Partial<Pick<Body, Field>> extends Pick<Body, Field> ? Field : never
}[keyof Body]

export interface Checked<Body = unknown> {
  type: 'object'
  required: string[]
  properties: Fields
  /** Known to the compiler alone. */
  readonly carries?: Body
}

declare module 'fastify' {
  /** What a route gets is what its check says. */
  interface FastifyTypeProviderDefault {
    validator: this['schema'] extends Checked<infer Body> ? Body : unknown
  }
}

/**
 * An object that needs these fields, and may have those. Others are let through, for apps that are newer. With the type of
 * what is sent, `record<Body>`, the compiler names a field that is forgotten here.
 */
export function record(needed: Fields, possible?: Fields): Checked
export function record<Body extends object>(
  needed: Record<Exclude<keyof Body, Optional<Body>>, object>,
  ...possible: Optional<Body> extends never ? [] : [Record<Optional<Body>, object>]
): Checked<Body>
export function record(needed: Fields, possible: Fields = {}): Checked {
  return { type: 'object', required: Object.keys(needed), properties: { ...needed, ...possible } }
}
