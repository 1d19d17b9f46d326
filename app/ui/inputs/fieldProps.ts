/** Props that every input has, besides its value. */
export interface FieldProps {
  label: string
  /** Error text, shown below the field. */
  error?: string
  hint?: string
  disable?: boolean
}

export interface DateProps extends FieldProps {
  withWeekday?: boolean
  /** Whether the date is in the future, such as a deadline. If no year is typed, it is chosen accordingly. */
  isPlanned?: boolean
  /** Whether the button that clears the field is hidden. */
  required?: boolean
}
