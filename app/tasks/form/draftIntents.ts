import { router } from '@/core/router.ts'
import type { IntentListener } from '@/core/stavoraIntent.ts'
import type { Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks.ts'
import type { DraftRecord } from '@api/templates.ts'
import { createUrl, editUrl } from '../formUrls.ts'

const types: Record<string, string> = { task: 'TASK', walk: 'WALK', inspection: 'INSPECTION' }

type Edited = { taskID: Id; dayID?: Id; editMode?: EditMode }

function urlOf({ ID, itemType, quorlID, options }: DraftRecord): string {
  const type = types[itemType]!
  const { taskID, dayID = 0, editMode } = (options.originalPostID ?? {}) as Partial<Edited>
  if (!options.isEdit || !taskID) return createUrl(type, quorlID, { draftID: String(ID) })
  const url = editUrl({ type, taskID, dayID, quorlID }, editMode)
  return `${url}${url.includes('?') ? '&' : '?'}draftID=${ID}`
}

/** Leads whoever goes on with the draft of a task, walk or inspection to its form. */
export const draftIntents: IntentListener = {
  match: ({ type, infos }) => type === 'editDraft' && (infos.draft as DraftRecord).itemType in types,
  handle(intent) {
    void router.push(urlOf(intent.infos.draft as DraftRecord))
    // The address names the draft, so that it survives a reload.
    intent.resolve(undefined)
  },
}
