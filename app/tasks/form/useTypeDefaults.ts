import type { TagInputItem } from '@/core/people/recipients.ts'
import { userIsInRecipients } from '@/core/people/recipients.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { inheritedRecord } from '@api/org/inheritance.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { computed, watch, type Ref } from 'vue'
import { hasFormRight } from './formKinds.ts'
import { isForSeveral, isTask } from './taskForm.ts'
import { needsAcceptance, autoTitle, peopleOfType, typeOptions, typePath } from './typeDefaults.ts'
import type { TaskFormApi } from './useTaskForm.ts'

type Path = CategoryTreeNode[]

/**
 * Fills in the defaults of the selected category, or of the hotel's root category if none is selected:
 *
 * - recipients and observers
 * - text; `useExtraFields()` fills the additional fields of a tool
 * - options such as priority or escalation, but not for tasks, walks and inspections, whose categories have none
 * - title: category and location, such as "Taps · Room 214", but not for tasks, walks and inspections
 *
 * When the category changes, values that still are the defaults of the previous category are replaced. Values that the
 * user or a template has set are kept. In existing entries, only such a default title changes. `useTaskForm()` lists
 * all sources of values.
 *
 * Returns the path of the category, from the root.
 */
export function useTypeDefaults(task: TaskFormApi) {
  const { form, quorlID, kind, isNew } = task
  const path = computed(() => typePath(kind.value.tree, quorlID.value, form.values.category[0]?.ID))
  watchDispatcher(task, path)
  if (isNew) {
    fillFromCategory(task, path)
    watchAcceptance(task, path)
  }
  generateTitle(task)
  return path
}

/** Keeps up to date whether somebody else assigns the entries of the selected category: its dispatcher. */
function watchDispatcher({ type, isDispatched }: TaskFormApi, path: Readonly<Ref<Path>>) {
  const dispatchers = computed(() => (isTask(type.value) ? [] : peopleOfType(path.value, 'dispatcher')))
  const me = user.get()?.ID ?? 0
  watch(
    // Dispatchers assign their own entries while they create them.
    () => dispatchers.value.length > 0 && !userIsInRecipients(me, dispatchers.value),
    isNeeded => (isDispatched.value = isNeeded),
    { immediate: true, flush: 'sync' },
  )
}

/** Fills a new entry with the defaults of its category, and again whenever another one is selected. */
function fillFromCategory(task: TaskFormApi, path: Readonly<Ref<Path>>) {
  const { form, type, quorlID } = task
  const me = user.get()
  const currentUser: TagInputItem[] = me ? [{ type: 'user', ID: me.ID, name: me.name }] : []
  const canAssignOthers = computed(() => hasFormRight('give', type.value, quorlID.value))
  watch(
    [path, canAssignOthers] as const,
    ([newPath, canAssign], [previousPath = [], couldAssign]) => {
      // Users who can't assign entries to others are the recipients themselves.
      if (canAssign !== couldAssign) form.replace({ recipientList: canAssign ? [] : currentUser })
      if (canAssign) setPeople(task, 'recipientList', newPath, couldAssign ? previousPath : [])
      setPeople(task, 'observers', newPath, previousPath)
      setText(task, newPath, previousPath)
      if (!isTask(type.value)) setOptions(task, newPath)
    },
    { immediate: true },
  )
}

/** The settings of a category that contain the default people for a field of the form. */
const defaultsFor = { recipientList: 'defaultRecipients', observers: 'defaultObservers' } as const

/** Returns a text for comparing two selections of people. */
const idsOf = (items: TagInputItem[]) => items.map(({ type, ID }) => `${type}/${ID}`).join()

/**
 * Sets recipients or observers to the default people of the selected category. People chosen by the user are kept. Only
 * if somebody else dispatches the entries of the new category, its default people replace them.
 */
function setPeople(
  { form, type, isDispatched }: TaskFormApi,
  name: 'recipientList' | 'observers',
  path: Path,
  previousPath: Path,
) {
  const people = form.values[name]
  const defaults = peopleOfType(path, defaultsFor[name])
  const previousDefaultIDs = idsOf(peopleOfType(previousPath, defaultsFor[name]))
  const wereChosenByUser = people.length > 0 && idsOf(people) !== previousDefaultIDs
  // The same category may just have been reloaded: that must not restore people whom the user has removed.
  const hasNewDefaults = idsOf(defaults) !== previousDefaultIDs
  const isOtherCategory = previousPath.length > 0 && !sameId(path.at(-1)?.ID ?? 0, previousPath.at(-1)!.ID)
  const overrulesUser = isOtherCategory && !isTask(type.value) && isDispatched.value && defaults.length > 0
  if ((hasNewDefaults && !wereChosenByUser) || overrulesUser) form.replace({ [name]: defaults })
}

/** Sets the text to the default of the selected category, unless the user has changed it. */
function setText({ form }: TaskFormApi, path: Path, previousPath: Path) {
  const { defaultText = '' } = inheritedRecord(path, 'additionalFields')
  const { defaultText: previousDefault = '' } = inheritedRecord(previousPath, 'additionalFields')
  const { body } = form.values
  const wasWrittenByUser = body && body !== previousDefault
  if (defaultText !== previousDefault && !wasWrittenByUser) form.replace({ body: String(defaultText) })
}

function setOptions({ form, type, quorlID }: TaskFormApi, path: Path) {
  const options = typeOptions(path)
  // Users who may not hide entries have no choice: everybody can read theirs.
  const mayHide = hasFormRight('hide', type.value, quorlID.value)
  form.fill({ ...options, public: mayHide ? options.public : true })
}

/** Keeps up to date whether the recipients of a new entry have to accept it. */
function watchAcceptance({ form, type, kind, isDispatched }: TaskFormApi, path: Readonly<Ref<Path>>) {
  const { values } = form
  /**
   * Whether there are several recipients. While the user replaces a group by another one, there are none for a moment:
   * keep the previous result.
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

/** Keeps the title in line with the category and location, unless the user has written one. */
function generateTitle({ form, type, isNew }: TaskFormApi) {
  const { values } = form
  watch(
    () => autoTitle(type.value, values.category, values.location),
    (title, previousTitle) => {
      if (isTask(type.value)) return
      const wasWrittenByUser = values.headline && values.headline !== previousTitle
      if (!wasWrittenByUser) form.replace({ headline: title })
    },
    { immediate: isNew },
  )
}
