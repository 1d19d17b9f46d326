import { getTypeName } from '@/core/org/entryTypes.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { includesId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { createOffers } from '@/ui/create/createOffers.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { mdiArrowRightBottom, mdiContentDuplicate, mdiPencilOutline } from '@mdi/js'
import { editEntry } from '../editEntry.ts'
import { kindOf } from '../taskKinds.ts'
import { intentType, taskOffers } from '../taskOffers.ts'

const requestEntry = (type: string, infos: IntentInfos) =>
  void stavoraIntent.handle(stavoraIntent.create(intentType(type), { ...infos, type }))

/** Opens the form of a follow-up entry. The new entry refers to this one as its origin, and is linked here in turn. */
function followUp(entry: TaskEvent, type: string, useTemplateID?: IntentInfos['useTemplateID']) {
  const { taskID, dayID, quorlID, locationID, locExtra, attachementPoolID: poolId } = entry
  const source = {
    path: 'tasks/attachement',
    subject: { taskID, dayID, poolId },
    place: { type: entry.type, taskID, dayID },
    role: `${type}/followUp`,
  }
  requestEntry(type, { quorlID, locationID, locExtra, subject: entry, useTemplateID, asking: { source } })
}

/** Returns the kinds of follow-up entries that the user can create in a hotel: all kinds of tasks, and handovers. */
function followUps(quorlID: Id) {
  const allOffers = createOffers.flatMap(offers => offers())
  const handoverOffers = allOffers.filter(
    ({ intent, quorlIDs }) => intent === 'create_handover' && includesId(quorlIDs, quorlID),
  )
  return [...taskOffers(undefined, quorlID), ...handoverOffers.map(offer => ({ ...offer, type: 'HANDOVER' }))]
}

async function chooseFollowUp(entry: TaskEvent) {
  const options = followUps(entry.quorlID).map(({ type: value, text, icon }) => ({ value, text, icon }))
  const type = await chooseOption(lang.t('Follow-up', 'tasks'), options)
  if (type) followUp(entry, type)
}

function anotherText(type: string): string {
  const { section } = kindOf(type)
  if (section === 'repairs') return lang.t('Create another repair order', 'repairs')
  if (section === 'guestRequests') return lang.t('Create another guest request', 'guestRequests')
  return lang.t('Create another: %type', 'tmTool', { '%type': getTypeName(type) })
}

/**
 * Whether to offer another entry with the same location and category: repairs and guest requests are often reported in
 * a row.
 */
const canCreateAnother = ({ type, quorlID }: TaskEvent) =>
  kindOf(type).section !== 'tasks' && taskOffers([type], quorlID).length > 0
const createAnother = ({ type, quorlID, locationID, categoryID, locExtra, catExtra }: TaskEvent) =>
  requestEntry(type, { quorlID, locationID, categoryID, locExtra, catExtra })

/** Menu items for the follow-up templates that the author has attached. */
function attachedFollowUps(entry: TaskEvent): MoreItem[] {
  const items: MoreItem[] = []
  for (const { role, item } of entry.attachements) {
    if (role !== 'template') continue
    const { ID, title = '', itemType = '' } = (item ?? {}) as Partial<Pick<TemplateRecord, 'ID' | 'title' | 'itemType'>>
    const type = itemType.toUpperCase()
    const canCreate = taskOffers([type], entry.quorlID).length > 0
    if (ID && canCreate) items.push({ text: title, icon: mdiArrowRightBottom, run: () => followUp(entry, type, ID) })
  }
  return items
}

/** Menu items of a task that open a form, such as "Edit" or "Create a follow-up". */
export function formItems(entry: TaskEvent): MoreItem[] {
  const items: MoreItem[] = []
  if (entry.rights.edit) {
    items.push({ text: lang.t('Edit', 'tasks'), icon: mdiPencilOutline, run: () => editEntry(entry) })
  }
  if (followUps(entry.quorlID).length) {
    const text = lang.t('Create a follow-up', 'tasks')
    items.push({ text, icon: mdiArrowRightBottom, run: () => chooseFollowUp(entry) })
  }
  items.push(...attachedFollowUps(entry))
  if (canCreateAnother(entry)) {
    items.push({ text: anotherText(entry.type), icon: mdiContentDuplicate, run: () => createAnother(entry) })
  }
  return items
}
