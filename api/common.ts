/** Ids travel as numbers and as texts; compare them with `sameId` only. */
export type Id = number | string

/** Flags that the server writes as a number, a text or a boolean. */
export type Flag = boolean | 0 | 1 | '0' | '1'

/** Whether a flag is set, or anything is there at all. */
export const hasValue = (value: unknown): boolean => Boolean(value) && value !== '0' && value !== 'false'

export interface Answer {
  success?: boolean
  /** Why `success` is false. */
  error?: string
  errors?: string | string[] | { key: string; data?: Record<string, unknown> }[]
}

export type AppType = 'stavora' | 'plenora' | 'salvora' | 'vemla'
export type AppOS = 'browserapp' | 'android' | 'ios'

/** People and groups by their numbers, or everybody. */
export interface RecipientsJson {
  user?: Id[]
  group?: Id[]
  all?: boolean
}
