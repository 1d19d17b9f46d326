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
  form: Pick<ReturnType<typeof useForm<Values>>, 'values' | 'unsaved' | 'isFound' | 'restore'>,
  name: string,
  secret: (keyof Values & string)[] = [],
) {
  const draft = unsentText(`form_${name}`)
  const storedFields = Object.entries((draft.getState()?.values ?? {}) as typeof form.unsaved)
  const formValues = form.values as AnyValues
  // Fields that others have changed since are not restored: saving would overwrite changes that the user hasn't seen.
  const restorableFields = storedFields.filter(([field, { former }]) => written(formValues[field]) === former)
  const restoredValues = Object.fromEntries(restorableFields.map(([field, { value }]) => [field, value]))
  form.isFound.value = restorableFields.length > 0
  void form.restore(restoredValues as Partial<Values>)

  const storableInput = () => Object.entries(form.unsaved).filter(([field]) => !(secret as string[]).includes(field))
  function store() {
    const input = storableInput()
    if (input.length) draft.set('', { values: Object.fromEntries(input) })
    else draft.remove()
  }
  autosave([storableInput], store)
  onScopeDispose(() => {
    // If the user leaves the form, it was saved or discarded, so remove the stored input. Keep it if only the session
    // has ended.
    const isSignedIn = Boolean(ajax.getUID())
    if (isSignedIn) draft.remove()
  })
}
