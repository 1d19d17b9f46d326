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
  const opened = new Set<Entry>()
  return (entryRef: EntryRef): Found | undefined => {
    if (entryRef.kind === 'user') {
      const person = findPerson(entryRef.ID)
      return person && { entryRef, person }
    }
    const dayID = findKind(entryRef.kind)?.search?.occurrenceToOpen?.(db, entryRef) ?? entryRef.dayID
    const entry = reader.find({ ...entryRef, dayID })
    // Show each entry only once: a hit in a series opens its current occurrence, which may be a hit, too.
    if (!entry || opened.has(entry) || !quorlIDs.includes(entry.quorlID)) return undefined
    opened.add(entry)
    return { entryRef, entry }
  }
}

const entriesOf = (found: Found[]) => found.flatMap(({ entry }) => entry ?? [])

/** Returns the hits of a search in a single list as records of that list. Such a search finds entries of one kind. */
export const listRecordsOf = (db: Database, userID: number, found: Found[]): object[] =>
  findKind(found[0]?.entryRef.kind ?? '')?.search?.listRecords?.(db, userID, entriesOf(found)) ?? []

/**
 * Returns the search results with their excerpts. Texts can be as long as a book, so this yields to the event loop
 * after every few hits.
 */
export async function hitsOf(db: Database, found: Found[], typed: TypedWord[]): Promise<SearchHit[]> {
  const hits: SearchHit[] = []
  for await (const few of inBatches(found, 3)) hits.push(...describe(db, few, typed))
  return hits
}

function describe(db: Database, found: Found[], typed: TypedWord[]): SearchHit[] {
  const hits = new Map<Found, SearchHit>()
  for (const [kind, group] of Map.groupBy(found, ({ entryRef }) => entryRef.kind)) {
    const IDs = group.map(({ entryRef }) => entryRef.ID)
    const known = new Map(readSearchables(db, kind, IDs, maxSearchedLength).map(one => [`${one.ID} ${one.dayID}`, one]))
    const fields = findKind(kind)?.search?.hitFields?.(db, entriesOf(group))
    group.forEach((one, at) => {
      const texts = known.get(`${one.entryRef.ID} ${one.entryRef.dayID}`)
      const excerpt = texts ? excerptWithPlace(texts, typed) : ''
      hits.set(one, { ...commonFields(one), excerpt, ...fields?.[at] })
    })
  }
  return found.map(one => hits.get(one)!)
}

/** Returns an excerpt that contains the location: many repairs have the same title. */
function excerptWithPlace({ codes, names, texts: [text = '', ...comments] }: SearchItem, typed: TypedWord[]): string {
  const excerpt = excerptOf([[...names, text].filter(Boolean).join(' · '), ...comments], typed)
  const location = escapeHtml(codes.find(code => /^[^#]/.test(code)) ?? '')
  // Compare whole words: "17:30" doesn't contain room 7.
  const containsPlace = !location || ` ${excerpt.replace(/<.?b>/g, '')} `.includes(` ${location} `)
  return containsPlace ? excerpt : `${location} · ${excerpt.replace(/^… · /, '… ')}`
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
