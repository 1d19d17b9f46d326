/*
 * Finds the form address for a draft: that of a new entry, or that of the entry it changes. Other
 * item types give undefined.
 */
import { draftListener } from '@/entries/form/draftListener.ts'
import type { Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks.ts'
import { createUrl, editUrl } from '../formUrls.ts'

const types = new Map(Object.entries({ task: 'TASK', walk: 'WALK', inspection: 'INSPECTION' }))

type Edited = { taskID: Id; dayID?: Id; editMode?: EditMode }

/** Leads whoever goes on with the draft of a task, walk or inspection to its form. */
export const draftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  const type = types.get(itemType)
  if (!type) return undefined
  const { taskID, dayID = 0, editMode } = (options.originalPostID ?? {}) as Partial<Edited>
  if (!options.isEdit || !taskID) return createUrl(type, quorlID, { draftID: String(ID) })
  // The address may already have a query; a second `?` would break it, so `draftID` then follows
  // an `&`.
  const url = editUrl({ type, taskID, dayID, quorlID }, editMode)
  return `${url}${url.includes('?') ? '&' : '?'}draftID=${ID}`
})
