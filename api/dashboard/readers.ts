/** Gives a value from outside as it may be stored; nothing when it makes no sense. */
export type Reader = ((value: unknown) => unknown) & { isOptional?: true }

const that =
  (isRight: (value: unknown) => boolean): Reader =>
  value =>
    isRight(value) ? value : undefined

export const flag = that(value => typeof value === 'boolean')
export const oneOf = (...values: unknown[]) => that(value => values.includes(value))
export const text = (maxLength: number, minLength = 0) =>
  that(value => typeof value === 'string' && value.length >= minLength && value.length <= maxLength)
export const textLike = (form: RegExp) => that(value => typeof value === 'string' && form.test(value))

/** Numbers also come as texts. */
const written = (value: unknown) => (typeof value === 'number' ? String(value) : typeof value === 'string' ? value : '')
export const numberIn = (least: number, most: number) =>
  that(value => /^-?\d+(\.\d+)?$/.test(written(value)) && Number(value) >= least && Number(value) <= most)
export const id = that(value => /^[1-9]\d{0,14}$/.test(written(value)))

export const listOf =
  (reader: Reader, most = 100): Reader =>
  value => {
    if (!Array.isArray(value) || value.length > most) return undefined
    const read = value.map(reader)
    return read.includes(undefined) ? undefined : read
  }

/** What may be missing. */
export const optional = (reader: Reader): Reader =>
  Object.assign((value: unknown) => reader(value), { isOptional: true as const })

/** Leaves away what it doesn't know. */
export const recordOf =
  (fields: Record<string, Reader>): Reader =>
  value => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
    const known: Record<string, unknown> = {}
    for (const [name, reader] of Object.entries(fields)) {
      const given = Object.hasOwn(value, name) ? (value as Record<string, unknown>)[name] : undefined
      if (reader.isOptional && (given === undefined || given === null)) continue
      const read = reader(given)
      if (read === undefined) return undefined
      known[name] = read
    }
    return known
  }
