import { lang } from '@/i18n/lang.ts'
import type { FormField } from '@/ui/forms/formFields.ts'
import TextInput from '@/ui/inputs/TextInput.vue'

export interface NewPin {
  new1: string
  new2: string
}

/** Settings of a PIN field: it accepts digits only, and opens the numeric keypad on phones. */
const digits = { type: 'password', inputmode: 'numeric', mask: '#'.repeat(20), autocomplete: 'off' }

/** Form fields for a new PIN and its repetition. */
export const newPinFields = ({ new1 }: NewPin): FormField<NewPin>[] => [
  {
    name: 'new1',
    type: 'own',
    component: TextInput,
    settings: digits,
    label: lang.t('New PIN', 'user'),
    hint: lang.t('At least 4 digits', 'user'),
    required: true,
    check: pin => String(pin).length < 4 && lang.t('A PIN needs at least 4 digits', 'user'),
  },
  {
    name: 'new2',
    type: 'own',
    component: TextInput,
    settings: digits,
    label: lang.t('Confirm new PIN', 'user'),
    required: true,
    check: pin => pin !== new1 && lang.t('The PINs do not match.', 'user'),
  },
]
