import type { IntentRecord } from '@/core/pages/stavoraIntent.ts'
import type { OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import { createListener, draftListener } from '@/ui/create/formListeners.ts'
import { createUrl, editUrl, toolKeyOf } from '../formUrls.ts'
import { writableIn } from '../taskOffers.ts'

const types = new Map(
  Object.entries({
    create_task: 'TASK',
    create_walk: 'WALK',
    create_inspection: 'INSPECTION',
    create_repair: 'REPAIR',
    createRepair: 'REPAIR',
    create_guest: 'GUEST',
  }),
)

/** Returns the requested type of entry, or undefined if it is no kind of task. */
function requestedType({ type, infos }: IntentRecord): string | undefined {
  const kind = /^create_generic_(.+)/.exec(type)?.[1]
  return kind ? toolKeyOf(kind, infos.quorlID) && kind : types.get(type)
}

/** Opens the form when another module requests a task, repair or similar entry. */
export const taskIntents = createListener({ wanted: requestedType, writableIn, url: createUrl })

const draftTypes = new Map(Object.entries({ task: 'TASK', walk: 'WALK', inspection: 'INSPECTION' }))

/** Opens the form with the draft of a task, walk or inspection. */
export const taskDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  const type = draftTypes.get(itemType)
  if (!type) return undefined
  const { taskID, dayID = 0, editMode } = (options.originalPostID ?? {}) as Partial<OccurrenceRef>
  if (!options.isEdit || !taskID) return createUrl(type, quorlID, { draftID: String(ID) })
  const url = editUrl({ type, taskID, dayID, quorlID }, editMode)
  return `${url}${url.includes('?') ? '&' : '?'}draftID=${ID}`
})

/** Opens the form with the draft of an appointment. */
export const appointmentDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  if (itemType !== 'calendar') return undefined
  const { taskID, dayID = 0, editMode = 'onlyMe' } = (options.originalPostID ?? {}) as Partial<OccurrenceRef>
  const path = options.isEdit && taskID ? `edit/${taskID}/${dayID}/${editMode}` : `createApp/${quorlID}`
  return `/calendar/${path}?draftID=${ID}`
})
