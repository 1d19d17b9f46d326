/** IDs travel as numbers or strings. Compare them with `sameId` only. */
export type Id = number | string

/** A flag as the server sends it: a number, string or boolean. */
export type Flag = boolean | 0 | 1 | '0' | '1'

/** Whether a flag is set. Also true for any other value that isn't empty. */
export const hasValue = (value: unknown): boolean => Boolean(value) && value !== '0' && value !== 'false'

export interface Answer {
  success?: boolean
  /** Why `success` is false. */
  error?: string
  errors?: string | string[] | { key: string; data?: Record<string, unknown> }[]
}

export type AppType = 'stavora' | 'plenora' | 'salvora' | 'vemla'
export type AppOS = 'browserapp' | 'android' | 'ios'

/** IDs of users and groups, or `all` for everybody. */
export interface RecipientsJson {
  user?: Id[]
  group?: Id[]
  all?: boolean
}
