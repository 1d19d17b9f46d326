import { ajax } from '@/core/requests/ajax.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import { written } from '@/ui/inputs/serializeValue.ts'
import { onScopeDispose } from 'vue'
import { unsentText, autosave } from './unsentText.ts'

/**
 * Stores the input of a form on this device until it is saved or discarded, since the session may end, and phones close
 * apps in the background. `name` identifies the form; fields in `secret` are never stored.
 */
export function persistFormInput<Values extends object>(
  form: Pick<ReturnType<typeof useForm<Values>>, 'values' | 'typed' | 'isFound' | 'restore'>,
  name: string,
  secret: (keyof Values & string)[] = [],
) {
  const draft = unsentText(`form_${name}`)
  const storedFields = Object.entries((draft.getState()?.values ?? {}) as typeof form.typed)
  // Fields that others have changed since are not restored: saving would overwrite changes that the user hasn't seen.
  const restorable = storedFields.filter(([field, { former }]) => written((form.values as AnyValues)[field]) === former)
  form.isFound.value = restorable.length > 0
  void form.restore(Object.fromEntries(restorable.map(([field, { value }]) => [field, value])) as Partial<Values>)

  const typed = () => Object.entries(form.typed).filter(([field]) => !(secret as string[]).includes(field))
  autosave([typed], () => {
    const values = typed()
    if (values.length) draft.set('', { values: Object.fromEntries(values) })
    else draft.remove()
  })
  // If the user leaves the form, it was saved or discarded, so remove the stored input. Keep it if only the session has
  // ended.
  onScopeDispose(() => ajax.getUID() && draft.remove())
}
