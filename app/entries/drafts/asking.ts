import { events } from '@/core/events.ts'
import type { Asking } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Answer, Id } from '@api/common.ts'
import { uploads } from '../uploads/uploads.ts'

interface Saved extends Answer {
  event?: { type: string; taskID: Id; dayID?: Id; title: string }
  handover?: { ID: Id; title: string }
}

/** An entry that was written since a question of a checklist had asked for it. */
interface AskedEntry extends NonNullable<Asking['question']> {
  entry: { itemID: Id; dayID?: Id }
}

const key = 'askedEntries'
const store = () => localStorageCache(String(ajax.getUID() ?? ''))
const read = () => store().getItem<AskedEntry[]>(key) ?? []
const write = (entries: AskedEntry[]) => store().setItem(key, entries, true)

/** Those for a checklist, each told once: they wait until it is open again. */
export function takeAsked(place: string): AskedEntry[] {
  const all = read()
  const taken = all.filter(one => one.place === place)
  if (taken.length) write(all.filter(one => !taken.includes(one)))
  return taken
}

/** An entry was saved that something else had asked for: from now on that names it. */
export async function tellAsker({ question, source }: Asking, { event, handover }: Saved) {
  if (question && event) write([...read(), { ...question, entry: { itemID: event.taskID, dayID: event.dayID } }])
  else if (question && handover) write([...read(), { ...question, entry: { itemID: handover.ID } }])

  const named = event
    ? { type: event.type, taskID: event.taskID, dayID: event.dayID, title: event.title }
    : handover && { type: 'handover', ID: handover.ID, title: handover.title }
  if (!source || !named) return
  const { path, subject, place, role } = source
  try {
    await uploads.getApi(path, subject).addReference(named, role, { hidden: true, directlyAddTo: place })
    // Whoever was quick has come back already, and doesn't see it yet.
    events.emit('resumeApp', { forced: true })
  } catch (failure) {
    // The new entry is there, and still leads back.
    console.warn('The follow-up is not named by its origin.', failure)
  }
}
