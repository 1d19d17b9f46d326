/*
 * Builds the form's field list from the values typed so far and the stored address. The list has
 * one field until the typed address differs from the stored one, then gains a second for repeating
 * it. Both checks return an error text, or false if the value passes. The list must be rebuilt
 * when `email` changes, because the repetition is compared with the value passed in.
 */
import { lang } from '@/i18n/lang.ts'
import type { FormField } from '@/ui/forms/formFields.ts'
import { isEmailAddress } from '@api/account/emailAddress.ts'

export interface EmailValues {
  email: string
  emailConfirm: string
}

interface Options {
  /** The stored address. A different one has to be entered twice. */
  stored: string
  required?: boolean
  disable?: boolean
  hint?: string
}

/** Form fields for changing an e-mail address. */
export function emailFields(
  { email }: EmailValues,
  { stored, required, disable, hint }: Options,
): FormField<EmailValues>[] {
  const invalidText = lang.t('Please enter a valid e-mail address', 'user')
  const addressField: FormField<EmailValues> = {
    name: 'email',
    type: 'email',
    autocomplete: 'email',
    maxlength: 200,
    label: lang.t('E-mail', 'user'),
    required,
    disable,
    hint,
    check: address => !isEmailAddress(address) && invalidText,
    reasons: { 'Please enter a valid e-mail address': invalidText },
  }
  // Spaces around the typed address don't count as a change, and an emptied field needs no
  // repetition.
  const isNewAddress = email !== '' && email.trim() !== stored
  if (!isNewAddress) return [addressField]
  return [
    addressField,
    {
      name: 'emailConfirm',
      type: 'email',
      autocomplete: 'off',
      maxlength: 200,
      label: lang.t('Confirm e-mail address', 'user'),
      required: true,
      check: address => address.trim() !== email.trim() && lang.t('The e-mail addresses do not match.', 'user'),
    },
  ]
}
