import { appHistory } from '@/core/pages/appHistory.ts'
import { currentUrl, router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import type { Id } from '@api/common.ts'
import type { GenericFieldMeta } from '@api/fields.ts'

/** An entry that was written for a field. */
export type CreatedEntry = { ID: Id; type: string } | { taskID: Id; dayID: Id; type: string }

type Saved = Partial<Record<string, { ID?: Id; taskID?: Id; dayID?: Id }>>

function entryOf({ event, ...posts }: Saved, type: string): CreatedEntry | undefined {
  if (event?.taskID) return { taskID: event.taskID, dayID: event.dayID ?? 0, type }
  const post = posts.handover ?? posts.news ?? posts.idea ?? posts.article
  return post?.ID ? { ID: post.ID, type } : undefined
}

/**
 * Leads to the form for the wanted kind of entry. Once that is saved, `use` gets it, and then one is back on this page.
 * Whoever left the form without saving has come back by herself.
 */
export async function writeEntry(meta: GenericFieldMeta, use: (entry: CreatedEntry) => unknown): Promise<void> {
  const { type = '' } = meta
  const { fullPath } = router.currentRoute.value
  const infos = { ...meta, type: type.toUpperCase(), preventOpening: true }
  const intent = stavoraIntent.create<Saved>(`create_${type}`, infos)
  if (!stavoraIntent.handle(intent)) return
  const saved = await intent.promise.catch(() => undefined)
  if (!saved) return
  const entry = entryOf(saved, type)
  if (entry) await use(entry)
  await appHistory.leaveFor(fullPath)
}

/** The page is made anew on the way back, and its field asks for what was written. */
let created: { url: string; entry: CreatedEntry } | undefined

export const createEntry = (meta: GenericFieldMeta) => {
  const url = currentUrl()
  return writeEntry(meta, entry => (created = { url, entry }))
}

/** The entry for which a field of this page led away. Told once. */
export function takeCreated(type?: string): CreatedEntry | undefined {
  if (created?.url !== currentUrl() || created.entry.type !== type) return undefined
  const { entry } = created
  created = undefined
  return entry
}
