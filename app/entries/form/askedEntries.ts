import type { AskingQuest } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { Answer, Id } from '@api/common.ts'

/** An entry that was written since a question of a checklist had asked for it. */
interface AskedEntry extends AskingQuest {
  entry: { itemID: Id; dayID?: Id }
}

interface Saved extends Answer {
  event?: { taskID: Id; dayID?: Id }
  handover?: { ID: Id }
}

const key = 'askedEntries'
const store = () => localStorageCache(String(ajax.getUID() ?? ''))
const read = () => store().getItem<AskedEntry[]>(key) ?? []
const write = (entries: AskedEntry[]) => store().setItem(key, entries, true)

/** They wait until their checklist is open again, also where the app had ended while they were written. */
export const askedEntries = {
  put(asking: AskingQuest, { event, handover }: Saved) {
    const entry = event ? { itemID: event.taskID, dayID: event.dayID } : handover && { itemID: handover.ID }
    if (entry) write([...read(), { ...asking, entry }])
  },
  /** Told once. */
  take(place: string): AskedEntry[] {
    const all = read()
    const taken = all.filter(one => one.place === place)
    if (taken.length) write(all.filter(one => !taken.includes(one)))
    return taken
  },
}
