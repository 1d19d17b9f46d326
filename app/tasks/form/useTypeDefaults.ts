import type { TagInputItem } from '@/core/people/recipients.ts'
import { userIsInRecipients } from '@/core/people/recipients.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { inheritedRecord } from '@api/house/inheritance.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { computed, watch } from 'vue'
import { mayInForm } from './formKinds.ts'
import { extraName, isForSeveral, isTask } from './taskForm.ts'
import { acceptance, autoTitle, peopleOfType, typeOptions } from './typeDefaults.ts'
import type { TaskFormApi } from './useTaskForm.ts'

const idsOf = (items: TagInputItem[]) => items.map(({ type, ID }) => `${type}/${ID}`).join()

/** What follows from the chosen type and place, as long as nobody has said otherwise. An entry keeps what it says. */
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

  /** Only those who hand entries out themselves keep to whom they have chosen; for others the type knows better. */
  function setPeople(
    name: 'recipientList' | 'observers',
    field: 'defaultRecipients' | 'defaultObservers',
    former: CategoryTreeNode[],
  ) {
    const wanted = peopleOfType(path.value, field)
    const last = idsOf(peopleOfType(former, field))
    const hasOwn = values[name].length > 0 && idsOf(values[name]) !== last
    // Types that are read again say the same: whom she has taken out stays out, and whom she has chosen stays.
    const isOther = former.length > 0 && !sameId(path.value.at(-1)?.ID ?? 0, former.at(-1)!.ID)
    const isOverruled = isOther && !isTask(type.value) && isDispatched.value && wanted.length > 0
    if ((!hasOwn && idsOf(wanted) !== last) || isOverruled) form.replace({ [name]: wanted })
  }

  function setText(former: CategoryTreeNode[]) {
    const fields = inheritedRecord(path.value, 'additionalFields')
    const { defaultText: last = '' } = inheritedRecord(former, 'additionalFields')
    const { defaultText = '', ...others } = fields
    if (defaultText !== last && (!values.body || values.body === last)) form.replace({ body: String(defaultText) })
    form.fill(Object.fromEntries(Object.entries(others).map(([name, value]) => [extraName(name), value])))
  }

  if (isNew) {
    const mayChooseOthers = computed(() => mayInForm('give', type.value, quorlID.value))
    const own: TagInputItem[] = me ? [{ type: 'user', ID: me.ID, name: me.name }] : []
    watch(
      [path, mayChooseOthers] as const,
      ([, mayChoose], [former = [], couldChoose]) => {
        if (mayChoose !== couldChoose) form.replace({ recipientList: mayChoose ? [] : own })
        if (mayChoose) setPeople('recipientList', 'defaultRecipients', couldChoose ? former : [])
        setPeople('observers', 'defaultObservers', former)
        setText(former)
        if (isTask(type.value)) return
        const options = typeOptions(path.value)
        form.fill({ ...options, public: mayInForm('hide', type.value, quorlID.value) ? options.public : true })
      },
      { immediate: true },
    )
    /** Whoever takes out one group to choose another has nobody in between, which says nothing yet. */
    const goesToSeveral = computed<boolean>((last = false) =>
      values.recipientList.length || values.toAll || isDispatched.value ? isForSeveral(values) : last,
    )
    // Of the entries of tools, such as lost things, their types alone say it.
    const isAsked = () => goesToSeveral.value && !kind.value.tool
    watch(
      () => acceptance(isTask(type.value) ? undefined : path.value, values.taskType, isAsked()),
      needsAcception => form.fill({ needsAcception }),
      { immediate: true },
    )
  }

  watch(
    () => autoTitle(type.value, values.category, values.location),
    (title, former) => {
      // A title of one's own stays.
      if (!isTask(type.value) && (!values.headline || values.headline === former)) form.replace({ headline: title })
    },
    { immediate: isNew },
  )
  return path
}
