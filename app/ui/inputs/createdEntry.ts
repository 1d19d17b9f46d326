import { appHistory } from '@/core/appHistory.ts'
import { router } from '@/core/router.ts'
import { stavoraIntent } from '@/core/stavoraIntent.ts'
import type { Id } from '@api/common.ts'
import type { GenericFieldMeta } from '@api/fields.ts'

/** An entry that was written for a field. */
export type CreatedEntry = { ID: Id; type: string } | { taskID: Id; dayID: Id; type: string }

type Saved = Partial<Record<string, { ID?: Id; taskID?: Id; dayID?: Id }>>

/** The address of the page carries it, since the page is made anew on the way back. */
function addressOf({ event, ...posts }: Saved): Record<string, string> | undefined {
  if (event) return { intentCreatedTaskID: String(event.taskID), intentCreatedDayID: String(event.dayID) }
  const post = posts.handover ?? posts.news ?? posts.idea ?? posts.article
  return post && { intentCreatedID: String(post.ID) }
}

/** Leads to the form for the wanted kind of entry, and back to this page when it is saved. */
export async function createEntry(meta: GenericFieldMeta) {
  const { type = '' } = meta
  const { path, query } = router.currentRoute.value
  const infos = { ...meta, type: type.toUpperCase(), preventOpening: true }
  const intent = stavoraIntent.create<Saved>(`create_${type}`, infos)
  if (!stavoraIntent.handle(intent)) return
  const saved = await intent.promise.catch(() => undefined)
  const address = saved && addressOf(saved)
  if (!address) return
  appHistory.forgetCurrentPage()
  await router.push({ path, query: { ...query, ...address, intentCreatedType: type } })
}

/** The entry for which a field of this page led away. */
export function createdForPage(type?: string): CreatedEntry | undefined {
  const { query } = router.currentRoute.value
  if (!type || query.intentCreatedType !== type) return undefined
  if (query.intentCreatedID) return { ID: String(query.intentCreatedID), type }
  return { taskID: String(query.intentCreatedTaskID), dayID: String(query.intentCreatedDayID), type }
}
