import { lang } from '@/i18n/lang.ts'

export type OptionError = 'EMPTY_SELECT_ENTRY' | 'DOUBLE_SELECT_ENTRY'

/** Returns the error of an option: it has no text, or an earlier option has the same one. */
export function optionErrorAt(index: number, options: string[]): OptionError | undefined {
  const option = options[index]!
  if (!option.trim()) return 'EMPTY_SELECT_ENTRY'
  return options.indexOf(option) < index ? 'DOUBLE_SELECT_ENTRY' : undefined
}

/** Returns the first error in the options of a question. */
export const firstOptionError = (options: string[]): OptionError | undefined =>
  options.map((_, index) => optionErrorAt(index, options)).find(Boolean)

export const optionErrorText = (error: OptionError): string =>
  error === 'EMPTY_SELECT_ENTRY'
    ? lang.t('Please enter an option text!', 'checklist')
    : lang.t('You already entered this option!', 'checklist')
