import { getTypeName } from '@/core/house/entryTypes.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import { createOffers } from '@/ui/create/createOffers.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { mdiArrowRightBottom, mdiContentDuplicate, mdiPencilOutline } from '@mdi/js'
import { editEntry } from '../editEntry.ts'
import { kindOf } from '../taskKinds.ts'
import { intentType, taskOffers } from '../taskOffers.ts'

const ask = (type: string, infos: IntentInfos) =>
  void stavoraIntent.handle(stavoraIntent.create(intentType(type), { ...infos, type }))

/** The new entry names this one as its origin; here it is named in turn. */
function followUp(entry: TaskEvent, type: string, useTemplateID?: IntentInfos['useTemplateID']) {
  const { taskID, dayID, quorlID, locationID, locExtra, attachementPoolID: poolId } = entry
  const source = {
    path: 'tasks/attachement',
    subject: { taskID, dayID, poolId },
    place: { type: entry.type, taskID, dayID },
    role: `${type}/followUp`,
  }
  ask(type, { quorlID, locationID, locExtra, subject: entry, useTemplateID, asking: { source } })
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
  if (type) followUp(entry, type)
}

function anotherText(type: string): string {
  const { section } = kindOf(type)
  if (section === 'repairs') return lang.t('Create another repair order', 'repairs')
  if (section === 'guestRequests') return lang.t('Create another guest request', 'guestRequests')
  return lang.t('Another: %type', 'tmTool', { '%type': getTypeName(type) })
}

/** What somebody reports one after the other begins with the same place and kind. */
const mayWriteAnother = ({ type, quorlID }: TaskEvent) =>
  kindOf(type).section !== 'tasks' && taskOffers([type], quorlID).length > 0
const writeAnother = ({ type, quorlID, locationID, categoryID, locExtra, catExtra }: TaskEvent) =>
  ask(type, { quorlID, locationID, categoryID, locExtra, catExtra })

/** What its author thought would come next. */
const usualNext = (entry: TaskEvent): MoreItem[] =>
  entry.attachements.flatMap(({ role, item }) => {
    const { ID, title = '', itemType = '' } = (item ?? {}) as Partial<Pick<TemplateRecord, 'ID' | 'title' | 'itemType'>>
    const type = itemType.toUpperCase()
    if (role !== 'template' || !ID || !taskOffers([type], entry.quorlID).length) return []
    return { text: title, icon: mdiArrowRightBottom, run: () => followUp(entry, type, ID) }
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
