import type { TagInputItem } from '@/core/people/recipients.ts'
import { userIsInRecipients } from '@/core/people/recipients.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { inheritedRecord } from '@api/house/inheritance.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { computed, watch } from 'vue'
import { hasFormRight } from './formKinds.ts'
import { extraName, isForSeveral, isTask } from './taskForm.ts'
import { needsAcceptance, autoTitle, peopleOfType, typeOptions } from './typeDefaults.ts'
import type { TaskFormApi } from './useTaskForm.ts'

const idsOf = (items: TagInputItem[]) => items.map(({ type, ID }) => `${type}/${ID}`).join()

/**
 * Fills in what follows from the selected category and location, unless the user has changed it. Existing entries keep
 * their values.
 */
export function useTypeDefaults({ form, type, quorlID, kind, isNew, isDispatched }: TaskFormApi) {
  const { values } = form
  const path = computed((): CategoryTreeNode[] => {
    const { tree } = kind.value
    const chosen = values.category[0]?.ID
    const root = tree?.get(quorlID.value)
    return (chosen ? tree?.getPath(chosen) : undefined) ?? (root ? [root] : [])
  })
  const dispatcher = computed(() => (isTask(type.value) ? [] : peopleOfType(path.value, 'dispatcher')))
  const me = user.get()
  watch(
    () => dispatcher.value.length > 0 && !userIsInRecipients(me?.ID ?? 0, dispatcher.value),
    isNeeded => (isDispatched.value = isNeeded),
    { immediate: true, flush: 'sync' },
  )

  /**
   * Sets recipients or observers to those of the selected type. People chosen by the user are kept, unless somebody
   * else assigns the entries of the new type.
   */
  function setPeople(
    name: 'recipientList' | 'observers',
    field: 'defaultRecipients' | 'defaultObservers',
    previousPath: CategoryTreeNode[],
  ) {
    const defaults = peopleOfType(path.value, field)
    const previousDefaults = idsOf(peopleOfType(previousPath, field))
    const hasOwn = values[name].length > 0 && idsOf(values[name]) !== previousDefaults
    // Reloading the same type must not restore people whom the user has removed.
    const isOther = previousPath.length > 0 && !sameId(path.value.at(-1)?.ID ?? 0, previousPath.at(-1)!.ID)
    const isOverruled = isOther && !isTask(type.value) && isDispatched.value && defaults.length > 0
    if ((!hasOwn && idsOf(defaults) !== previousDefaults) || isOverruled) form.replace({ [name]: defaults })
  }

  function setText(previousPath: CategoryTreeNode[]) {
    const fields = inheritedRecord(path.value, 'additionalFields')
    const { defaultText: last = '' } = inheritedRecord(previousPath, 'additionalFields')
    const { defaultText = '', ...others } = fields
    if (defaultText !== last && (!values.body || values.body === last)) form.replace({ body: String(defaultText) })
    form.fill(Object.fromEntries(Object.entries(others).map(([name, value]) => [extraName(name), value])))
  }

  if (isNew) {
    const canAssignOthers = computed(() => hasFormRight('give', type.value, quorlID.value))
    const currentUser: TagInputItem[] = me ? [{ type: 'user', ID: me.ID, name: me.name }] : []
    watch(
      [path, canAssignOthers] as const,
      ([, mayChoose], [former = [], couldChoose]) => {
        if (mayChoose !== couldChoose) form.replace({ recipientList: mayChoose ? [] : currentUser })
        if (mayChoose) setPeople('recipientList', 'defaultRecipients', couldChoose ? former : [])
        setPeople('observers', 'defaultObservers', former)
        setText(former)
        if (isTask(type.value)) return
        const options = typeOptions(path.value)
        form.fill({ ...options, public: hasFormRight('hide', type.value, quorlID.value) ? options.public : true })
      },
      { immediate: true },
    )
    /**
     * Whether there are several recipients. While the user replaces a group by another one, there are none for a
     * moment: keep the previous result.
     */
    const goesToSeveral = computed<boolean>((last = false) =>
      values.recipientList.length || values.toAll || isDispatched.value ? isForSeveral(values) : last,
    )
    // For entries of tools, such as lost property, only the type decides.
    const isAsked = () => goesToSeveral.value && !kind.value.tool
    watch(
      () => needsAcceptance(isTask(type.value) ? undefined : path.value, values.taskType, isAsked()),
      needsAcception => form.fill({ needsAcception }),
      { immediate: true },
    )
  }

  watch(
    () => autoTitle(type.value, values.category, values.location),
    (title, previous) => {
      // A title that the user has entered stays.
      if (!isTask(type.value) && (!values.headline || values.headline === previous)) form.replace({ headline: title })
    },
    { immediate: isNew },
  )
  return path
}
