import { appHistory } from '@/core/pages/appHistory.ts'
import { currentUrl, router } from '@/core/pages/router.ts'
import { stavoraIntent } from '@/core/pages/stavoraIntent.ts'
import type { Id } from '@api/common.ts'
import type { GenericFieldMeta } from '@api/fields.ts'

/** An entry that the user created for a field of another form. */
export type CreatedEntry = { ID: Id; type: string } | { taskID: Id; dayID: Id; type: string }

/** The response after saving an entry. Its field depends on the kind of entry: "event" for tasks, "news" and so on. */
type SavedResponse = Partial<Record<string, { ID?: Id; taskID?: Id; dayID?: Id }>>

function entryOf(response: SavedResponse, type: string): CreatedEntry | undefined {
  const { event, handover, news, idea, article } = response
  if (event?.taskID) return { taskID: event.taskID, dayID: event.dayID ?? 0, type }
  const post = handover ?? news ?? idea ?? article
  return post?.ID ? { ID: post.ID, type } : undefined
}

/**
 * Opens the form for a new entry. Once it is saved, calls `use` with the entry and returns to the current page. Does
 * nothing if the user leaves the form without saving: that has already led back to this page.
 */
export async function createLinkedEntry(meta: GenericFieldMeta, use: (entry: CreatedEntry) => unknown): Promise<void> {
  const { type = '' } = meta
  const { fullPath } = router.currentRoute.value
  const infos = { ...meta, type: type.toUpperCase(), preventOpening: true }
  const intent = stavoraIntent.create<SavedResponse>(`create_${type}`, infos)
  if (!stavoraIntent.handle(intent)) return
  const saved = await intent.promise.catch(() => undefined)
  if (!saved) return
  const entry = entryOf(saved, type)
  if (entry) await use(entry)
  await appHistory.leaveFor(fullPath)
}

/**
 * The entry that the user has created for a field. The page with this field is rendered again when they return, and
 * then gets the entry from here.
 */
let createdEntry: { url: string; entry: CreatedEntry } | undefined

/** Opens the form for a new entry. After saving, `takeCreatedEntry()` returns it to the current page. */
export function createEntry(meta: GenericFieldMeta) {
  const url = currentUrl()
  return createLinkedEntry(meta, entry => {
    createdEntry = { url, entry }
  })
}

/** Returns the entry that the user has just created for a field of this page, and forgets it. */
export function takeCreatedEntry(type?: string): CreatedEntry | undefined {
  const isForThisPage = createdEntry?.url === currentUrl()
  if (!createdEntry || !isForThisPage || createdEntry.entry.type !== type) return undefined
  const { entry } = createdEntry
  createdEntry = undefined
  return entry
}

/** Resolves when the user has returned to this page, for example from the form of a new entry. */
export const backOnPage = (path: string) =>
  new Promise<void>(done => {
    const off = router.afterEach(to => {
      if (to.path !== path) return
      off()
      done()
    })
  })
