/** What every input takes, besides its value. */
export interface FieldProps {
  label: string
  /** What is wrong with the value, told below the field. */
  error?: string
  hint?: string
  disable?: boolean
}
