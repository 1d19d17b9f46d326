import { accepted } from '@/core/accepted.ts'
import { ajax } from '@/core/ajax.ts'
import { freeTag, type TagInputItem } from '@/core/recipients.ts'
import { roomLocations, taskCategories, type TreeQuestions } from '@/core/trees.ts'
import { quorls } from '@/core/quorls.ts'
import type { Draft } from '@/entries/form/useDraft.ts'
import type { useEditLock } from '@/entries/form/useEditLock.ts'
import { firstDate, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { templates } from '@/entries/templates/templates.ts'
import { queuedFile } from '@/entries/uploads/queuedFile.ts'
import type { Checklist } from '@api/checklists.ts'
import type { Id } from '@api/common.ts'
import type { TaskDetailAnswer, TaskEvent } from '@api/tasks.ts'
import type { DraftRecord, DraftsAnswer, TemplateRecord } from '@api/templates.ts'
import { ref } from 'vue'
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

/** Fills the form: with the entry that is changed, with a draft, or with what a template and the way here say. */
export function useTaskContent(state: TaskFormState, draft: Draft, lock: ReturnType<typeof useEditLock>) {
  const { opened, form, list, type, quorlID, kind, entry, template } = state
  const isReady = ref(!opened.changed && !opened.draftID && !opened.editTemplateID)
  const failure = ref<unknown>()
  /** The entry was changed after the draft was kept, so the draft becomes an entry of its own. */
  const hasConflict = ref(false)
  /** When the draft was kept that she goes on with. */
  const reopened = ref<number>()
  /** The latest wish counts. */
  let wish = 0
  /** The files that came with the template. */
  let given: Id[] = []

  async function readHidden(taskID: Id) {
    const answer = await accepted(ajax(`tasks2/detail?taskID=${taskID}&dayID=0`).get<TaskDetailAnswer>(false))
    state.isFilled.value = true
    return answer
  }

  async function valuesOf(event: TaskEvent): Promise<TaskForm> {
    type.value = event.type.replace('_TEMPLATE', '')
    await whenKnown(kind.value.tree, roomLocations)
    return fromEvent(event, namesFor(kind.value.tree, event), opened.changed?.editMode, state.timezone.value)
  }

  async function openEntry() {
    const { taskID, dayID } = opened.changed!
    const { event, isLocked } = await accepted(ajax('tasks2/detail').post<TaskDetailAnswer>({ taskID, dayID }))
    quorlID.value = event.quorlID
    entry.value = event
    form.fill(await valuesOf(event))
    list.begin(checklistIn(event), true)
    state.beginFiles(event, false)
    void lock.take({ itemType: 'task', itemID: taskID, quorlID: event.quorlID }, isLocked)
  }

  async function findDraft(): Promise<DraftRecord> {
    const { drafts } = await accepted(ajax('templates/drafts.json').get<DraftsAnswer>())
    const found = Object.values(drafts)
      .flat()
      .find(one => String(one.ID) === String(opened.draftID)) as DraftRecord | undefined
    if (!found) throw { success: false, error: 'This draft is no longer there.' }
    return found
  }

  async function openDraft() {
    const known = await findDraft()
    const { event, updateHistory } = await readHidden(known.itemID)
    if (opened.changed) await openEntry()
    quorlID.value = event.quorlID
    // What she wrote goes over what the entry says.
    form.fill({ ...(await valuesOf(event)), ...known.options.tmFields })
    list.begin(continuedList(checklistIn(event), entry.value && checklistIn(entry.value)), false)
    state.beginFiles(event, true)
    hasConflict.value = Boolean(opened.changed) && Number(known.draft.originalLastChange ?? 0) > known.createTime
    draft.goOn(known, updateHistory?.at(-1)?.createTime)
    reopened.value = known.createTime
  }

  /** The first date is reckoned from today; what somebody has typed meanwhile stays. */
  async function fillFromTemplate(record: TemplateRecord) {
    const own = ++wish
    const { event } = await readHidden(record.itemID)
    const values = await valuesOf(event)
    if (own !== wish) return
    const { options } = record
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
    await takeFiles(event)
  }

  /** They take the place of those of a former template. What she has added herself stays. */
  async function takeFiles(event: TaskEvent) {
    const { uploaded, ticket, uploadIsReady, removeMultiple, addCopies } = state.uploadApi.value
    const hasOwn = ticket !== null || !uploadIsReady() || uploaded.some(({ ID }) => !given.includes(ID))
    if (!hasOwn) {
      state.beginFiles(event, true)
      given = event.attachements.map(({ ID }) => ID)
      return
    }
    await removeMultiple(given)
    const copies = event.attachements.length ? await addCopies(event.attachementPoolID ?? 0) : []
    given = copies.map(({ ID }) => ID)
  }

  async function applyTemplate(record: TemplateRecord) {
    template.value = record
    await fillFromTemplate(record)
  }

  async function openTemplate(ID: Id) {
    const { template: record } = await templates.getTemplateByID(ID)
    const { event } = await readHidden(record.itemID)
    quorlID.value = record.quorlID
    template.value = record
    entry.value = event
    form.fill({ ...(await valuesOf(event)), ...record.options.tmFields })
    list.begin(checklistIn(event), true)
    state.beginFiles(event, false)
  }

  function item(tree: TreeQuestions | undefined, id: Id | undefined, extra?: string): TagInputItem[] {
    const node = id && tree?.getSearchInputValue(id)
    return [...(node ? [node] : []), ...(extra ? [freeTag(extra)] : [])]
  }

  /** What the way here says about place and kind. */
  async function takeAlong() {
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

  async function openNew() {
    const waiting = queuedFile.take()
    if (waiting) void state.uploadApi.value.uploadAll([waiting])
    await takeAlong()
    const usual = state.templateKind.value && usualTemplate(state.templateKind.value, quorlID.value)
    const ID = opened.useTemplateID ?? usual
    if (!ID || opened.createTemplate) return
    const { template: record } = await templates.getTemplateByID(ID)
    // The hotel's own stands for nothing special.
    if (opened.useTemplateID) template.value = record
    await fillFromTemplate(record)
  }

  async function open() {
    failure.value = undefined
    try {
      if (opened.draftID) await openDraft()
      else if (opened.changed) await openEntry()
      else if (opened.editTemplateID) await openTemplate(opened.editTemplateID)
      else await openNew()
      isReady.value = true
    } catch (reason) {
      // A new entry can be written without its template.
      if (!isReady.value) failure.value = reason
    }
  }
  void open()
  return { isReady, failure, hasConflict, reopened, open, applyTemplate }
}

/** The template that new entries of a kind begin with in a hotel. */
function usualTemplate(kind: string, quorlID: Id): Id | undefined {
  const name = `default${kind.charAt(0).toUpperCase()}${kind.slice(1)}Template`
  return (quorls.get()?.[quorlID] as Record<string, unknown> | undefined)?.[name] as Id | undefined
}
