import type { TagInputItem } from '@/core/people/recipients.ts'
import { userIsInRecipients } from '@/core/people/recipients.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { inheritedRecord } from '@api/org/inheritance.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { computed, watch } from 'vue'
import { hasFormRight } from './formKinds.ts'
import { extraName, isForSeveral, isTask } from './taskForm.ts'
import { needsAcceptance, autoTitle, peopleOfType, typeOptions, typePath } from './typeDefaults.ts'
import type { TaskFormApi } from './useTaskForm.ts'

/** Returns a text for comparing two selections of people. */
const idsOf = (items: TagInputItem[]) => items.map(({ type, ID }) => `${type}/${ID}`).join()

/**
 * Fills in the defaults of the selected category, or of the hotel's root category if none is selected:
 *
 * - recipients and observers
 * - text, and the additional fields of a tool
 * - options such as priority or escalation, but not for tasks, walks and inspections, whose categories have none
 * - title: category and location, such as "Taps · Room 214", but not for tasks, walks and inspections
 *
 * When the category changes, values that still are the defaults of the previous category are replaced. Values that the
 * user or a template has set are kept. In existing entries, only such a default title changes. `useTaskForm()` lists
 * all sources of values.
 */
export function useTypeDefaults({ form, type, quorlID, kind, isNew, isDispatched }: TaskFormApi) {
  const { values } = form
  const path = computed(() => typePath(kind.value.tree, quorlID.value, values.category[0]?.ID))
  const dispatchers = computed(() => (isTask(type.value) ? [] : peopleOfType(path.value, 'dispatcher')))
  const me = user.get()
  watch(
    // Dispatchers assign their own entries while they create them.
    () => dispatchers.value.length > 0 && !userIsInRecipients(me?.ID ?? 0, dispatchers.value),
    isNeeded => (isDispatched.value = isNeeded),
    { immediate: true, flush: 'sync' },
  )

  /**
   * Sets recipients or observers to the default people of the selected category. People chosen by the user are kept.
   * Only if somebody else dispatches the entries of the new category, its default people replace them.
   */
  function setPeople(
    name: 'recipientList' | 'observers',
    field: 'defaultRecipients' | 'defaultObservers',
    previousPath: CategoryTreeNode[],
  ) {
    const defaults = peopleOfType(path.value, field)
    const defaultIDs = idsOf(defaults)
    const previousDefaultIDs = idsOf(peopleOfType(previousPath, field))
    const wereChosenByUser = values[name].length > 0 && idsOf(values[name]) !== previousDefaultIDs
    // The same category may just have been reloaded: that must not restore people whom the user has removed.
    const hasNewDefaults = defaultIDs !== previousDefaultIDs
    const isOtherCategory = previousPath.length > 0 && !sameId(path.value.at(-1)?.ID ?? 0, previousPath.at(-1)!.ID)
    const overrulesUser = isOtherCategory && !isTask(type.value) && isDispatched.value && defaults.length > 0
    if ((hasNewDefaults && !wereChosenByUser) || overrulesUser) form.replace({ [name]: defaults })
  }

  /** Sets the text to the default of the selected category, unless the user has changed it. Fills the tool's fields. */
  function setText(previousPath: CategoryTreeNode[]) {
    const { defaultText = '', ...extraValues } = inheritedRecord(path.value, 'additionalFields')
    const { defaultText: previousDefault = '' } = inheritedRecord(previousPath, 'additionalFields')
    const wasWrittenByUser = values.body && values.body !== previousDefault
    if (defaultText !== previousDefault && !wasWrittenByUser) form.replace({ body: String(defaultText) })

    const namedValues = Object.entries(extraValues).map(([name, value]) => [extraName(name), value])
    form.fill(Object.fromEntries(namedValues))
  }

  function setOptions() {
    const options = typeOptions(path.value)
    // Users who may not hide entries have no choice: everybody can read theirs.
    const mayHide = hasFormRight('hide', type.value, quorlID.value)
    form.fill({ ...options, public: mayHide ? options.public : true })
  }

  if (isNew) {
    const canAssignOthers = computed(() => hasFormRight('give', type.value, quorlID.value))
    const currentUser: TagInputItem[] = me ? [{ type: 'user', ID: me.ID, name: me.name }] : []
    watch(
      [path, canAssignOthers] as const,
      ([, canAssign], [previousPath = [], couldAssign]) => {
        // Users who can't assign entries to others are the recipients themselves.
        if (canAssign !== couldAssign) form.replace({ recipientList: canAssign ? [] : currentUser })
        if (canAssign) setPeople('recipientList', 'defaultRecipients', couldAssign ? previousPath : [])
        setPeople('observers', 'defaultObservers', previousPath)
        setText(previousPath)
        if (!isTask(type.value)) setOptions()
      },
      { immediate: true },
    )
    /**
     * Whether there are several recipients. While the user replaces a group by another one, there are none for a
     * moment: keep the previous result.
     */
    const goesToSeveral = computed<boolean>((previousResult = false) => {
      const hasRecipients = values.recipientList.length > 0 || values.toAll || isDispatched.value
      return hasRecipients ? isForSeveral(values) : previousResult
    })
    // For entries of tools, such as lost property, only the type decides.
    const isForSeveralPeople = () => goesToSeveral.value && !kind.value.tool
    watch(
      () => needsAcceptance(isTask(type.value) ? undefined : path.value, values.taskType, isForSeveralPeople()),
      needsAcception => form.fill({ needsAcception }),
      { immediate: true },
    )
  }

  watch(
    () => autoTitle(type.value, values.category, values.location),
    (title, previousTitle) => {
      if (isTask(type.value)) return
      const wasWrittenByUser = values.headline && values.headline !== previousTitle
      if (!wasWrittenByUser) form.replace({ headline: title })
    },
    { immediate: isNew },
  )
  return path
}
