import type { SearchHit } from '../../api/tasks/search.ts'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { escapeHtml } from '../core/requests/pages.ts'
import { itemOf, type Entry, type EntryRef } from '../entries/entry.ts'
import { findKind } from '../entries/entryKinds.ts'
import { entryReader } from '../entries/requireEntry.ts'
import type { SearchItem } from '../entries/searchable.ts'
import { excerptOf, maxSearchedLength } from './excerpt.ts'
import { createPeopleFinder, type FoundPerson } from './people.ts'
import { readSearchables } from './searchIndex.ts'
import type { TypedWord } from './words.ts'

/** An entry or a user that was found. */
export interface Found {
  /** Its key in the search index. */
  entryRef: EntryRef
  entry?: Entry
  person?: FoundPerson
}

/** Returns a function that loads a hit, if it is in one of these hotels and the user can read it. */
export function createHitLoader(db: Database, session: Session, quorlIDs: number[]) {
  const reader = entryReader(db, session)
  const findPerson = createPeopleFinder(db, session.userID, quorlIDs)
  const foundEntries = new Set<Entry>()
  return (entryRef: EntryRef): Found | undefined => {
    if (entryRef.kind === 'user') {
      const person = findPerson(entryRef.ID)
      return person && { entryRef, person }
    }
    const currentDayID = findKind(entryRef.kind)?.search?.occurrenceToOpen?.(db, entryRef)
    const entry = reader.findReadable({ ...entryRef, dayID: currentDayID ?? entryRef.dayID })
    if (!entry || !quorlIDs.includes(entry.quorlID)) return undefined
    // Show each entry only once: a hit in a series opens its current occurrence, which may be a hit, too.
    if (foundEntries.has(entry)) return undefined
    foundEntries.add(entry)
    return { entryRef, entry }
  }
}

const entriesOf = (found: Found[]) => found.flatMap(({ entry }) => entry ?? [])

/** Returns the hits of a search in a single list as records of that list. Such a search finds entries of one kind. */
export function listRecordsOf(db: Database, userID: number, found: Found[]): object[] {
  const [first] = found
  if (!first) return []
  return findKind(first.entryRef.kind)?.search?.listRecords?.(db, userID, entriesOf(found)) ?? []
}

/**
 * Returns the search results with their excerpts. Texts can be as long as a book, so this yields to the event loop
 * after every few hits.
 */
export async function hitsOf(db: Database, found: Found[], typed: TypedWord[]): Promise<SearchHit[]> {
  const hits: SearchHit[] = []
  for await (const batch of inBatches(found, 3)) hits.push(...describeBatch(db, batch, typed))
  return hits
}

/** Returns the search results for these hits, in the same order. Hits of the same kind are loaded together. */
function describeBatch(db: Database, batch: Found[], typed: TypedWord[]): SearchHit[] {
  const hits = new Map<Found, SearchHit>()
  for (const [kind, foundOfKind] of Map.groupBy(batch, ({ entryRef }) => entryRef.kind)) {
    const IDs = foundOfKind.map(({ entryRef }) => entryRef.ID)
    const searchItems = readSearchables(db, kind, IDs, maxSearchedLength)
    const additionalFields = findKind(kind)?.search?.hitFields?.(db, entriesOf(foundOfKind))
    for (const [index, found] of foundOfKind.entries()) {
      const { ID, dayID } = found.entryRef
      const searchItem = searchItems.findLast(item => item.ID === ID && item.dayID === dayID)
      const excerpt = searchItem ? excerptWithLocation(searchItem, typed) : ''
      hits.set(found, { ...commonFields(found), excerpt, ...additionalFields?.[index] })
    }
  }
  return batch.map(found => hits.get(found)!)
}

/** Returns an excerpt that contains the location: many repairs have the same title. */
function excerptWithLocation(item: SearchItem, typed: TypedWord[]): string {
  const { codes, names, texts } = item
  const [text = '', ...comments] = texts
  const textWithNames = [...names, text].filter(Boolean).join(' · ')
  const excerpt = excerptOf([textWithNames, ...comments], typed)
  // The codes are the name of the location, such as "214", and the number of the entry, such as "#12".
  const location = escapeHtml(codes.find(code => /^[^#]/.test(code)) ?? '')
  if (!location) return excerpt
  const excerptWithoutMarks = excerpt.replace(/<.?b>/g, '')
  // Compare whole words: "17:30" doesn't contain room 7.
  const containsLocation = ` ${excerptWithoutMarks} `.includes(` ${location} `)
  return containsLocation ? excerpt : `${location} · ${excerpt.replace(/^… · /, '… ')}`
}

function commonFields({ entry, person }: Found): SearchHit {
  if (person) return { itemType: 'user', type: 'user', ID: person.ID, headline: person.name, quorlID: person.quorlID }
  const { title, createrID, createTime, quorlID } = entry!
  const item = itemOf(entry!)
  return {
    ...item,
    type: item.itemType,
    ID: item.itemID,
    headline: title,
    userID: createrID,
    timestamp: createTime,
    quorlID,
  }
}
