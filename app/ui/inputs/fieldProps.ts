/** What every input takes, besides its value. */
export interface FieldProps {
  label: string
  /** What is wrong with the value, told below the field. */
  error?: string
  hint?: string
  disable?: boolean
}

export interface DateProps extends FieldProps {
  withWeekday?: boolean
  /** It lies ahead, as a deadline does; a year that isn't typed goes by that. */
  isPlanned?: boolean
  /** No button empties it. */
  required?: boolean
}
