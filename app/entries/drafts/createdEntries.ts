import { events } from '@/core/events.ts'
import type { IntentOrigin } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Answer, Id } from '@api/common.ts'
import { uploads } from '../uploads/uploads.ts'

interface Saved extends Answer {
  event?: { type: string; taskID: Id; dayID?: Id; title: string }
  handover?: { ID: Id; title: string }
}

/** An entry that was created from a question in a checklist. */
interface CreatedEntry extends NonNullable<IntentOrigin['question']> {
  entry: { itemID: Id; dayID?: Id }
}

const key = 'askedEntries'
const store = () => localStorageCache(String(ajax.getUID() ?? ''))
const read = () => store().getItem<CreatedEntry[]>(key) ?? []
const write = (entries: CreatedEntry[]) => store().setProtectedItem(key, entries)

/** Returns and removes the entries created for a checklist. They are stored until it is open again. */
export function takeCreatedEntries(place: string): CreatedEntry[] {
  const allEntries = read()
  const createdHere = allEntries.filter(entry => entry.place === place)
  if (createdHere.length) write(allEntries.filter(entry => !createdHere.includes(entry)))
  return createdHere
}

/** Links a saved entry to the checklist question or entry that it was created from. */
export async function linkToOrigin({ question, source }: IntentOrigin, { event, handover }: Saved) {
  if (event) {
    const { type, taskID, dayID, title } = event
    if (question) write([...read(), { ...question, entry: { itemID: taskID, dayID } }])
    if (source) await linkToEntry(source, { type, taskID, dayID, title })
  } else if (handover) {
    const { ID, title } = handover
    if (question) write([...read(), { ...question, entry: { itemID: ID } }])
    if (source) await linkToEntry(source, { type: 'handover', ID, title })
  }
}

/** Adds a link to the new entry to the one that it was created from. */
async function linkToEntry({ path, subject, place, role }: NonNullable<IntentOrigin['source']>, newEntry: object) {
  try {
    await uploads.getApi(path, subject).addReference(newEntry, role, { hidden: true, directlyAddTo: place })
    // Reload the page's data: the user may already be back at the entry that the new one was created from, which
    // doesn't show the new one yet.
    events.emit('resumeApp', { forced: true })
  } catch (failure) {
    // Don't fail: the new entry was created and links to its origin. Only the link back from there is missing.
    console.warn('The follow-up is not named by its origin.', failure)
  }
}
