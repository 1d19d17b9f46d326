import { ajax } from '@/core/requests/ajax.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import { written } from '@/ui/inputs/sameValue.ts'
import { onScopeDispose } from 'vue'
import { unsentText, storeInTime } from './unsentText.ts'

/**
 * Keeps on this device what somebody types into a form until she saves it or gives it up: her session may end, and phones
 * end an app in the background. `name` says what the form is about, and `secret` what no device keeps.
 */
export function keepTyped<Values extends object>(
  form: Pick<ReturnType<typeof useForm<Values>>, 'values' | 'typed' | 'isFound' | 'restore'>,
  name: string,
  secret: (keyof Values & string)[] = [],
) {
  const draft = unsentText(`form_${name}`)
  const left = Object.entries((draft.getState()?.values ?? {}) as typeof form.typed)
  // What others have changed since stays as it is: she would save hers over it without having seen it.
  const own = left.filter(([field, { former }]) => written((form.values as AnyValues)[field]) === former)
  form.isFound.value = own.length > 0
  void form.restore(Object.fromEntries(own.map(([field, { value }]) => [field, value])) as Partial<Values>)

  const typed = () => Object.entries(form.typed).filter(([field]) => !(secret as string[]).includes(field))
  storeInTime([typed], () => {
    const values = typed()
    if (values.length) draft.set('', { values: Object.fromEntries(values) })
    else draft.remove()
  })
  // Whoever leaves it has saved it, or thought better of it, unless it goes with her session.
  onScopeDispose(() => ajax.getUID() && draft.remove())
}
