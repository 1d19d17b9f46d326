import { ajax } from '@/core/ajax.ts'
import { freeTag, type TagInputItem } from '@/core/recipients.ts'
import { roomLocations, taskCategories, type TreeQuestions } from '@/core/trees.ts'
import type { useEditLock } from '@/entries/form/useEditLock.ts'
import type { ContentRole } from '@/entries/form/useFormContent.ts'
import { firstDate, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { queuedFile } from '@/entries/uploads/queuedFile.ts'
import type { Checklist } from '@api/checklists.ts'
import type { Id } from '@api/common.ts'
import type { TaskDetailAnswer, TaskEvent } from '@api/tasks.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { newChecklist } from '../checklists/editing.ts'
import { continuedList } from './checklistOfForm.ts'
import { fromEvent } from './formRequest.ts'
import { namesFor } from './names.ts'
import type { TaskForm } from './taskForm.ts'
import type { TaskFormState } from './taskFormState.ts'

const checklistIn = ({ attachements }: TaskEvent) =>
  attachements.find(({ role }) => role === 'checklist')?.item as Checklist | undefined

/** Nothing that could be shown is held up by a tree that can't be had. */
const whenKnown = (...trees: (TreeQuestions | undefined)[]) =>
  Promise.all(trees.map(tree => tree?.ready?.().catch(() => undefined)))

/** How the form is filled: with an entry, with what a draft or template holds, and with what the way here says. */
export function taskContent(state: TaskFormState, lock: ReturnType<typeof useEditLock>) {
  const { opened, form, list, type, quorlID, kind, entry, files } = state
  const filesOf = (event: TaskEvent) => ({ ...event, attachementPoolID: event.attachementPoolID ?? 0 })

  async function read(taskID: Id): Promise<TaskDetailAnswer> {
    const answer = await ajax(`tasks2/detail?taskID=${taskID}&dayID=0`).get<TaskDetailAnswer>(false)
    state.isFilled.value = true
    return answer
  }

  async function valuesOf(event: TaskEvent): Promise<TaskForm> {
    type.value = event.type.replace('_TEMPLATE', '')
    await whenKnown(kind.value.tree, roomLocations)
    return fromEvent(event, namesFor(kind.value.tree, event), opened.changed?.editMode, state.timezone.value)
  }

  function beginWith(event: TaskEvent) {
    const { taskID, dayID } = event
    list.begin(checklistIn(event), true)
    files.begin(filesOf(event), { taskID, dayID })
  }

  async function openEntry() {
    const { taskID, dayID } = opened.changed!
    const { event, isLocked } = await ajax('tasks2/detail').post<TaskDetailAnswer>({ taskID, dayID })
    quorlID.value = event.quorlID
    entry.value = event
    form.fill(await valuesOf(event))
    beginWith(event)
    void lock.take({ itemType: 'task', itemID: taskID, quorlID: event.quorlID }, isLocked)
  }

  /** The first date is reckoned from today; what somebody has typed meanwhile stays. */
  async function fillFromTemplate(event: TaskEvent, { options }: TemplateRecord) {
    const values = await valuesOf(event)
    const { deadline, repeat } = firstDate(options as TemplateTiming, new Date())
    form.fill({
      ...values,
      ...options.tmFields,
      ...(deadline !== undefined && { deadline }),
      repeat: { ...values.repeat, ...repeat },
    })
    if (!list.isChanged()) {
      const empty = options.createEmptyChecklist ? newChecklist(type.value) : undefined
      list.begin(checklistIn(event) ?? empty, false)
    }
    await files.beginTemplate(filesOf(event))
  }

  async function fill({ event }: TaskDetailAnswer, role: ContentRole, record: TemplateRecord) {
    if (role === 'template') return fillFromTemplate(event, record)
    quorlID.value = event.quorlID
    form.fill({ ...(await valuesOf(event)), ...record.options.tmFields })
    if (role === 'itself') {
      entry.value = event
      return beginWith(event)
    }
    list.begin(continuedList(checklistIn(event), entry.value && checklistIn(entry.value)), false)
    files.begin(filesOf(event))
  }

  function item(tree: TreeQuestions | undefined, id: Id | undefined, extra?: string): TagInputItem[] {
    const node = id && tree?.getSearchInputValue(id)
    return [...(node ? [node] : []), ...(extra ? [freeTag(extra)] : [])]
  }

  /** What the way here says about place and kind. */
  async function begin() {
    const waiting = queuedFile.take()
    if (waiting) void files.uploadApi.value.uploadAll([waiting])
    const { locationID, locExtra, locName, categoryID, catExtra } = opened
    const tree = kind.value.tree
    const usual = tree === taskCategories ? taskCategories.getDefaultCategory(quorlID.value) : undefined
    const set = () => {
      const location = item(roomLocations, locationID, locExtra ?? locName)
      const category = item(tree, categoryID ?? usual, catExtra)
      form.fill({ ...(location.length && { location }), ...(category.length && { category }) })
    }
    set()
    if (tree?.isKnown() && roomLocations.isKnown()) return
    await whenKnown(tree, roomLocations)
    set()
  }

  const savedTime = ({ updateHistory }: TaskDetailAnswer) => updateHistory?.at(-1)?.createTime
  return { begin, openEntry, read, fill, savedTime }
}
