/** Schema of a string. The functions and constants in this file build the JSON schemas of requests. */
export const stringSchema = (maxLength: number, minLength = 0) => ({ type: 'string', minLength, maxLength })

export const nullableStringSchema = (maxLength: number) => ({ type: 'string', maxLength, nullable: true })

/** IDs are sent as numbers or strings, with no more digits than a number can hold. */
export const idSchema = {
  anyOf: [
    { type: 'integer', minimum: 0, maximum: 999_999_999_999_999 },
    { type: 'string', pattern: '^[0-9]{1,15}$' },
  ],
}
export const idOrNull = { anyOf: [...idSchema.anyOf, { type: 'null' }] }
/** Forms send an empty string if nothing was selected. */
export const optionalIdSchema = { anyOf: [...idSchema.anyOf, { enum: [null, ''] }] }

/** A scalar value, such as a flag, which apps send in many ways. */
export const scalarSchema = { anyOf: [stringSchema(1000), ...['boolean', 'number', 'null'].map(type => ({ type }))] }

/** Unix seconds, up to the end of the year 9999. */
export const timeSchema = { type: 'number', minimum: 0, maximum: 253_402_300_799 }

/** A field that apps still send, but the server ignores. */
export const unused = {}

type Fields = Record<string, object>
type Optional<Body> = {
  [Field in keyof Body]-?: Partial<Pick<Body, Field>> extends Pick<Body, Field> ? Field : never
}[keyof Body]

export interface ObjectSchema<Body = unknown> {
  type: 'object'
  required: string[]
  properties: Fields
  /** Never set. The compiler uses it to derive the type of the request body from the schema. */
  readonly carries?: Body
}

declare module 'fastify' {
  /** Derives the type of a route's input from its schema. */
  interface FastifyTypeProviderDefault {
    validator: this['schema'] extends ObjectSchema<infer Body> ? Body : unknown
  }
}

/**
 * Schema of an object with these required and optional fields. Other fields are accepted, since newer apps may send
 * them. With the type of the body, `objectSchema<Body>`, the compiler reports a field that is missing here.
 */
export function objectSchema(requiredFields: Fields, optionalFields?: Fields): ObjectSchema
export function objectSchema<Body extends object>(
  requiredFields: Record<Exclude<keyof Body, Optional<Body>>, object>,
  ...optionalFields: Optional<Body> extends never ? [] : [Record<Optional<Body>, object>]
): ObjectSchema<Body>
export function objectSchema(requiredFields: Fields, optionalFields: Fields = {}): ObjectSchema {
  return { type: 'object', required: Object.keys(requiredFields), properties: { ...requiredFields, ...optionalFields } }
}
