import { events } from '@/core/events.ts'
import { getTypeName } from '@/core/house/entryTypes.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { sameId } from '@/core/text.ts'
import { uploads } from '@/entries/uploads/uploads.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import { createOffers } from '@/ui/create/createOffers.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { PostRecord } from '@api/posts.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { mdiArrowRightBottom, mdiContentDuplicate, mdiPencilOutline } from '@mdi/js'
import { editEntry } from '../editEntry.ts'
import { kindOf } from '../taskKinds.ts'
import { intentType, taskOffers } from '../taskOffers.ts'

type Saved = Partial<Record<'event', TaskEvent> & Record<'handover', PostRecord>>

/** How another entry names the one that was written. */
function nameOf({ event, handover }: Saved) {
  if (event) return { type: event.type, taskID: event.taskID, dayID: event.dayID, title: event.title }
  return handover && { type: 'handover', ID: handover.ID, title: handover.title }
}

const ask = (type: string, infos: IntentInfos) => {
  const intent = stavoraIntent.create<Saved>(intentType(type), { ...infos, type })
  stavoraIntent.handle(intent)
  return intent.promise
}

/** The new entry names this one as its origin; here it is named in turn. */
async function followUp(entry: TaskEvent, type: string, useTemplateID?: IntentInfos['useTemplateID']) {
  const { taskID, dayID, quorlID, locationID, locExtra, attachementPoolID: poolId } = entry
  const infos = { quorlID, locationID, locExtra, subject: entry, useTemplateID }
  const saved = await ask(type, infos).catch(() => undefined)
  const named = saved && nameOf(saved)
  if (!named) return
  const place = { type: entry.type, taskID, dayID }
  await uploads
    .getApi('tasks/attachement', { taskID, dayID, poolId })
    .addReference(named, `${type}/followUp`, { hidden: true, directlyAddTo: place })
    .then(
      // Whoever was quick has come back already, and doesn't see it yet.
      () => events.emit('resumeApp', { forced: true }),
      // The new entry is there, and still leads back here.
      failure => console.warn('The follow-up is not named by its origin.', failure),
    )
}

/** Others of the family, or a handover to whoever goes on with it. */
const followUps = (quorlID: Id) => [
  ...taskOffers(undefined, quorlID),
  ...createOffers
    .flatMap(offers => offers())
    .filter(({ intent, quorlIDs }) => intent === 'create_handover' && quorlIDs.some(ID => sameId(ID, quorlID)))
    .map(offer => ({ ...offer, type: 'HANDOVER' })),
]

async function chooseFollowUp(entry: TaskEvent) {
  const type = await choose(
    lang.t('Follow-up', 'tasks'),
    followUps(entry.quorlID).map(({ type: value, text, icon }) => ({ value, text, icon })),
  )
  if (type) void followUp(entry, type)
}

function anotherText(type: string): string {
  const { section } = kindOf(type)
  if (section === 'repairs') return lang.t('Create another repair order', 'repairs')
  if (section === 'guestRequests') return lang.t('Create another guest request', 'guestRequests')
  return lang.t('One more: %type', 'tmTool', { '%type': getTypeName(type) })
}

/** What somebody reports one after the other begins with the same place and kind. */
const mayWriteAnother = ({ type, quorlID }: TaskEvent) =>
  kindOf(type).section !== 'tasks' && taskOffers([type], quorlID).length > 0
const writeAnother = ({ type, quorlID, locationID, categoryID, locExtra, catExtra }: TaskEvent) =>
  void ask(type, { quorlID, locationID, categoryID, locExtra, catExtra })

/** What its author thought would come next. */
const usualNext = (entry: TaskEvent): MoreItem[] =>
  entry.attachements.flatMap(({ role, item }) => {
    const { ID, title = '', itemType = '' } = (item ?? {}) as Partial<Pick<TemplateRecord, 'ID' | 'title' | 'itemType'>>
    const type = itemType.toUpperCase()
    if (role !== 'template' || !ID || !taskOffers([type], entry.quorlID).length) return []
    return { text: title, icon: mdiArrowRightBottom, run: () => void followUp(entry, type, ID) }
  })

/** The ways from an entry into a form. */
export const formItems = (entry: TaskEvent): MoreItem[] => [
  ...(entry.rights.edit
    ? [{ text: lang.t('Edit', 'tasks'), icon: mdiPencilOutline, run: () => editEntry(entry) }]
    : []),
  ...(followUps(entry.quorlID).length
    ? [{ text: lang.t('Create a follow-up', 'tasks'), icon: mdiArrowRightBottom, run: () => chooseFollowUp(entry) }]
    : []),
  ...usualNext(entry),
  ...(mayWriteAnother(entry)
    ? [{ text: anotherText(entry.type), icon: mdiContentDuplicate, run: () => writeAnother(entry) }]
    : []),
]
